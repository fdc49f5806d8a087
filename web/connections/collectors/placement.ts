// On which of the Vozud's devices a collector runs, and moving it to another one.

import { type Exposed, expose, theElement, theValue } from "../../core/by-name";
import { type IconName, icon } from "../../core/drawing/icons";
import { html, type Markup } from "../../core/markup";
import { reread } from "../../core/page";
import { options } from "../../core/page-parts/pages";
import { api } from "../../core/requests/daemon";
import { deed, holds } from "../../core/requests/deed";
import { fit } from "../../core/shape";
import { t } from "../../core/words/labels";
import { collectorPath } from "./address";
import { COLLECTOR_DETAIL, type CollectorDetail, type Placement } from "./records";

const FOLLOW_CENTER = "follow-center";

/** The daemon that has answered can then neither collect nor reset nor delete. */
export function collectorNotOnServer(placement: Placement | undefined): boolean {
  if (!placement) return false;
  return placement.on_server === undefined ? placement.here === false : !placement.on_server;
}

const SIGNS: Readonly<Record<string, IconName>> = { center: "globe", node: "server" };
const _placeIcon = (placement?: Placement): Markup => icon(SIGNS[placement?.kind ?? ""] ?? "monitor");

const own = (name: string): Markup => html`<span class="cut" data-no-i18n>${name}</span>`;

export function collectorPlaceLabel(placement: Placement | undefined, node: string): Markup {
  const name = placement?.label || node;
  return name ? own(name) : html`本机`;
}

/** Beside a collector's name in the list; quiet for the device at hand. */
export function nodeTagFor(node: string, placement?: Placement): Markup {
  if (placement?.label)
    return html`<span class="chip named ${placement.here && "plain"}">${_placeIcon(placement)}${own(placement.label)}</span>`;
  if (!node) return html`<span class="chip plain" title="运行节点：中心本机">💻 本机</span>`;
  return html`<span class="chip named" title="运行节点">🖥 ${own(node)}</span>`;
}

const placeOf = (placement?: Placement): string =>
  placement?.kind === "center" ? FOLLOW_CENTER : (placement?.device ?? "");

/** Where it runs, as a list to choose from where the daemon offers one. */
export function collectorPlaceControl(id: string, detail: CollectorDetail): Markup {
  const { placement, owner_options: devices } = detail;
  const held = !!placement?.held && html`<span>· 补齐中</span>`;
  if (devices.length === 0)
    return html`<span class="collector-place">${_placeIcon(placement)}<b data-no-i18n>${placement?.label}</b>${held}</span>`;
  const choices = devices.map(({ value, label }) => ({
    id: value,
    // The others are names that the owner has given.
    label: value === FOLLOW_CENTER ? t(label) : label,
  }));
  const place = placeOf(placement);
  // It may run where the owner can't move it. Without an option of its own the first one would look chosen.
  const elsewhere =
    !!placement?.label &&
    !devices.some(({ value }) => value === place) &&
    html`<option value="${place}" selected disabled>${placement.label}</option>`;
  return html`<span class="collector-place">${_placeIcon(placement)}<select data-no-i18n aria-label="${t("在哪台设备")}" onchange="${on.setCollectorOwner(id, theValue, theElement)}">${elsewhere}${options(choices, place)}</select>${held}</span>`;
}

async function setCollectorOwner(id: string, node: string, select: HTMLElement): Promise<void> {
  const list = select as HTMLSelectElement;
  list.disabled = true;
  const moved = await deed<unknown>(
    "采集没换到那台设备",
    (send) => send(`${collectorPath(id)}/owner`, "POST", { node }),
    {
      sets: `${collectorPath(id)}/owner`,
      look: holds(
        async () => fit(COLLECTOR_DETAIL, await api(collectorPath(id))),
        ({ placement }) => placeOf(placement) === node,
      ),
    },
  );
  // It still runs where it ran.
  if (!moved) for (const option of list.options) option.selected = option.defaultSelected;
  await reread();
  list.disabled = false;
}

const on = expose({ setCollectorOwner });
declare module "../../core/by-name" {
  interface Named extends Exposed<typeof on> {}
}
