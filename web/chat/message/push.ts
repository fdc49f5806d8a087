// The push stream of the owner's conversation. While the Vozud writes, its words arrive here and go straight into
// one bubble; for everything else the stream only says that a read is due. Without it the conversation polls.

import { host } from "../../core/device/host";
import { onPageEnd, type Stop } from "../../core/page";
import { fit } from "../../core/shape";

type Mode = "sse" | "ws" | "off";

const RETRY_FIRST_MS = 1000;
const RETRY_MAX_MS = 30_000;
const EVENT = { type: "", text: "", append: "", offset: 0 };
const EVENT_NAMES = ["hello", "state", "text", "delta", "history", "ping"];
type StreamEvent = typeof EVENT;

function forcedMode(): Mode | "" {
  const mode = String(host.QZ_STREAM ?? "").toLowerCase();
  return mode === "ws" || mode === "sse" || mode === "off" ? mode : "";
}

const onThisMachine = () =>
  ["localhost", "127.0.0.1", "[::1]", "::1"].includes(location.hostname.toLowerCase());

/** A relay can't carry server-sent events, so other devices get a WebSocket. */
const chosenMode = (): Mode => forcedMode() || (onThisMachine() ? "sse" : "ws");

interface StreamOptions {
  conv: string;
  onEvent(event: StreamEvent): void;
}

interface Stream {
  close(): void;
  connected(): boolean;
}

/** Keeps one channel to the daemon open and finds another way, or another time, when it breaks. */
function openStream({ conv, onEvent }: StreamOptions): Stream {
  const first = chosenMode();
  const query = conv ? `?conv=${encodeURIComponent(conv)}` : "";
  let mode = first;
  let closed = false;
  let connected = false;
  let channel: EventSource | WebSocket | null = null;
  let retry: ReturnType<typeof setTimeout> | undefined;
  let pause = RETRY_FIRST_MS;
  const tried = new Set<Mode>();

  function opened(): void {
    connected = true;
    pause = RETRY_FIRST_MS;
    tried.clear();
  }

  function received(data: unknown): void {
    let event: StreamEvent;
    try {
      event = fit(EVENT, JSON.parse(String(data)));
    } catch {
      return;
    }
    if (event.type && !closed) onEvent(event);
  }

  function drop(): void {
    if (channel instanceof WebSocket) channel.onclose = null;
    channel?.close();
    channel = null;
    connected = false;
  }

  function lost(): void {
    const wasOpen = connected;
    drop();
    if (closed) return;
    if (!wasOpen) {
      tried.add(mode);
      const other = mode === "ws" ? "sse" : "ws";
      const allowed =
        other === "ws" || ("EventSource" in globalThis && (onThisMachine() || forcedMode() === "sse"));
      if (allowed && !tried.has(other)) {
        mode = other;
        connect();
        return;
      }
      tried.clear();
      mode = first;
    }
    clearTimeout(retry);
    retry = setTimeout(connect, pause);
    pause = Math.min(pause * 2, RETRY_MAX_MS);
  }

  function connect(): void {
    if (mode === "sse" && "EventSource" in globalThis) {
      const source = new EventSource(`/api/chat/stream${query}`);
      channel = source;
      source.onopen = opened;
      // The browser would retry by itself; the pauses here are the only ones.
      source.onerror = () => source.readyState !== EventSource.OPEN && channel === source && lost();
      for (const name of EVENT_NAMES) source.addEventListener(name, (event) => received(event.data));
      return;
    }
    mode = "ws";
    try {
      const socket = new WebSocket(
        `${location.protocol === "https:" ? "wss" : "ws"}://${location.host}/api/chat/ws${query}`,
      );
      channel = socket;
      socket.onopen = opened;
      socket.onmessage = (event) => received(event.data);
      socket.onclose = lost;
    } catch {
      lost();
    }
  }

  if (first !== "off") connect();
  return {
    connected: () => connected,
    close() {
      closed = true;
      clearTimeout(retry);
      drop();
    },
  };
}

