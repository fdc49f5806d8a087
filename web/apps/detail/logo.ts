// The picture of an app: drawn by AI, uploaded, or the first letter of its name. Drawing one takes half a minute, during
// which the owner may look at other apps.

import { type Exposed, expose } from "../../core/by-name";
import { choosePicture, pictureToSend } from "../../core/device/square-picture";
import { html, type Markup } from "../../core/markup";
import { appIconHTML } from "../../core/page-parts/app-icon";
import { btn } from "../../core/page-parts/buttons";
import { deed, hasBecome, type Send, whenOver } from "../../core/requests/deed";
import { toast } from "../../core/toasts/toast";
import { isOpen, refreshApp } from "../open-app";
import type { AppDetail } from "./records";
import { app, paintApp, pathOf, readDetail, titleOf } from "./state";

const logoOf = (name: string): string => `${pathOf(name)}/logo`;

export function appPicture(name: string, detail: AppDetail, look: string): Markup {
  const [letter = "?"] = titleOf(name, detail).trim();
  return appIconHTML({ name, logo: detail.logo }, look, letter);
}

const DRAWING = " · AI 正在画，约半分钟";
const UPLOADING = " · 正在上传…";
/** By app, what its next picture waits for. */
const underWay = new Map<string, string>();

export const logoTip = (name: string): Markup =>
  html`<span id="app-logo-tip" role="status">${underWay.get(name)}</span>`;

export function logoButtons(name: string, { logo }: AppDetail): Markup {
  const busy = underWay.get(name) === DRAWING;
  const generate = html`id="app-logo-gen" ${busy && "disabled"}`;
  return html`${btn(busy ? "生成中…" : "✨ AI 生成", on.appLogoGen(name), "plain", undefined, generate)}${btn(
    "上传图片",
    on.appLogoPick(name),
  )}${!!logo && btn("恢复默认", on.appLogoReset(name), "plain", undefined, "data-for-good")}`;
}

/** Says on the app's page that its picture is on the way, and how that ended. */
async function renew(
  name: string,
  tip: string,
  failed: string,
  said: string,
  work: (send: Send) => Promise<unknown>,
): Promise<void> {
  const redraw = () => isOpen(name) && paintApp();
  const before = app._appDetail?.logo;
  underWay.set(name, tip);
  redraw();
  // Every picture has an address of its own.
  const another = async () => {
    const { logo } = await readDetail(name);
    return logo === before ? undefined : logo;
  };
  const look = hasBecome(
    before,
    () => whenOver(another),
    (now) => now !== before,
  );
  const done = await deed(failed, work, { look });
  underWay.delete(name);
  redraw();
  if (done === undefined) return;
  toast(said, "success");
  await refreshApp(name);
}

const appLogoGen = (name: string): Promise<void> =>
  renew(name, DRAWING, "生成失败: {message}", "Logo 已生成，不满意可以再点一次", (send) =>
    send(`${logoOf(name)}/generate`, "POST", {}),
  );

const appLogoPick = (name: string): void =>
  choosePicture((file) =>
    renew(name, UPLOADING, "上传失败: {message}", "Logo 已更换", async (send) =>
      send(logoOf(name), "POST", await pictureToSend(file)),
    ),
  );

const appLogoReset = (name: string): Promise<void> =>
  renew(name, "", "恢复失败: {message}", "已恢复默认图标", (send) => send(logoOf(name), "DELETE"));

const on = expose({ appLogoGen, appLogoPick, appLogoReset });
declare module "../../core/by-name" {
  interface Named extends Exposed<typeof on> {}
}
