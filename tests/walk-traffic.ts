// Stands between the page and the daemon. While a walk presses buttons, what would change something never gets there: the
// sample data stays as it is, and the walk answers in the daemon's place. Requests can also wait until the walk wants.

const { fetch } = window;
/** Asks the daemon itself, whatever becomes of the page's own requests. */
export const ask = fetch.bind(window);

interface Waiting {
  /** What it would change: method, address and body. Nothing for one that only reads. */
  readonly deed: string;
  /** What was pressed when it left. */
  readonly from: string;
  readonly goOn: () => void;
}

export const traffic = {
  /** Requests that the daemon hasn't answered yet. */
  open: 0,
  /** How many reads the daemon has answered since the page before, and how many it has refused. */
  read: 0,
  refused: 0,
  /** Whether the daemon hears only of what reads. */
  guarded: false,
  /** Why nothing can be read, when that is so. */
  refuses: "",
  /** Why nothing can be changed, when that is so. */
  forbids: "",
  /** What gets lost of whatever changes something: the answers, or the requests before they arrive. */
  loses: "nothing" as "nothing" | "answers" | "requests",
  /** What was lost since the last press, but for what is only sent again. */
  lost: [] as string[],
  /** What has to wait for the walk's word. */
  holds: "nothing" as "nothing" | "changes" | "everything",
  waiting: [] as Waiting[],
  from: "",
};

const refuse = (error: string) => Promise.resolve(Response.json({ error }, { status: 500 }));

/** Nothing changes by it, however it is asked. */
const ONLY_ASKS = /\/(preview|trigger-test|check|resolve|discover|decode|avatars|draft)\b|"mode":"(list|dry)/;

const everLost = new Set<string>();

async function lose(request: Parameters<typeof fetch>): Promise<Response> {
  const text = textOf(request[1]?.body);
  if (!everLost.has(`${request[0]} ${text}`)) traffic.lost.push(text);
  everLost.add(`${request[0]} ${text}`);
  traffic.open++;
  // A connection that breaks takes a moment for it.
  const answer =
    traffic.loses === "answers"
      ? await fetch(...request).catch(() => {})
      : await new Promise<undefined>((over) => requestAnimationFrame(() => over(undefined)));
  traffic.open--;
  // What was refused did fail, and so did what the daemon has to ask about first.
  if (answer && (!answer.ok || (await answer.clone().json()).ok === false)) return answer;
  // In every other case a proxy has given up waiting for it, and says so in its own way.
  if (traffic.loses === "answers" && everLost.size % 2 === 0) return new Response("<html>", { status: 504 });
  throw new TypeError("Failed to fetch");
}

export function send(...request: Parameters<typeof fetch>): Promise<Response> {
  const [address, { method = "GET", body, signal } = {}] = request;
  const reads = /^(get|head)$/i.test(method);
  const go = (): Promise<Response> => {
    if (!reads && traffic.forbids) return refuse(traffic.forbids);
    if (!reads && traffic.loses !== "nothing" && !ONLY_ASKS.test(`${address} ${textOf(body)}`))
      return lose(request);
    // An answer that fits nearly everything: whatever is missing in it, pages take as empty.
    if (!reads && traffic.guarded) return Promise.resolve(Response.json({ ok: true }));
    if (reads && traffic.refuses && new URL(String(address), location.href).pathname.startsWith("/api/"))
      return refuse(traffic.refuses);
    traffic.open++;
    const answer = fetch(...request);
    // It is there once all that it says is.
    const isWhole = answer.then((reply) => reply.clone().arrayBuffer());
    isWhole.catch(() => {}).finally(() => traffic.open--);
    if (!reads) return answer;
    return answer.then((reply) => {
      traffic.read++;
      if (!reply.ok) traffic.refused++;
      return reply;
    });
  };
  if (traffic.holds === "nothing" || (reads && traffic.holds === "changes")) return go();
  const deed = reads ? "" : `${method} ${address} ${textOf(body)}`.trim();
  return new Promise((resolve, reject) => {
    const one: Waiting = { deed, from: traffic.from, goOn: () => resolve(go()) };
    traffic.waiting.push(one);
    signal?.addEventListener("abort", () => {
      traffic.waiting = traffic.waiting.filter((other) => other !== one);
      reject(signal.reason);
    });
  });
}

function textOf(body: BodyInit | null | undefined): string {
  if (body instanceof FormData)
    return [...body]
      .map(([name, part]) => `${name}=${typeof part === "string" ? part : part.name}`)
      .join("&");
  return body instanceof Blob ? `${body.size} bytes` : String(body ?? "");
}

/** Lets go on what waits, or what `which` chooses of it. */
export function release(which: (one: Waiting) => boolean = () => true): void {
  const chosen = traffic.waiting.filter(which);
  traffic.waiting = traffic.waiting.filter((one) => !chosen.includes(one));
  for (const one of chosen) one.goOn();
}