interface FollowOptions {
  conv: string;
  /** When the answer was begun that is being written; false while there is none. */
  turn: string | false;
  /** Writes the text so far into its bubble; false when the bubble isn't on the page yet. */
  write(text: string): boolean;
  /** Whether the owner still looks at this conversation. */
  viewing(): boolean;
  /** Reads the conversation again and draws what changed. */
  rerender(): Promise<void>;
}

interface Follower {
  options: FollowOptions;
  text: string;
  /** The text is that of an answer before, until more of it comes. */
  isOver: boolean;
  stream: Stream;
  /** With the page at the latest: each stream holds a connection. */
  stop: Stop;
  reread?: ReturnType<typeof setTimeout>;
  /** A read is under way, and whether another is due after it. */
  reading: boolean;
  due: boolean;
}

const REREAD_MS = 30;
let _chatLive: Follower | null = null;

/** Follows a conversation; called after every read, and cheap when it is followed already. */
export function chatLiveFollow(options: FollowOptions): void {
  if (chosenMode() === "off" || document.hidden) return;
  if (_chatLive?.options.conv === options.conv) {
    const isOver = _chatLive.isOver || _chatLive.options.turn !== options.turn;
    Object.assign(_chatLive, { options, isOver, reading: false });
    return;
  }
  chatLiveStop();
  const follower = { options, text: "", isOver: false, reading: false, due: false } as Follower;
  _chatLive = follower;
  follower.stream = openStream({ conv: options.conv, onEvent: (event) => followed(follower, event) });
  follower.stop = onPageEnd(() => {
    follower.stream.close();
    clearTimeout(follower.reread);
    _chatLive = null;
  });
}

// Browsers open six connections to an address at most, for all tabs together, and a stream holds one as long as it
// lives. With a stream in each of six tabs the panel would answer in none. Shown again, a conversation is read again.
document.addEventListener("visibilitychange", () => {
  if (document.hidden) chatLiveStop();
});

export function chatLiveStop(): void {
  _chatLive?.stop();
}

export function chatLiveConnected(conv?: string): boolean {
  return !!_chatLive?.stream?.connected() && (conv === undefined || conv === _chatLive.options.conv);
}

/** The text for the bubble: the stream's when it continues what a read brought, so that no read shortens it. */
export function chatLiveText(polled: string, conv?: string): string {
  const text = chatLiveConnected(conv) && !_chatLive!.isOver ? _chatLive!.text : "";
  return text.length > polled.length && text.startsWith(polled) ? text : polled;
}

function followed(follower: Follower, event: StreamEvent): void {
  if (follower !== _chatLive) return;
  if (!follower.options.viewing()) return chatLiveStop();
  switch (event.type) {
    case "state":
    case "history":
      return requestReread(follower);
    case "text":
      follower.text = event.text;
      break;
    case "delta":
      if (event.offset !== follower.text.length) {
        // A piece is missing; the next read has the whole text.
        follower.text = "";
        return requestReread(follower);
      }
      follower.text += event.append;
      break;
    default:
      return;
  }
  follower.isOver = false;
  if (follower.text && !follower.options.write(follower.text)) requestReread(follower);
}

/** What happens in quick succession is read at once. Nothing puts that off: words may come without a pause. */
function requestReread(follower: Follower): void {
  follower.reread ??= setTimeout(() => reread(follower), REREAD_MS);
}

async function reread(follower: Follower): Promise<void> {
  follower.reread = undefined;
  if (follower !== _chatLive || !follower.options.viewing()) return;
  follower.due = follower.reading;
  // Reads that never answer would take one connection of the browser after the other.
  if (follower.reading) return;
  follower.reading = true;
  await follower.options.rerender();
  follower.reading = false;
  if (follower.due) requestReread(follower);
}
