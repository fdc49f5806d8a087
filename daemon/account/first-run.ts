// The first run: which sources the wizard offers, the owner's name, and what the Vozud recognises of its owner. With
// `--new` the daemon begins with nothing at all and leads there, until the owner has been through it or has put it off.

import type { IncomingMessage } from "node:http";
import type {
  DeviceCard,
  Impressions,
  OnboardingSources,
  Recognised,
  RecognizeStatus,
  WizardCard,
} from "../../web/account/first-run/records";
import { friends, groups, matters, owner } from "../cast";
import { accountOf, connectorParts } from "../connections/accounts";
import { catalogue } from "../connections/accounts-catalogue";
import { forgetPhone } from "../connections/local-sources";
import { blank, onBlank } from "../controls";
import { fields, get, post, refuse } from "../http";
import { Job } from "../jobs";
import { learn } from "../wiki/documents";
import { onJoined } from "./join";
import { fromThisMachine } from "./session";

let isOpen = false;

// The owner has brought their Vozud along.
onJoined(() => {
  isOpen = false;
});

/** Begins as on a new machine. */
export function beginFirstRun(): void {
  blank();
  owner.name = "";
  isOpen = true;
}

const WIZARD = "/onboarding.html";

/** Where "/" leads while the first run is open. */
export const firstRunAddress = (request: IncomingMessage): string | undefined =>
  isOpen && fromThisMachine(request) ? WIZARD + new URL(request.url!, "http://_").search : undefined;

/** What the wizard and the providers' pages need before there is a session. Beginning anew isn't part of it. */
const WITHOUT_SESSION =
  /^\/(provider\/.*|api\/(onboarding(\/(?!reset$).*)?|connectors\/add|system\/open-settings|scores))$/;

export const answersFirstRun = (path: string, request: IncomingMessage): boolean =>
  isOpen && fromThisMachine(request) && WITHOUT_SESSION.test(path);

/** Chosen from the start. */
const USUAL = ["pc-files", "android-calendar", "android-contacts", "android-files"];

/** How far a connected account is read. */
function readingOf(id: string): Pick<WizardCard, "state" | "count" | "need"> {
  const { status = "", read_state, read_count = 0, error, read_need } = accountOf(id) ?? {};
  const failed = status === "error" || status === "needs_auth";
  return {
    state: status === "connected" ? read_state || "ready" : failed ? "need" : "unconnected",
    count: read_count,
    need: error || read_need || "",
  };
}

/** Accounts that take no more than a yes on the provider's page. */
const accountCards = (): WizardCard[] =>
  catalogue
    .filter(({ auth }) => auth === "oauth")
    .map(({ id, name, description: say, icon }) => ({ id, name, say, icon, ...readingOf(id) }));

/** The sources of the owner's first device of a kind, but for operating it. */
const cardsOf = (platform: string): DeviceCard[] =>
  connectorParts
    .devices()
    .find((device) => device.platform === platform)!
    .cards.filter(({ action }) => action !== "adb")
    .map((card) => ({
      ...card,
      ...(card.action === "connector" && readingOf(card.id)),
      checked: USUAL.includes(card.id),
    }));

const isOnPhone = (): boolean =>
  connectorParts.devices().some(({ self, platform }) => self && platform === "android");

get("/api/onboarding/sources", (): OnboardingSources => {
  const android = isOnPhone();
  const computer = cardsOf("mac");
  return {
    android,
    phone: cardsOf("android"),
    local: android ? [] : computer,
    account: accountCards(),
    pc: android ? computer.map(({ name }) => name) : [],
  };
});

const { chen, mama, lin } = friends;

