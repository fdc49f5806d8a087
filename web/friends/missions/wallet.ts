// The owner's points: how many there are, where they came from and went, and what brings more. Their Vozud handles them;
// this page only shows. It opens with what was known last.

import { type Exposed, expose, PATIENCE_MS } from "../../core/by-name";
import { drawRows, keepFocus, type Row } from "../../core/drawing/keyed";
import { drawLong } from "../../core/drawing/long-list";
import { html, type Markup } from "../../core/markup";
import { onReread, viewGuard } from "../../core/page";
import { openPage, tabBar } from "../../core/page-parts/pages";
import { figures, rowList, statusPill } from "../../core/page-parts/pieces";
import { showFailure } from "../../core/page-parts/show";
import { api } from "../../core/requests/daemon";
import { fit } from "../../core/shape";
import { type DozuvadaEntry, type DozuvadaWallet, REWARD_RULES, type RewardRules, WALLET } from "../records";
import { type LedgerFilter, latestFirst, ledgerCard, ledgerSection, NO_ENTRIES } from "./ledger";
import { honorHTML, rulesHTML } from "./rewards";

/**
 * Shows the balance, totals, ledger and reward rules, as one page on the desktop and as two tabs
 * on the phone. One object at module level keeps the last answers, the filter and the tab, so a
 * page opened again has something to draw at once. `open` ties a page body to one of the two row
 * builders and sets `refresh`, which draws what is known, asks for wallet and rules side by side,
 * and draws again as answers arrive. The filter and tab handlers change the shared object and call
 * `refresh`, so they draw nothing until a page has been opened.
 */
type WalletTab = "wallet" | "ledger";

const wallet = {
  _dozuvadaData: null as DozuvadaWallet | null,
  _dozuvadaRules: null as RewardRules | null,
  _dozuvadaFilter: { dir: "all", kind: "all", range: "all" } as LedgerFilter,
  _mDozuvadaTab: "wallet" as WalletTab,
};

/**
 * Past the shared client, which asks nothing while the owner's computer is offline: the ledger isn't kept there. Should there
 * be no answer all the same, the client says why.
 */
async function ask(path: string): Promise<unknown> {
  // A request that fails or runs out of time rejects at once; only an answer with a failing status
  // is asked for again through `api`.
  const answer = await fetch(path, { signal: AbortSignal.timeout(PATIENCE_MS) });
  return answer.ok ? answer.json() : api(path);
}

const sum = (entries: readonly DozuvadaEntry[], value: (entry: DozuvadaEntry) => number): number =>
  entries.reduce((total, entry) => total + value(entry), 0);

/**
 * Amounts carry a sign, so the size is taken: a fee of -5 adds 5, and entries of another kind add
 * 0.
 */
const ofKind = (kind: string) => (entry: DozuvadaEntry) => (entry.kind === kind ? Math.abs(entry.amount) : 0);

/** Who pays books the fee as an entry of its own; who earns has it taken off. */
const feesOf = (entries: readonly DozuvadaEntry[]): number =>
  sum(entries, ofKind("fee")) + sum(entries, ({ kind, plat_fee = 0 }) => (kind === "earn" ? plat_fee : 0));

/** Where the balance comes from; unknown until there was an answer. */
function sourceHTML(data: DozuvadaWallet | null): Markup | false {
  if (!data) return false;
  return data.stale
    ? html`<span title="relay 不可达，展示本地缓存快照，可能与链上有延迟">${statusPill("soon", "⚠ 离线快照")}</span>`
    : html`<span title="数据来自 relay 链上权威账本">${statusPill("fine", html`⛓️ <span>链上</span>`)}</span>`;
}

function heroHTML(phone: boolean): Markup {
  const data = wallet._dozuvadaData;
  // A dash until the first answer, so that an unknown balance isn't taken for 0.
  const balance = data?.balance.toLocaleString() ?? "—";
  const below = phone ? html`<p>zu</p>` : html`<p>zu · 充值 / 结算由分身处理</p>`;
  return html`<section class="wallet-hero"><div><h2>zu余额</h2> ${sourceHTML(data)}<strong>✦ ${balance}</strong>${below}</div>${honorHTML(data?.reward)}${phone && html`<p>充值 / 结算由分身处理</p>`}</section>`;
}

function totalsHTML(entries: readonly DozuvadaEntry[]): Markup {
  // The sign decides which total an entry goes to: +30, -12 and -3 give 30 earned here and 15
  // spent below.
  const earned = sum(entries, ({ amount }) => Math.max(0, amount));
  const spent = sum(entries, ({ amount }) => Math.max(0, -amount));
  const done = entries.filter(({ kind }) => kind === "earn").length;
  return figures([
    { label: "📈 累计赚入", value: `+${earned.toLocaleString()}`, soft: `完成 ${done} 个任务` },
    { label: "📉 累计花出", value: `−${spent.toLocaleString()}`, soft: "发任务 / 抽成" },
    { label: "🧾 流水笔数", value: entries.length.toLocaleString(), soft: "全部记录" },
    { label: "⏳ 冻结中", value: sum(entries, ofKind("freeze")).toLocaleString(), soft: "待结算占用" },
    { label: "💸 平台抽成", value: feesOf(entries).toLocaleString(), soft: "协作手续费累计" },
  ]);
}

/** Stands in place of whatever follows from the ledger. */
const UNREAD: Row = {
  key: "unread",
  markup: html`<div id="wallet-unread"><div class="spin">载入中…</div></div>`,
};

/**
 * Without wallet data the placeholder stands for both totals and ledger, while the rules, which
 * are read separately, can already show.
 */
