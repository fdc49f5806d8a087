// Whom the owner of a walk by chance talks with (walk-chance.ts), and whether all that they have written is where it was meant to
// be. Nothing here knows how the panel works: it compares what people see with what the daemon has in its histories.

import type { Locator, Page } from "@playwright/test";

export interface Partner {
  readonly name: string;
  /** As the lists name them. */
  readonly key: string;
  /** Their composer's name begins with this. */
  readonly composer: string;
  readonly sends: string;
  readonly reads: string;
  /** Whether the owner has said a message in person. */
  readonly isOwn: (message: Message) => boolean;
}

interface Message {
  readonly body: string;
  readonly dir?: "in" | "out";
  readonly role?: string;
  readonly auto?: boolean;
  readonly by?: string;
  readonly artifact_name?: string;
  readonly files?: readonly { readonly name: string }[];
}

export const VOZUD: Partner = {
  name: "the Vozud",
  key: "__vozud__",
  composer: "和你的分身说点什么",
  sends: "/api/autonomy/chat",
  reads: "/api/autonomy/chat",
  isOwn: ({ dir }) => dir === "in",
};

function friend(name: string, fingerprint: string): Partner {
  const reads = `/api/a2a/conversations/${fingerprint}`;
  const isOwn = ({ dir, auto }: Message) => dir === "out" && !auto;
  return { name, key: fingerprint, composer: `发给 ${name}`, sends: `${reads}/send`, reads, isOwn };
}

function group(name: string, gid: string): Partner {
  const path = `/api/a2a/groups/${gid}`;
  const isOwn = ({ dir, by }: Message) => dir === "out" && !by;
  const composer = "在群里说点什么";
  return { name, key: `g_${gid}`, composer, sends: `${path}/send`, reads: `${path}/messages`, isOwn };
}

function agent(name: string): Partner {
  const path = `/api/a2a/agents/${encodeURIComponent(name)}`;
  const isOwn = ({ role }: Message) => role === "owner";
  const composer = `吩咐 ${name}`;
  return { name, key: `ag_${name}`, composer, sends: `${path}/chat`, reads: `${path}/messages`, isOwn };
}

export const FRIENDS = [friend("陈屿", "chenyu0000000000000000"), friend("周老师", "zhoulaoshi000000000000")];

export const PARTNERS: readonly Partner[] = [
  VOZUD,
  ...FRIENDS,
  group("周末徒步", "hike".padEnd(32, "0")),
  agent("账房"),
];

/** A word or a file. No name is part of another one. */
export interface Thing {
  readonly name: string;
  readonly to: Partner;
  readonly isFile: boolean;
  /** Its owner has deleted it, or was asked before they lost it. */
  isGivenUp?: boolean;
  /** It was on its way as the page was reloaded, or was sent again. */
  isInterrupted?: boolean;
}

/** What a conversation holds. */
export interface Found {
  /** In its history, what the owner has said. */
  readonly said: string;
  /** In its composer, with the names of the files. */
  readonly written: string;
  /** The owner's messages on the screen, with what stands below them. */
  readonly rows: readonly string[];
}

/** Looks at the conversation on the screen, and into its history. */
export async function find(page: Page, { reads, isOwn }: Partner, composer: Locator): Promise<Found> {
  const seen = await composer.evaluate((field: HTMLTextAreaElement) => {
    const rows: string[] = [];
    // Why a message wasn't sent stands in its row, or behind it.
    for (const part of document.querySelectorAll(".me, .me ~ *")) {
      if (part.matches(".me")) rows.push(part.textContent!);
      else if (part.matches(".them")) rows.push("");
      else rows.push(rows.pop()! + part.textContent);
    }
    const files = [...document.querySelectorAll(".cimg-item")].map((file) => file.textContent);
    return { written: [field.value, ...files].join("\n"), rows };
  });
  const { messages } = await (await page.request.get(`${reads}?limit=100`)).json();
  const said = (messages as Message[])
    .filter(isOwn)
    .flatMap(({ body, artifact_name, files = [] }) => [
      body,
      artifact_name,
      ...files.map(({ name }) => name),
    ]);
  return { ...seen, said: said.join("\n") };
}

/** What the panel says below a message that can still be sent. */
const WAY_ON = /重试|输入框空了就放回去|删掉重新选/;

const times = (text: string, name: string) => text.split(name).length - 1;

/** Why something isn't where it was meant to be, once. A message and its copy in the composer count as one. */
export function faultOf(
  { name, to, isGivenUp }: Thing,
  found: ReadonlyMap<Partner, Found>,
): string | undefined {
  for (const [partner, { said, written, rows }] of found) {
    if (partner === to) continue;
    if (said.includes(name)) return `was said to ${partner.name}`;
    if ([written, ...rows].some((text) => text.includes(name))) return `is in sight with ${partner.name}`;
  }
  const { said, written, rows } = found.get(to)!;
  const shown = rows.filter((text) => text.includes(name));
  const waits = written.includes(name) || shown.some((text) => WAY_ON.test(text));
  if (times(said, name) > 1) return "was said twice";
  if (times(written, name) > 1 || shown.length > 1) return "is in sight twice";
  if (isGivenUp || said.includes(name) !== waits) return undefined;
  if (waits) return "was said, and waits to be sent";
  return shown.length > 0 ? "looks as if it had been said" : "is nowhere";
}
