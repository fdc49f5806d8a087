// The programs that think for the Vozud: their marks, the badge on the Vozud's row, and what to do when the runtime is
// missing from this installation.

import { type Exposed, expose, theElement } from "../../core/by-name";
import { host, openByApp } from "../../core/device/host";
import { html, type Markup, nothing, trusted } from "../../core/markup";
import { DOWNLOAD_PAGE } from "../../core/site";
import { panel } from "../../core/state";
import { t } from "../../core/words/labels";
import { runnerLabel } from "../../core/words/runners";
import type { OwnerMsg } from "../records";

interface Brand {
  readonly color: string;
  /** Our own simple drawing on a 24 × 24 grid, in the brand's colour. */
  readonly mark: string;
}

const stroke = (d: string) =>
  `<path d="${d}" fill="none" stroke="currentColor" stroke-width="2" stroke-linecap="round" stroke-linejoin="round"/>`;

const velAgent: Brand = {
  color: "#2f8a78",
  mark: stroke("M12 12C9 7 3 8 3 12s6 5 9 0 9-4 9 0-6 5-9 0M12 9v6"),
};
const claude: Brand = {
  color: "#D97757",
  mark: stroke("M12 3v18M3 12h18M5.6 5.600l12.8 12.800M18.4 5.6 5.6 18.4"),
};
const codex: Brand = {
  color: "#202123",
  mark: stroke("M12 3l7.8 4.500v9L12 21l-7.8-4.500v-9zM9 9.500l3 2.5-3 2.500M13 15h3"),
};
const kimi: Brand = { color: "#111827", mark: stroke("M7 4v16M17 4 7 13M11 10l6 10") };
const hermes: Brand = {
  color: "#2D6376",
  mark: stroke("M7 4v16M17 4v16M7 12h10M3 7c2 0 3-1 4-3M21 7c-2 0-3-1-4-3"),
};
const workBuddy: Brand = {
  color: "#6C4DFF",
  mark: stroke("M4 6h16v10H9l-5 4zM10 9l-2 2 2 2M14 9l2 2-2 2"),
};
const zod: Brand = {
  color: "#4D6BFE",
  mark: stroke("M3 12c0 5 4 7 8 7 5 0 8-3 9-8l2-3-4 1c-1-2-3-2-4-1M3 12c3 1 5 0 6-2M14 13h.01"),
};

const AGENT_BRANDS: Readonly<Record<string, Brand>> = {
  velagent: velAgent,
  claude,
  "claude-code": claude,
  codex,
  kimi,
  "kimi-code": kimi,
  hermes,
  workbuddy: workBuddy,
  codebuddy: workBuddy,
  cbc: workBuddy,
  zod,
  "deepseek-harness": zod,
  mock: {
    color: "#9aa4a0",
    mark: '<circle cx="12" cy="12" r="8" fill="none" stroke="currentColor" stroke-width="2" stroke-dasharray="3 3"/>',
  },
};

export function brandOf(runner: string): Brand | undefined {
  const id = runner.toLowerCase();
  return Object.hasOwn(AGENT_BRANDS, id) ? AGENT_BRANDS[id] : undefined;
}

export function brandMark({ color, mark }: Brand): Markup {
  // Our own constants.
  return html`<svg viewBox="0 0 24 24" width="16" height="16" style="color:${color}" aria-hidden="true">${trusted(mark)}</svg>`;
}

/** The mark of the runner that thinks for the Vozud; a click leads to its settings, not into the row's chat. */
export function vozudAgentBadge(): Markup {
  const brand = brandOf(panel._agentRunner);
  if (!brand) return nothing;
  return html`<a class="brand-badge" href="#/brain" title="分身大脑：${runnerLabel(panel._agentRunner)} · 点击配置运行模式与模型" onclick="event.stopPropagation()">${brandMark(brand)}</a>`;
}

export function rtMissingRowHTML(m: OwnerMsg, rowId: string): Markup {
  return html`<div class="sys-row sysrow" id="${rowId}" data-message-ts="${m.ts}">${t("分身的运行环境缺失，暂时办不了事。")}<button type="button" class="btn small" onclick="${on.qzRuntimeFix(theElement)}">${t("点此修复")}</button></div>`;
}

function qzRuntimeFix(button: HTMLButtonElement): void {
  const shell = host.qzDesktop;
  const platform = (host.__qzDesktopUpdate as { platform?: string } | undefined)?.platform;
  try {
    if (shell?.repairUI && platform !== "darwin") {
      button.disabled = true;
      shell("repairInstall");
    } else if (shell?.updateUI) shell("openDownload");
    else if (!openByApp(DOWNLOAD_PAGE)) open(DOWNLOAD_PAGE, "_blank", "noopener");
  } catch {
    // The host couldn't; the button can be pressed again.
    button.disabled = false;
  }
}

export const on = expose({ qzRuntimeFix });
declare module "../../core/by-name" {
  interface Named extends Exposed<typeof on> {}
}