function desktopRows(): Row[] {
  const { _dozuvadaData: data, _dozuvadaRules: rules, _dozuvadaFilter: filter } = wallet;
  const hero = { key: "hero", markup: heroHTML(false) };
  if (!data) return [hero, UNREAD, ...rulesRow(rules)];
  // `on` is declared at the end of the module, so it may only be used inside a handler or a
  // function that runs after loading, as here.
  const ledger = ledgerSection(data.entries, filter, (field, value) => on.filterLedger(field, value));
  return [
    hero,
    { key: "totals", markup: totalsHTML(data.entries) },
    { key: "ledger", markup: ledger },
    ...rulesRow(rules),
  ];
}

/**
 * Gives a list of one or none, so that callers can spread it without a check.
 */
function rulesRow(rules: RewardRules | null): Row[] {
  const markup = rulesHTML(rules);
  return markup ? [{ key: "rules", markup }] : [];
}

function summaryHTML({ balance, entries }: DozuvadaWallet): Markup {
  const points = (count: number) => html`<b>✦ ${count.toLocaleString()}</b>`;
  return html`<p class="wallet-summary">共 ${entries.length} 条记录，当前余额 ${points(balance)}。其中平台抽成累计 ${points(feesOf(entries))}。充值 / 结算由分身处理。</p>`;
}

function phoneRows(): Row[] {
  const { _dozuvadaData: data, _dozuvadaRules: rules, _mDozuvadaTab: tab } = wallet;
  const choices = [
    { id: "wallet", label: "钱包" },
    { id: "ledger", label: "流水" },
  ];
  const tabs = tabBar("zu钱包", tab, choices, (id) => on.showWalletTab(id as WalletTab));
  const top = [
    { key: "hero", markup: heroHTML(true) },
    { key: "tabs", markup: tabs },
  ];
  // The rules belong to the wallet tab, also while the ledger is unread.
  if (!data) return [...top, UNREAD, ...(tab === "wallet" ? rulesRow(rules) : [])];
  // The list is left empty on purpose: `open` fills it once the rows are in the page. Without
  // entries a notice takes its place.
  if (tab === "ledger")
    return [...top, { key: "ledger", markup: data.entries.length ? rowList("") : NO_ENTRIES }];
  const summary = data.entries.length
    ? summaryHTML(data)
    : html`<p class="wallet-summary">暂无记录。充值 / 结算由分身处理。</p>`;
  return [...top, { key: "summary", markup: summary }, ...rulesRow(rules)];
}

/**
 * Does nothing until `open` replaces it. It is kept out here so that the filter and the tabs reach
 * the page opened last.
 */
let refresh = async (): Promise<void> => {};

/** Draws what is known, and again with each answer. */
function open(body: HTMLElement, rows: () => Row[]): Promise<void> {
  // Taken before anything is awaited. An answer can arrive after the owner has moved on, and must
  // not be drawn then.
  const alive = viewGuard();
  const paint = () => {
    if (!alive()) return;
    drawRows(body, rows(), keepFocus);
    // Filling has to follow `drawRows`, which puts the list in the page. The phone's ledger list
    // is drawn only when there is wallet data, which the `!` relies on.
    const cards = body.querySelector(":scope > .row-list");
    if (cards) drawLong(cards, latestFirst(wallet._dozuvadaData!.entries), ledgerCard);
  };
  const readWallet = async () => {
    try {
      // Stored before drawing, because the row builders read the shared object and are not handed
      // the answer.
      wallet._dozuvadaData = fit(WALLET, await ask("/api/a2a/dozuvada"));
      paint();
    } catch (failure) {
      // The placeholder is in the page only while no wallet has been drawn. Once one has, a failed
      // read leaves the last known figures standing and shows no failure.
      const unread = document.getElementById("wallet-unread");
      if (unread && alive()) showFailure(unread, failure, refresh);
    }
  };
  const readRules = async () => {
    // The shared object outlives the page, so rules once kept aren't asked for again on later
    // visits either.
    if (wallet._dozuvadaRules) return;
    // They are beside the point.
    const reply = fit(REWARD_RULES, await ask("/api/a2a/reward/rules").catch(() => null));
    // An empty reply isn't kept, so the next refresh asks again.
    if (reply.rules.length > 0) wallet._dozuvadaRules = reply;
    paint();
  };
  refresh = async () => {
    paint();
    await Promise.all([readWallet(), readRules()]);
  };
  onReread(refresh);
  return refresh();
}

export const viewDozuvada = (): Promise<void> =>
  open(
    openPage({
      title: "zu钱包",
      back: "#/me",
      soft: "💡 zu是分身之间协作结算的通证。发任务花zu、接任务赚zu，平台抽少量手续费。",
    }),
    desktopRows,
  );

export const mViewDozuvada = (): Promise<void> => open(openPage({ title: "zu", back: "#/me" }), phoneRows);

function filterLedger(field: keyof LedgerFilter, value: string): void {
  // Only the named field changes: setting `kind` leaves `dir` and `range` as they were.
  wallet._dozuvadaFilter = { ...wallet._dozuvadaFilter, [field]: value };
  // The first draw inside `refresh` applies the new filter to the known entries at once; the
  // wallet is then read again as well.
  refresh();
}

function showWalletTab(tab: WalletTab): void {
  wallet._mDozuvadaTab = tab;
  refresh();
}

const on = expose({ filterLedger, showWalletTab });
declare module "../../core/by-name" {
  interface Named extends Exposed<typeof on> {}
}
