// What there is beyond this panel, on one page: apps to install, other Vozuds, and what became of reported faults.

import { isPhonePage } from "../core/layout";
import { addSheet } from "../core/look/sheets";
import { draw, html } from "../core/markup";
import sheet from "./discover.css" with { type: "text" };
import { discRenderBugPlaza, fbOpenDetail } from "./feedback/pages";
import { isPlaza, openApp, openFrame, plaza } from "./frame";
import { discOpenApp, discRenderApp, discRenderAppPlaza } from "./market/pages";
import { discRenderCapPlaza } from "./plaza/pages";

addSheet("discover", sheet);

/** `sub` names a plaza, which the phone leaves to its pills; with an `id` it is "fb" for a report, "app" for a listing. */
export function viewDiscover(sub: string, id: string): unknown {
  if (sub === "fb" && id) {
    plaza.set("bug");
    return fbOpenDetail(id, openFrame());
  }
  if (sub === "app" && id) {
    plaza.set(sub);
    return discRenderApp(id);
  }
  if (isPlaza(sub) && !isPhonePage()) {
    plaza.set(sub);
    if (sub === "app") openApp.clear();
  }
  const chosen = plaza.get();
  const app = openApp.get();
  // On an address of its own, so that a step back leads to the list.
  if (chosen === "app" && app) return discOpenApp(app);
  const body = openFrame();
  if (chosen === "app") return discRenderAppPlaza(body);
  if (chosen === "cap") return discRenderCapPlaza(body);
  if (chosen === "bug") return discRenderBugPlaza(body);
  return draw(
    body,
    html`<div class="empty"><span aria-hidden="true">💡</span><h2>需求广场 · 即将上线</h2><p>没找到合适应用？在这里提需求，让会做的人接走、做成模板上架。</p></div>`,
  );
}
