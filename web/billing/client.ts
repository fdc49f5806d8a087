// The panel's side of the model account: reading its balance and models, choosing the source, connecting again, a new key.
// Whoever shows any of it says how it is drawn again.

import { lastWish, once } from "../core/asking";
import { type Exposed, expose } from "../core/by-name";
import { html } from "../core/markup";
import { btn } from "../core/page-parts/buttons";
import { api } from "../core/requests/daemon";
import { deed, hasBecome, Look } from "../core/requests/deed";
import { fit } from "../core/shape";
import { uiConfirm } from "../core/surfaces/dialogs";
import { messageOf, toast } from "../core/toasts/toast";
import { t } from "../core/words/labels";
import { account, askStatus, bvFmtCny, bvLoadStatus, bvSourceOf, isSource, type Source } from "./early";
import { bvKeyTail } from "./money";
import {
  ACCOUNT_MODELS,
  BRAIN_CONFIG,
  BRIVORA_BALANCE,
  BRIVORA_STATUS,
  type BrivoraModel,
  type BrivoraStatus,
  OWN_KEY_BALANCE,
  type OwnKeyBalance,
} from "./records";

/** The page that shows the account, while there is one. */
export const shown = {
  /** Something of the account has changed. */
  bvRepaint: () => {},
  /** The owner has pressed another source. */
  bvSourcePressed: () => {},
  /** Lists of models depend on the source, on the key and on where it leads. */
  bvModelOptsInvalidate: () => {},
};

export const models = {
  _bvModels: undefined as readonly BrivoraModel[] | undefined,
  _bvModelsErr: "",
  _bvModelsDefault: "",
  _bvOwnBal: undefined as OwnKeyBalance | undefined,
};

export async function bvLoadBalance(): Promise<void> {
  try {
    account._bvBalance = fit(BRIVORA_BALANCE, await api("/api/brivora/balance"));
  } catch (failure) {
    // The last figures stay, and say how old they are.
    account._bvBalance = {
      ...fit(BRIVORA_BALANCE, account._bvBalance),
      error: messageOf(failure),
      stale: true,
    };
  }
}

export async function bvRefreshAll(): Promise<void> {
  // Neither waits for the other.
  const balance = bvLoadBalance().then(() => {
    shown.bvRepaint();
    fillQuotaCards();
  });
  if (models._bvOwnBal) bvLoadOwnBal();
  const before = bvSourceOf();
  const { state } = await bvLoadStatus();
  // Another device may have switched it.
  if (bvSourceOf() !== before) await sourceChanged();
  shown.bvRepaint();
  // They couldn't be read while the account was away.
  bvModelsLoad(state === "ready" && models._bvModelsErr !== "");
  await balance;
}

const bvRefreshCard = (): Promise<void> => bvRefreshAll();

/** Changes something of the account and returns how it stands then. */
async function change(
  failed: string,
  what: "source" | "register" | "rotate",
  body: object,
  isDone: (now: BrivoraStatus, before: BrivoraStatus) => boolean,
): Promise<BrivoraStatus | undefined> {
  const path = `/api/brivora/${what}`;
  const readStatus = async () => {
    const now = await bvLoadStatus();
    return now.unread ? undefined : now;
  };
  const find = (now?: BrivoraStatus, was = now) => now && was && isDone(now, was) && now;
  const status = await deed(
    failed,
    async (send) => fit(BRIVORA_STATUS, await send(path, "POST", body)),
    what === "source"
      ? { sets: path, look: new Look(async () => find(await readStatus())) }
      : { look: hasBecome(readStatus(), readStatus, find) },
  );
  if (!status) return undefined;
  askStatus();
  account._bvStatus = status;
  return status;
}

/** The source that was pressed last, while it isn't in force yet. */
export const switching = { to: undefined as Source | undefined };

