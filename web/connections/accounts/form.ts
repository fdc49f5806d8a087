// The form for tokens and passwords. What the owner types is never written into markup, and it is gone when the daemon has
// accepted it.

import { type Exposed, expose, theElement } from "../../core/by-name";
import { host } from "../../core/device/host";
import { draw, html, type Markup, nothing } from "../../core/markup";
import { btn, iconBtn, pressable } from "../../core/page-parts/buttons";
import { formLine, showSecret } from "../../core/page-parts/forms";
import { fit } from "../../core/shape";
import { t } from "../../core/words/labels";
import { type Dialog, on as frame, openDialog } from "./frame";
import { errorLine, spinner } from "./look";
import type { ConnectorCatalogEntry } from "./records";
import { linkHTML } from "./waiting";

interface Form {
  readonly entry: ConnectorCatalogEntry;
  readonly title: string;
  readonly face: Markup;
  readonly dialog: Dialog;
  readonly submit: (typed: Record<string, string>, form: OpenForm) => Promise<void>;
  /** `busy` while the daemon is asked, `signing-in` while the owner does so within the Android app. */
  phase: "edit" | "busy" | "signing-in";
}

/** What the one who asks the daemon does with the form. */
export interface OpenForm {
  readonly isOpen: () => boolean;
  readonly busy: () => void;
  /** Back to what the owner has typed, with a word on what is wrong. */
  readonly failed: (error: string) => void;
}

let form: Form | undefined;

export function openForm({
  entry,
  title,
  face,
  submit,
}: Pick<Form, "entry" | "title" | "face" | "submit">): void {
  const ended = () => {
    form = undefined;
  };
  const dialog = openDialog({ ended, enter: cxFormGo });
  form = { entry, title, face, submit, dialog, phase: "edit" };
  enter("edit");
  fieldOf(0)?.focus();
}

const fieldOf = (place: number) => document.getElementById(`cx-field-${place}`) as HTMLInputElement | null;

const isAppThatCaptures = () => !!host.QuazelLocal?.captureToken;

/** The body is drawn once, and then only told what has changed: what was typed stays. */
function enter(phase: Form["phase"], error = ""): void {
  const { entry, title, face, dialog } = form!;
  form!.phase = phase;
  dialog.draw({ title, face, body: bodyHTML(entry), foot: footHTML(phase) });
  const [edit, signingIn] = ["cx-form", "cx-signing-in"].map((id) => document.getElementById(id)!);
  edit!.hidden = phase === "signing-in";
  signingIn!.hidden = phase !== "signing-in";
  for (const control of edit!.querySelectorAll<HTMLInputElement>("input, .cx-capture > button"))
    control.disabled = phase === "busy";
  draw(document.getElementById("cx-form-error")!, error ? errorLine(error) : nothing);
  cxFormVal();
}

function bodyHTML({ fields, help, capture }: ConnectorCatalogEntry): Markup {
  const lines = fields.map(({ key, label, secret }, i) => {
    const eye = secret && iconBtn("eye", "显示", on.cxFormEye(theElement), html`aria-pressed="false"`);
    const field = { id: `cx-field-${i}`, input: on.cxFormVal(), kind: secret ? "secret" : "code" } as const;
    return formLine(label || key, field, { beside: eye });
  });
  const signIn =
    !!capture &&
    html`<div class="cx-capture">${
      isAppThatCaptures()
        ? html`${btn(capture.label || "登录后自动获取", on.cxCapture(), "main", "globe")}<small>或自己粘贴</small>`
        : linkHTML(capture.start_url, "打开获取页")
    }</div>`;
  const more =
    !!help &&
    html`${pressable(on.cxFormHelp(theElement), "link-btn", "查看详情", html`aria-expanded="false"`)}<p class="cx-help" hidden>${help}</p>`;
  return html`<div id="cx-form">${signIn}${lines}<div id="cx-form-error"></div>${more}</div>
    <div id="cx-signing-in" class="cx-wait" role="status" hidden><i class="cx-spin large"></i><b>登录后会自动填好并连接</b></div>`;
}

function footHTML(phase: Form["phase"]): Markup {
  if (phase === "signing-in") return btn("取消", on.cxCaptureCancel());
  const word = html`${phase === "busy" && spinner}${t("connect")}`;
  const go = btn(word, on.cxFormGo(), "main", undefined, html`id="cx-form-go"`);
  return html`${btn("取消", frame.cxClose())}${go}`;
}

const isReady = () =>
  form!.entry.fields.every((field, i) => field.optional || fieldOf(i)!.value.trim() !== "");

/** At each letter. */
function cxFormVal(): void {
  const go = document.getElementById("cx-form-go") as HTMLButtonElement | null;
  if (go) go.disabled = form!.phase === "busy" || !isReady();
}

function cxFormEye(button: HTMLElement): void {
  const field = button.parentElement!.querySelector("input")!;
  const shows = field.matches("[data-secret]");
  showSecret(field, shows);
  button.setAttribute("aria-pressed", String(shows));
}

function cxFormHelp(link: HTMLElement): void {
  const text = link.nextElementSibling as HTMLElement;
  text.hidden = !text.hidden;
  link.setAttribute("aria-expanded", String(!text.hidden));
}

async function cxFormGo(): Promise<void> {
  if (form?.phase !== "edit" || !isReady()) return;
  const mine = form;
  const typed = mine.entry.fields.map(({ key }, i) => [key, fieldOf(i)!.value] as const);
  const isOpen = () => form === mine;
  const at = document.activeElement;
  await mine.submit(Object.fromEntries(typed.filter(([, value]) => value !== "")), {
    isOpen,
    busy: () => enter("busy"),
    failed(error) {
      if (!isOpen()) return;
      enter("edit", error);
      const secret = mine.entry.fields.findIndex((field) => field.secret);
      // Where the owner was, or else at the code, which is most likely what is wrong.
      (at instanceof HTMLInputElement ? at : fieldOf(Math.max(0, secret)))?.focus();
      document.getElementById("cx-form-error")!.scrollIntoView({ block: "nearest" });
    },
  });
}

/** The Android app opens the provider's page, and sends the token once the owner has signed in there. */
function cxCapture(): void {
  const { id, name, capture } = form!.entry;
  const { start_url, page_prefix, script, field } = capture!;
  enter("signing-in");
  host.QuazelLocal!.captureToken!(JSON.stringify({ id, title: name, start_url, page_prefix, script, field }));
}

const cxCaptureCancel = (): void => enter("edit");

const CAPTURED = { id: "", field: "", value: "", error: "" };

/** Called by the Android app. */
function __qzCaptureResult(result: unknown): void {
  const { id, field, value, error } = fit(CAPTURED, result);
  if (form?.phase !== "signing-in" || form.entry.id !== id) return;
  const place = form.entry.fields.findIndex(({ key }) => key === field);
  if (!value || place < 0) return enter("edit", error);
  fieldOf(place)!.value = value;
  enter("edit");
  cxFormGo();
}

const on = expose({
  cxFormVal,
  cxFormEye,
  cxFormHelp,
  cxFormGo,
  cxCapture,
  cxCaptureCancel,
  __qzCaptureResult,
});
declare module "../../core/by-name" {
  interface Named extends Exposed<typeof on> {}
}
