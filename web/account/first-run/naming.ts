// The third screen: the owner's name, which is their Vozud's as well, and its face.

import { expose, theElement } from "../../core/by-name";
import { dataAddressOf } from "../../core/device/data-address";
import { host } from "../../core/device/host";
import { drawRows, keepFocus, type Row } from "../../core/drawing/keyed";
import { html, type Markup, type Part } from "../../core/markup";
import { fit } from "../../core/shape";
import { perTab, stored } from "../../core/stored";
import { messageOf, toast } from "../../core/toasts/toast";
import { t } from "../../core/words/labels";
import { ask } from "../request";
import { read, tell, tellStep } from "./requests";
import { $, go, isShowing, onScreen, say } from "./screens";

declare global {
  interface Window {
    /** Set by the daemon in the pages that sign in, as long as the owner hasn't chosen a password. */
    QZ_DEFAULT_PASSWORD?: string;
  }
}

/** The ground of each drawn avatar, from corner to corner. */
const PALETTES = [
  ["#23733A", "#3FDC85"],
  ["#14543A", "#7EBD9E"],
  ["#E1BE3E", "#FCC96E"],
] as const;

type Avatar =
  | { readonly kind: "default" }
  | { readonly kind: "svg"; readonly palette: number }
  | { readonly kind: "file"; readonly address: string };

let avatar: Avatar = { kind: "default" };

const field = (): HTMLInputElement => $("name");
/** Until it is saved. Its owner may have a look at the page that joins a Vozud, and come back. */
const begunName = stored("qz.first-run.name", "", perTab);
export const typedName = (): string => field().value.trim();
const glyph = (): string => [...typedName()][0] ?? "我";

/** The choices, drawn again with every letter of the name. */
function renderAvs(): void {
  const choice = (key: string, isOn: boolean, act: Markup, face: Part, look?: Part): Row => ({
    key,
    markup: html`<button type="button" class="avatar" aria-pressed="${String(isOn)}" ${look} onclick="${act}">${face}</button>`,
  });
  const drawn = PALETTES.map(([from, to], i) =>
    choice(
      `svg ${i}`,
      avatar.kind === "svg" && avatar.palette === i,
      on.pickAv("svg", i),
      html`<span ${typedName() && "data-no-i18n"}>${glyph()}</span><span class="sr">配色 ${i + 1}</span>`,
      html`style="background:linear-gradient(135deg,${from},${to})"`,
    ),
  );
  const usual = html`<img src="/favicon.png" alt="默认头像">`;
  const own = avatar.kind === "file" && html`<img src="${avatar.address}" alt="">`;
  const upload = html`<label class="avatar ${own && "on"}"><input type="file" class="sr" accept="image/*" aria-label="上传一张图片" onchange="${on.pickFile(theElement)}">${own || "+"}</label>`;
  const rows = [
    choice("default", avatar.kind === "default", on.pickAv("default", 0), usual),
    ...drawn,
    { key: "file", markup: upload },
  ];
  drawRows($("avatars"), rows, keepFocus);
}

function pickAv(kind: "default" | "svg", palette: number): void {
  avatar = kind === "svg" ? { kind, palette } : { kind };
  renderAvs();
}

const LARGEST_PICTURE = 1024 * 1024;

async function pickFile(input: HTMLInputElement): Promise<void> {
  const [file] = input.files ?? [];
  // The same picture can be chosen again.
  input.value = "";
  if (!file) return;
  if (file.size > LARGEST_PICTURE) return say("s2", "图片要在 1 MB 以内", true);
  const address = await dataAddressOf(file).catch(() => "");
  if (!address) return say("s2", "读不了这张图", true);
  avatar = { kind: "file", address };
  renderAvs();
  say("s2", "");
}

function drawnAvatar(palette: number): string {
  const [from, to] = PALETTES[palette]!;
  return html`<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 120 120"><defs><linearGradient id="g" x1="0" y1="0" x2="1" y2="1"><stop offset="0" stop-color="${from}"/><stop offset="1" stop-color="${to}"/></linearGradient></defs><circle cx="60" cy="60" r="60" fill="url(#g)"/><text x="60" y="60" text-anchor="middle" dominant-baseline="central" fill="#fff" font-size="56" font-weight="600" font-family="-apple-system,PingFang SC,Microsoft YaHei,sans-serif">${glyph()}</text></svg>`
    .text;
}

/** Whether the browser is signed in, if need be with the password that every new installation has. */
async function ensureSession(name: string): Promise<boolean> {
  try {
    if (fit({ authed: false }, await read("/api/auth/status")).authed) return true;
    const password = window.QZ_DEFAULT_PASSWORD;
    if (!password) return false;
    await tell("/api/auth/login", { password, name });
    return true;
  } catch {
    return false;
  }
}

const PICTURE = "/api/homepage/avatar";
const PICTURE_MS = 20_000;
/** Others may see one that was chosen before. */
let isShown = false;

/** The avatar can be changed later, so it never holds anybody up; by then the next screen shows. */
async function saveAvatar(hasSession: boolean): Promise<void> {
  const chosen = avatar;
  if (chosen.kind === "default" && !isShown) return;
  if (!hasSession) return toast(t("头像先没存，进去后在「我的」里再换"));
  try {
    if (chosen.kind === "default") await ask(PICTURE, { method: "DELETE", ms: PICTURE_MS });
    isShown = chosen.kind !== "default";
    if (chosen.kind === "svg") await tell(PICTURE, { svg: drawnAvatar(chosen.palette) }, PICTURE_MS);
    if (chosen.kind === "file") await tell(PICTURE, { data_url: chosen.address }, PICTURE_MS);
  } catch (failure) {
    toast(t("头像没存上：{message}", { message: messageOf(failure) }), "error");
  }
}

async function submitName(): Promise<void> {
  const name = typedName();
  if (!name) {
    say("s2", "先告诉我你叫什么", true);
    return field().focus();
  }
  const button = $<HTMLButtonElement>("s2-go");
  button.disabled = true;
  say("s2", "");
  try {
    const hasSession = await ensureSession(name);
    await tellStep("name", { name });
    begunName.clear();
    await tellStep("owner_name", { name }).catch(() => {});
    await saveAvatar(hasSession);
    if (isShowing("s2")) go("s3");
  } catch (failure) {
    say("s2", messageOf(failure), true);
  } finally {
    button.disabled = false;
    // It has lost the focus meanwhile.
    if (isShowing("s2") && document.activeElement === document.body) button.focus();
  }
}

const on = expose({ renderAvs, pickAv, pickFile, submitName });

/** A name that is known already needs no typing. */
function suggestName(name: string): void {
  if (name && !field().value) field().value = name;
  renderAvs();
}

/** What the phone's owner calls themselves in their contacts. */
function nameOnPhone(): string {
  try {
    return String(host.QuazelLocal?.profileName?.() ?? "").trim();
  } catch {
    return "";
  }
}

const FOCUS_MS = 50;

export async function startNaming(): Promise<void> {
  suggestName(begunName.get());
  field().addEventListener("input", () => begunName.set(field().value));
  onScreen("s2", {
    enter() {
      suggestName(nameOnPhone());
      setTimeout(() => isShowing("s2") && field().focus(), FOCUS_MS);
    },
  });
  const firstRun = await read("/api/onboarding").catch(() => null);
  suggestName(fit({ vozud_name: "" }, firstRun).vozud_name);
}
