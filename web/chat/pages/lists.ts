// Reads what the conversation lists show. It comes from several addresses: each part is drawn when it is there, and one that
// doesn't answer holds up no other.

import { type Exposed, expose } from "../../core/by-name";
import { need, needed } from "../../core/idle";
import { onPageEnd, pageAfter, type Stop } from "../../core/page";
import { api, whenMissing } from "../../core/requests/daemon";
import { fit } from "../../core/shape";
import { readAgents } from "../list/agent-fold";
import { refreshChatBadge } from "../people/badges";
import { A2A_STATUS, type A2aData, FRIENDS, GROUPS } from "../records";
import { takeOrganizations } from "../sidebar/sidebar";
import { chat, type ListPart } from "../state";

/** An older daemon doesn't know of them, and so there are none. */
const orNone = whenMissing({});

/** Without the network there is only the owner's own conversation. While nobody knows, most owners have friends. */
function isAlone(): boolean {
  if (!chat._network && chat._notRead.network !== undefined) throw chat._notRead.network;
  return chat._network?.enabled === false;
}

async function readOwn(): Promise<Omit<A2aData, "groups">> {
  const unread = await refreshChatBadge();
  const vozud_unread = unread?.vozud ?? chat._a2aData?.vozud_unread;
  return fit(FRIENDS, { name: chat._network?.name || "我", vozud_unread });
}

/** Each asks the daemon and returns what takes the answer over. */
const READS: Record<ListPart, () => Promise<() => void>> = {
  async network() {
    const status = fit(A2A_STATUS, await api("/api/a2a/status"));
    return () => {
      chat._network = status;
    };
  },
  async people() {
    const people = isAlone() ? await readOwn() : fit(FRIENDS, await api("/api/a2a/friends"));
    return () => {
      chat._a2aData = { ...people, groups: chat._groups };
    };
  },
  async groups() {
    const reply = isAlone() ? {} : await api("/api/a2a/groups").catch(orNone);
    return () => {
      const { groups } = fit(GROUPS, reply);
      chat._groups = groups;
      if (chat._a2aData) chat._a2aData = { ...chat._a2aData, groups };
    };
  },
  async agents() {
    const agents = await readAgents();
    return () => {
      chat._myAgents = agents;
    };
  },
  async organizations() {
    const reply = await api("/api/chat/sessions/organizations").catch(orNone);
    return () => takeOrganizations(reply);
  },
};

/** The parts that this page waits for. */
const out = new Set<{ readonly part: ListPart }>();

async function read(part: ListPart, ready?: Promise<unknown>): Promise<void> {
  const mine = { part };
  const how = need;
  out.add(mine);
  const end = onPageEnd(() => out.delete(mine));
  try {
    await ready;
    const askedAt = Date.now();
    const take = await needed(how, READS[part]);
    // A read that was asked for later may have been quicker.
    if (askedAt >= chat._askedAt[part]) {
      take();
      chat._askedAt[part] = askedAt;
      delete chat._notRead[part];
    }
  } catch (failure) {
    // What is known stays, and a page that was left has given way to this one.
    if (chat._askedAt[part] === 0 && out.has(mine)) chat._notRead[part] = failure;
  }
  end();
  drawSoon();
}

const listeners = new Set<() => void>();
/** Called whenever there is something new to draw, even if it is only that the lists are being read. */
export const onLists = (listener: () => void): void => void listeners.add(listener);

/** What arrives at about the same time is drawn at once. */
const TOGETHER_MS = 300;
let drawing: Stop | undefined;

function drawSoon(): void {
  drawing?.();
  if (out.size === 0) draw();
  else drawing = pageAfter(TOGETHER_MS, draw);
}

function draw(): void {
  for (const listener of listeners) listener();
}

/** How long the others wait to hear whether there is a network. */
const SLOW_MS = 1000;

const soon = (known: Promise<void>): Promise<void> =>
  new Promise((goOn) => {
    const stop = pageAfter(SLOW_MS, goOn);
    known.then(() => {
      stop();
      goOn();
    });
  });

/** Reads these parts and resolves when all have come or failed. */
export async function readLists(parts: readonly ListPart[]): Promise<void> {
  const known = parts.includes("network") ? read("network") : undefined;
  const ready = known && soon(known);
  const others = parts.filter((part) => part !== "network");
  const reads = others.map((part) => read(part, part === "people" || part === "groups" ? ready : undefined));
  drawSoon();
  await Promise.all([known, ...reads]);
}

/** Reads these parts for a poll, which asks for nothing that is still out. */
export function pollLists(parts: readonly ListPart[]): void {
  const waiting = new Set([...out].map(({ part }) => part));
  const free = parts.filter((part) => !waiting.has(part));
  if (free.length > 0) readLists(free);
}

/** What failed, once more. */
const chatListsAgain = (): Promise<void> => readLists(Object.keys(chat._notRead) as ListPart[]);

const chatListsRead = (part: ListPart): Promise<void> => readLists([part]);

const on = expose({ chatListsAgain, chatListsRead });
declare module "../../core/by-name" {
  interface Named extends Exposed<typeof on> {}
}