/** Only the owner's own click ever changes the source, and of quick ones the last. */
async function bvSetSource(source: string): Promise<void> {
  if (!isSource(source) || source === (switching.to ?? bvSourceOf())) return;
  switching.to = source;
  shown.bvSourcePressed();
  await switchSource(source);
}

const switchSource = lastWish(async (source: Source, isLast) => {
  const status = await change("切换失败：{message}", "source", { source }, (now) => now.source === source);
  if (!isLast()) return;
  switching.to = undefined;
  // An earlier wish may have come true, of which nobody has told.
  if (!status) return bvRefreshAll();
  await sourceChanged();
  tellSwitch(source, status.source);
  shown.bvRepaint();
  bvModelsLoad();
});

const nameOf = (source: Source): string => (source === "own_key" ? "自带 key" : "澄枢账户");

/** What was wanted, and what came of it. */
function tellSwitch(want: Source, now: string): void {
  if (!isSource(now)) toast(`切换结果异常：后端返回未知来源：${now || "（空）"}`, "error");
  else if (now !== want) toast(`切换未生效：后端仍是${nameOf(now)}`, "error");
  else if (now === "own_key" && !account.config?.key_set) toast("已切到自带 key，还要填上 Key 才能用");
  else toast(`已切到${nameOf(now)} · 换模型后聊天自动开新会话`, "success");
}

/** The lists of models, the program's own one and its masked key follow the source. */
async function sourceChanged(): Promise<void> {
  if (bvSourceOf() === "brivora") Object.assign(models, { _bvModels: undefined, _bvModelsErr: "" });
  // The brain's page wasn't open yet.
  if (!account.config) return;
  shown.bvModelOptsInvalidate();
  await bvReloadConfig();
}

/** Its model and its masked key follow the source. */
async function bvReloadConfig(): Promise<void> {
  const reply = await api("/api/config/velagent").catch(() => null);
  if (reply && account.config) account.config = fit(BRAIN_CONFIG, reply);
}

/** Makes the daemon try to connect again. */
export const reconnect = (failed: string): Promise<BrivoraStatus | undefined> =>
  change(failed, "register", {}, ({ state }) => state === "ready" || state === "connecting");

async function bvRegister(): Promise<void> {
  const status = await reconnect("连接澄枢账户失败：{message}");
  shown.bvRepaint();
  if (!status) return;
  if (status.state === "ready") toast("澄枢账户已连上", "success");
  else toast(t("已发起连接：{state}", { state: t(bvStateMeta(status.state).short) }));
  await bvLoadBalance();
  shown.bvRepaint();
}

async function bvRotateKey(): Promise<void> {
  const sure = await uiConfirm({
    title: "重新生成澄枢账户 Key",
    okText: "重新生成",
    danger: true,
    body: html`<p><span>会立刻让旧 Key 失效：</span><b>其它设备</b><span>上登录了同一澄枢账户的澄枢需要重新登录（它们会自动重新注册，正在跑的一轮会失败）。</span></p><p>本机会拿到新 Key，余额与账单不变。</p>`,
  });
  if (!sure) return;
  const isNew = ({ key_id }: BrivoraStatus, before: BrivoraStatus) =>
    key_id !== "" && key_id !== before.key_id;
  const status = await change("重新生成失败：{message}", "rotate", {}, isNew);
  if (status) {
    const { key_id } = status;
    toast(key_id ? `已重新生成 Key（${bvKeyTail(key_id)}）` : "已重新生成 Key", "success");
    await bvReloadConfig();
  }
  shown.bvRepaint();
}

interface StateMeta {
  readonly tone: "fine" | "going" | "failed" | "over";
  readonly short: string;
  readonly long: string;
}

