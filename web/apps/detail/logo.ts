// The picture of an app: drawn by AI, uploaded, or the first letter of its name. Drawing one takes half a minute, during
// which the owner may look at other apps.

import { appIconHTML } from "../../core/app-icon";
import { attempt, onceEach } from "../../core/asking";
import { btn, type Look } from "../../core/buttons";
import { type Exposed, expose } from "../../core/by-name";
import { api } from "../../core/daemon";
import { toast } from "../../core/feedback";
import { html, type Markup } from "../../core/markup";
import { appLogoShrink } from "../../core/square-picture";
import { isOpen, refreshApp } from "../open-app";
import type { AppDetail } from "./records";
import { paintApp, pathOf, titleOf } from "./state";

const logoOf = (name: string): string => `${pathOf(name)}/logo`;

export function appPicture(name: string, detail: AppDetail, look: string): Markup {
  const [letter = "?"] = titleOf(name, detail).trim();
  return appIconHTML({ name, logo: detail.logo }, look, letter);
}

/** The apps whose picture is being drawn. */
const drawing = new Set<string>();

export const logoTip = (name: string): Markup =>
  html`<span id="app-logo-tip" role="status">${drawing.has(name) && " · AI 正在画，约半分钟"}</span>`;

export function logoButtons(name: string, { logo }: AppDetail, look: Look, first = look): Markup {
  const busy = drawing.has(name);
  const generate = html`id="app-logo-gen" ${busy && "disabled"}`;
  return html`${btn(busy ? "生成中…" : "✨ AI 生成", on.appLogoGen(name), first, undefined, generate)}${btn(
    "上传图片",
    on.appLogoPick(name),
    look,
  )}${!!logo && btn("恢复默认", on.appLogoReset(name), look)}`;
}

const appLogoGen = onceEach(async (name: string): Promise<void> => {
  const redraw = () => isOpen(name) && paintApp();
  drawing.add(name);
  redraw();
  const done = await attempt("生成失败: {message}", () => api(`${logoOf(name)}/generate`, "POST", {}));
  drawing.delete(name);
  redraw();
  if (done !== undefined) changed(name, "Logo 已生成，不满意可以再点一次");
});

function appLogoPick(name: string): void {
  const input = document.createElement("input");
  input.type = "file";
  input.accept = "image/svg+xml,image/png,image/jpeg,image/webp";
  input.onchange = () => input.files![0] && upload(name, input.files![0]);
  input.click();
}

async function upload(name: string, file: File): Promise<void> {
  const done = await attempt("上传失败: {message}", async () => {
    const isDrawing = file.type === "image/svg+xml";
    const picture = isDrawing ? { svg: await file.text() } : { data_url: await appLogoShrink(file) };
    return api(logoOf(name), "POST", picture);
  });
  if (done !== undefined) changed(name, "Logo 已更换");
}

const appLogoReset = onceEach(async (name: string): Promise<void> => {
  const done = await attempt("恢复失败: {message}", () => api(logoOf(name), "DELETE"));
  if (done !== undefined) changed(name, "已恢复默认图标");
});

function changed(name: string, said: string): void {
  toast(said, "ok");
  appLogoReload(name);
}

/** Shows the new picture, unless the owner has gone on to another page. */
const appLogoReload = (name: string): void => refreshApp(name);

const on = expose({ appLogoGen, appLogoPick, appLogoReset, appLogoReload });
declare module "../../core/by-name" {
  interface Named extends Exposed<typeof on> {}
}
