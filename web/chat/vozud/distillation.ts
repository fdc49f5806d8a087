// How well the Vozud knows its owner: a thin strip above the conversation, and the greeting that fills an empty
// one. The scores are shared by both layouts and hold for a minute, as in the ring in the rail.

import { byName, type Exposed, expose } from "../../core/by-name";
import { icon } from "../../core/drawing/icons";
import { showRailDistill } from "../../core/frame/rail";
import { whenIdle } from "../../core/idle";
import { html, type Markup, nothing } from "../../core/markup";
import { api } from "../../core/requests/daemon";
import { loadSchema, schemaDimensionsUnder } from "../../core/requests/schema";
import { fit } from "../../core/shape";
import { t } from "../../core/words/labels";
import { redrawConversation } from "../conversation/view";
import { face } from "../people/avatars";
import { SCORES, type Scores } from "../records";
import { VOZUD } from "../state";

const KEPT_MS = 60_000;
let _vozudScores: Scores | null = null;
let askedAt = 0;
let _vozudDimsOpen = false;

function ensureScores(): void {
  if (Date.now() - askedAt < KEPT_MS) return;
  askedAt = Date.now();
  // The schema names the dimensions.
  const read = () => Promise.all([api("/api/scores"), loadSchema()]);
  const taken = ([reply]: [unknown, unknown]) => {
    _vozudScores = fit(SCORES, reply);
    showRailDistill(_vozudScores.total);
    redrawConversation();
  };
  // The next read of the conversation asks again.
  const failed = () => {
    askedAt = 0;
  };
  whenIdle(() => void read().then(taken, failed));
}

const bar = (value: number) =>
  html`<span class="bar"><i style="width:${Math.min(100, Math.max(0, value))}%"></i></span>`;

function dimensionLines(scores: Scores): Markup {
  const dimensions = [...schemaDimensionsUnder("internal"), ...schemaDimensionsUnder("external")];
  return html`${dimensions.map((dimension) => {
    const value = scores.dimensions[dimension.id] ?? 0;
    return html`<div class="dim"><span data-no-i18n>${dimension.name}</span>${bar(value)}<b>${value}</b></div>`;
  })}`;
}

/** The desktop's strip, which opens into one line for each dimension. */
export function vozudDistillStripHTML(): Markup {
  ensureScores();
  const scores = _vozudScores;
  if (!scores) return nothing;
  return html`<button type="button" class="distill" title="蒸馏度：分身对你的了解程度，点开看九维明细" aria-expanded="${String(_vozudDimsOpen)}" onclick="${on.vozudToggleDims()}">
    ${icon("brain")}<b>蒸馏度 ${scores.total}</b>${bar(scores.total)}<span>内在 ${scores.internal} · 外在 ${scores.external}</span><span class="caret">${_vozudDimsOpen ? "▾ 收起" : "▸ 九维"}</span></button>${
      _vozudDimsOpen &&
      html`<div class="dims">${dimensionLines(scores)}<p>继续聊天、接入更多数据源都会提升蒸馏度 · <a href="#/wiki">浏览 Wiki ›</a></p></div>`
    }`;
}

/** The phone's line under the top bar; it makes room while the keyboard is open. */
export function mVozudHeadLineHTML(): Markup {
  ensureScores();
  const scores = _vozudScores;
  if (!scores) return nothing;
  return html`<div class="m-head-line"><button type="button" aria-expanded="${String(_vozudDimsOpen)}" onclick="${on.vozudToggleDims()}">蒸馏度 <b>${scores.total}</b>${icon(
    _vozudDimsOpen ? "up" : "down",
  )}</button></div>${
    _vozudDimsOpen &&
    html`<div class="dims"><p>内在 ${scores.internal} · 外在 ${scores.external}</p>${dimensionLines(scores)}<p>继续聊天、接入更多数据源都会提升蒸馏度</p></div>`
  }`;
}

function vozudToggleDims(): void {
  _vozudDimsOpen = !_vozudDimsOpen;
  redrawConversation();
}

const STARTERS = ["介绍一下你自己", "帮我认识你", "你能帮我做什么"];

/** Words to begin with; a click puts them into the composer, unsent. */
export const starterChips = (texts: readonly string[]) =>
  html`<div class="starters">${texts.map((text) => html`<button type="button" class="btn ghost" onclick="${on.vozudFillStarter(text)}">${text}</button>`)}</div>`;

function vozudFillStarter(text: string): void {
  // In English mode the owner asks in English.
  const words = t(text);
  byName.vozudFillInput?.(words);
  byName.mVozudFillInput?.(words);
}

/** Greets the owner in an empty conversation; it goes by itself with the first message. */
export function vozudOnboardingHTML(): Markup {
  ensureScores();
  const scores = _vozudScores;
  const half = (label: string, value?: number) =>
    html`<div><span>${label}</span><b class="num">${value ?? "…"}</b>${bar(value ?? 0)}</div>`;
  return html`<div class="welcome">
    ${face(VOZUD, "", { size: "big" })}
    <h2>你好，我是你的分身</h2>
    <p>我会读你的知识库、替你接活、推进任务，做完的事都摆在这里等你拍板。</p>
    <div class="welcome-score">
      <h3>我现在对你的了解 · 蒸馏度</h3>
      <div class="total num"><b>${scores?.total ?? "…"}</b><small> / 100</small></div>${bar(scores?.total ?? 0)}
      <div class="halves">${half("内在 · 你是谁", scores?.internal)}${half("外在 · 你的世界", scores?.external)}</div>
      <p>先聊两句，让我更懂你 —— 蒸馏度越高，我替你办事越像你。</p>
    </div>
    ${starterChips(STARTERS)}
    ${byName.scnEmptyHTML && html`<h3>今天让我帮你做点什么？</h3>${byName.scnEmptyHTML()}`}
  </div>`;
}

export const on = expose({ vozudToggleDims, vozudFillStarter });
declare module "../../core/by-name" {
  interface Named extends Exposed<typeof on> {}
}