/** What each source says at first sight, and what the Vozud makes of it. */
const FACTS: Readonly<Record<string, { seen: string; means: string }>> = {
  "android-calendar": {
    seen: `周五上午 08:30 写着「${matters.checkup.title}」。`,
    means: "家里人的事你排在工作前面。",
  },
  "android-contacts": {
    seen: `你联系得最多的是${mama.name}、${lin.name}和${chen.name}。`,
    means: `${mama.name}的电话你总在晚饭后打。`,
  },
  "android-calls": { seen: `这个月和${mama.name}通了十一次话。`, means: "要紧的事你打电话，不发消息。" },
  "android-sms": { seen: "有两个快递在等你取。", means: "取件码你会留到东西拿到手才删。" },
  "android-files": { seen: "最近存下来的是三份搬家报价。", means: "花钱之前你要看三家。" },
  "pc-files": { seen: "桌面上有一份改到第 4 页的方案。", means: "方案你自己写，数字要核两遍才放进去。" },
  wechat: {
    seen: `「${groups.hike.name}」是你说话最多的群。`,
    means: `周末你多半跟${chen.name}他们去爬山。`,
  },
  docs: { seen: "你和同事一起改着两份文档。", means: "别人改过的地方，你当天就会回。" },
  events: { seen: "下周有四个约好的时间。", means: "你不爱把会排在早上。" },
};

const cardsThatAnswer = (): WizardCard[] =>
  [...cardsOf(isOnPhone() ? "android" : "mac"), ...accountCards()].filter(
    ({ id, state }) => FACTS[id] && (state === "reading" || state === "ready"),
  );

get(
  "/api/onboarding/first-impression",
  (): Impressions => ({
    items: cardsThatAnswer().map(({ id }) => ({ card: id, text: FACTS[id]!.seen })),
  }),
);

const RECOGNISES_MS = 24_000;
/** How many documents each source is good for. */
const LEARNS = 2;

interface Recognition {
  readonly job: Job;
  /** The sources that it goes by. */
  readonly of: readonly string[];
}
let recognition: Recognition | undefined;
onBlank(() => {
  recognition?.job.stop();
  recognition = undefined;
});

function statusNow(): RecognizeStatus {
  const { job, of } = recognition ?? {};
  const isDone = job !== undefined && !job.running;
  return {
    state: job ? (isDone ? "done" : "running") : "idle",
    elapsed_sec: Math.floor(((job?.progress ?? 0) * RECOGNISES_MS) / 1000),
    say: isDone && of!.length > 0 ? "家里人和手头的事，你都不想落下。先从这周的安排帮起，行吗？" : "",
    error: "",
    engine_off: false,
  };
}

/** Goes over everything again only when there is something new to go by. */
post("/api/onboarding/recognize-now", (): RecognizeStatus => {
  const of = cardsThatAnswer().map(({ id }) => id);
  const isNew = of.some((id) => !recognition?.of.includes(id)) || !recognition;
  if (!recognition?.job.running && isNew)
    recognition = { job: new Job(RECOGNISES_MS, () => learn(LEARNS * of.length)), of };
  return statusNow();
});

get("/api/onboarding/recognize-status", statusNow);

get("/api/onboarding/recognized", (): Recognised => {
  const { job, of = [] } = recognition ?? {};
  return {
    items: (job?.soFar(of) ?? []).map((id) => ({
      id: `recognised-${id}`,
      card: id,
      collector: "",
      source: "",
      quote: FACTS[id]!.means,
      summary: "",
      title: FACTS[id]!.means,
    })),
  };
});

get("/api/onboarding", () => ({ vozud_name: owner.name }));

post("/api/onboarding", ({ body }) => {
  const { action, name } = fields(body, { action: "" }, { name: "" });
  switch (action) {
    case "name":
      if (!name.trim()) throw refuse(400, "先告诉我你叫什么");
      owner.name = name.trim();
      return;
    case "dismiss":
    case "first_run_done":
      isOpen = false;
      return;
    case "owner_name":
      return;
    case "recognize":
      return void fields(body, { verdict: "", note: "" });
    default:
      throw refuse(400, `没有“${action}”这一步`);
  }
});

post("/api/onboarding/reset", ({ body }) => {
  if (fields(body, {}, { clear_sources: false }).clear_sources) forgetPhone();
  isOpen = true;
});