const BV_STATE: Readonly<Record<string, StateMeta>> = {
  ready: { tone: "fine", short: "已就绪", long: "澄枢账户已就绪 · 可先用 ¥5 信用额度，不用充值" },
  connecting: { tone: "going", short: "连接中", long: "正在连接澄枢账户…（不影响使用，稍后自动完成）" },
  unavailable: {
    tone: "failed",
    short: "暂不可用",
    long: "澄枢账户暂不可用，稍后自动重试；也可切到「自带 DeepSeek key」",
  },
  disabled: { tone: "over", short: "已停用", long: "澄枢账户已停用" },
};
export const bvStateMeta = (state: string): StateMeta =>
  BV_STATE[state] ?? { tone: "over", short: state || "未知", long: "" };

let readingOwn: Promise<void> | undefined;

/** What the owner's own key still has, where its vendor tells. */
export function bvLoadOwnBal(fresh = false): Promise<void> {
  if (readingOwn) return readingOwn;
  const reading = api(`/api/config/velagent/balance${fresh ? "?fresh=1" : ""}`)
    .then(
      (reply) => fit(OWN_KEY_BALANCE, reply),
      (failure) => ({ ...fit(OWN_KEY_BALANCE, null), key_set: true, error: messageOf(failure) }),
    )
    .then((balance) => {
      if (readingOwn !== reading) return;
      models._bvOwnBal = balance;
      readingOwn = undefined;
      shown.bvRepaint();
    });
  readingOwn = reading;
  return reading;
}

/** Another key has another balance, also than the one that is being asked for. */
export function bvOwnBalInvalidate(): void {
  models._bvOwnBal = readingOwn = undefined;
}

function bvOwnBalRefresh(): void {
  bvOwnBalInvalidate();
  shown.bvRepaint();
  bvLoadOwnBal(true);
}

let readingModels: Promise<void> | undefined;

/** The account's models with their prices, read once; nobody else's list ever stands in for them. */
export function bvModelsLoad(force = false): Promise<void> {
  if (readingModels) return readingModels;
  if (bvSourceOf() !== "brivora" || (!force && (models._bvModels || models._bvModelsErr)))
    return Promise.resolve();
  if (force) {
    Object.assign(models, { _bvModels: undefined, _bvModelsErr: "" });
    shown.bvRepaint();
  }
  readingModels = readModels().finally(() => {
    readingModels = undefined;
    shown.bvRepaint();
  });
  return readingModels;
}

async function readModels(): Promise<void> {
  try {
    const reply = fit(ACCOUNT_MODELS, await api("/api/brivora/models"));
    const usable = reply.models.filter(({ id }) => id);
    models._bvModels = usable.length ? usable : undefined;
    models._bvModelsDefault = reply.default.trim();
    models._bvModelsErr = usable.length ? "" : "Brivora 没有返回任何模型";
  } catch (failure) {
    models._bvModels = undefined;
    models._bvModelsErr = messageOf(failure);
  }
}

const quotaCards = () => [...document.querySelectorAll<HTMLElement>("[data-bv-avail]")];

/** Writes the balance wherever it stands outside the account's own card, without drawing that anew. */
function fillQuotaCards(): void {
  const { available_cny, available_grains, stale } = account._bvBalance!;
  if (available_grains == null || stale) return;
  for (const card of quotaCards()) {
    card.textContent = bvFmtCny(available_cny, available_grains);
    card.dataset.bvAvail = "known";
  }
}

/** Each new card asks for it once: what was known before is from when there was money. */
const bvQuotaCardsFill = once(async () => {
  if (quotaCards().every(({ dataset }) => dataset.bvAvail)) return;
  await bvLoadBalance();
  fillQuotaCards();
});

const bvModelsAgain = (): Promise<void> => bvModelsLoad(true);

/** "重试", in a sentence. */
export const againLink = () => btn("重试", on.bvModelsAgain(), "quiet");

export const on = expose({
  bvSetSource,
  bvRegister,
  bvRotateKey,
  bvRefreshCard,
  bvOwnBalRefresh,
  bvModelsAgain,
  bvQuotaCardsFill,
});
declare module "../core/by-name" {
  interface Named extends Exposed<typeof on> {}
}
