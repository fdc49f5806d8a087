// The file that is open in the viewer, and everything that ends with it.

import { inTime } from "../../core/asking";
import { t } from "../../core/words/labels";
import { type FileKind, fileViewKind } from "./kinds";

/** Several pictures of one message, and which of them is shown. */
export interface Gallery {
  readonly items: readonly { readonly url: string; readonly name: string }[];
  readonly index: number;
}

export class FvState {
  readonly kind: FileKind;
  /** 1 shows all of a picture, or a page as wide as the viewer. */
  zoom = 1;
  /** What a hand is zooming to; `zoom` stays at 1 as long as that is near. */
  aim = 1;
  /** How this kind of file zooms, about a point of the window. */
  zoomTo?: (zoom: number, point?: { readonly x: number; readonly y: number }) => void;
  /** A picture's own width, and that of the viewer, as zooms. */
  widths?: () => { readonly own: number; readonly viewer: number };
  /** The source of a markdown file, once it has been read. */
  text?: string;
  private readonly ending = new AbortController();

  constructor(
    readonly url: string,
    readonly name: string,
    readonly gallery?: Gallery,
  ) {
    this.kind = fileViewKind(name);
  }

  /** Ends the file's requests when it is closed or another one takes its place. */
  get ended(): AbortSignal {
    return this.ending.signal;
  }

  /** Releases something when the file is closed; at once if it is closed already. */
  onEnd(release: () => void): void {
    if (this.ended.aborted) release();
    else this.ended.addEventListener("abort", release, { once: true });
  }

  /** Waits for something that isn't asked for again, such as a library. Fails when the file has been closed meanwhile. */
  async until<T>(work: Promise<T>): Promise<T> {
    const result = await work;
    this.ended.throwIfAborted();
    return result;
  }

  /** An address for bytes that were found inside the file. */
  addressOf(bytes: string | ArrayBuffer, type: string): string {
    // In a tab of its own, a drawing at a `blob:` address would run as a part of the panel.
    if (type === "image/svg+xml") {
      const text = typeof bytes === "string" ? bytes : new TextDecoder().decode(bytes);
      return `data:${type};charset=utf-8,${encodeURIComponent(text)}`;
    }
    const address = URL.createObjectURL(new Blob([bytes], { type }));
    this.onEnd(() => URL.revokeObjectURL(address));
    return address;
  }

  /** Reads the whole file, or all of an answer, and says how far it is. */
  async read(reply?: Response): Promise<ArrayBuffer> {
    const { body, headers } = reply ?? (await this.request());
    const size = Number(headers.get("Content-Length"));
    let come = 0;
    const counts = new TransformStream<Uint8Array, Uint8Array>({
      transform: (part, on) => {
        come += part.length;
        const spin = fvBody()?.querySelector(".spin");
        // What was packed on its way is larger than that.
        if (spin && come <= size) spin.textContent = `${t("载入中…")} ${Math.round((100 * come) / size)}%`;
        on.enqueue(part);
      },
    });
    return new Response(body?.pipeThrough(counts)).arrayBuffer();
  }

  /** Asks for the file or a range of it; nothing comes of an answer that arrives after the end. */
  async request(range?: string): Promise<Response> {
    const asked = fetch(this.url, { signal: this.ended, headers: range ? { Range: range } : {} });
    const reply = await inTime(asked);
    // An empty file has no range.
    if (!reply.ok && !(range && reply.status === 416)) throw new Error(`HTTP ${reply.status}`);
    return reply;
  }

  end(): void {
    this.ending.abort();
  }
}

/** What the viewer holds; nothing while it is closed. */
export const viewer: { file: FvState | null } = { file: null };

/** The part of the viewer that shows the file. */
export const fvBody = (): HTMLElement | null => document.querySelector("#fv .fv-body");
