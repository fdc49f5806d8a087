// The panel's own dialogs in place of the browser's confirm, alert and prompt boxes. Each call shows one dialog and
// promises its answer.

import { element, html, type Markup } from "../markup";
import { isUnsaved } from "../requests/unsaved";
import { closeByMask, openLayer } from "./layers";

interface ModalOptions {
  readonly title?: string;
  readonly body?: Markup;
  readonly okText?: string;
  /** Without it there is no cancel button. */
  readonly cancelText?: string;
  /** The OK button destroys something. */
  readonly danger?: boolean;
  readonly wide?: boolean;
  /** It may come while the owner is typing, and the next key mustn't say yes. */
  readonly unasked?: boolean;
}

interface PromptOptions extends Omit<ModalOptions, "wide"> {
  readonly placeholder?: string;
  readonly value?: string;
  readonly multiline?: boolean;
  /** What it is about, where its title doesn't say so (unsaved.ts). */
  readonly about?: string;
}

/** How many there were: several may lie on each other, each with a text of its own. */
let asked = 0;

/** True for the OK button and Enter, false for every other way out. */
function uiModal(options: ModalOptions): Promise<boolean> {
  return new Promise((resolve) => {
    // A focused cancel button answers for itself.
    const enterIsOk = () => document.activeElement !== dialog.cancelButton;
    const dialog = openDialog(options, options.body, enterIsOk, resolve);
    // Whoever only hears the page is told more than the word on the button.
    const says = dialog.box.querySelector(".ui-modal-body")!;
    says.id = `ui-modal-says-${++asked}`;
    dialog.box.setAttribute("aria-describedby", says.id);
    // What is only shown asks for nothing. The moment for reading begins before the first frame (presses.ts).
    if (options.cancelText) {
      dialog.okButton.dataset.forGood = "";
      dialog.okButton.ariaDisabled = "true";
    }
    ((options.unasked && dialog.cancelButton) || dialog.okButton).focus();
  });
}

export function uiConfirm(options: ModalOptions): Promise<boolean> {
  return uiModal({ ...options, cancelText: options.cancelText || "取消" });
}

/** Shows a result; it resolves when the owner has closed it. */
export function uiAlertModal(options: Omit<ModalOptions, "cancelText">): Promise<boolean> {
  return uiModal(options);
}

/** The text as typed, or null when the owner cancelled. */
export function uiPrompt(options: PromptOptions): Promise<string | null> {
  const name = options.title || options.placeholder;
  const field = options.multiline
    ? html`<textarea name="${name}" class="inp ui-modal-input" rows="4" placeholder="${options.placeholder}" aria-label="${name}"></textarea>`
    : html`<input name="${name}" class="inp ui-modal-input" type="text" autocomplete="off" placeholder="${options.placeholder}" aria-label="${name}">`;
  return new Promise((resolve) => {
    const dialog = openDialog(
      { ...options, cancelText: options.cancelText || "取消" },
      html`${options.body}<div class="ui-modal-input-wrap" ${!!options.about && html`data-about="${options.about}"`}>${field}</div>`,
      () => !options.multiline && document.activeElement === input,
      (ok) => resolve(ok ? input.value : null),
    );
    const input = dialog.box.querySelector<HTMLInputElement>(".ui-modal-input")!;
    input.value = options.value ?? "";
    input.focus();
    input.select();
  });
}

/**
 * A dialog with whatever it needs, whose buttons answer for themselves. Escape and a click beside it close it too, and
 * then call `dismissed`; one that `stays` isn't closed by a click that misses it.
 */
export function openBox(
  name: string,
  content: Markup,
  {
    look,
    marks,
    stays,
    dismissed,
    into = document.body,
  }: { look?: string; marks?: Markup; stays?: boolean; dismissed?: () => void; into?: Element } = {},
): { readonly box: HTMLElement; readonly close: () => void } {
  const mask = element(
    html`<div class="ui-modal-mask" ${marks}><div class="ui-modal ${look}" aria-label="${name}">${content}</div></div>`,
  );
  const box = mask.firstElementChild as HTMLElement;
  const close = () => {
    mask.remove();
    layer.close();
  };
  const dismiss = () => {
    close();
    dismissed?.();
  };
  into.append(mask);
  const layer = openLayer({ element: box, close: dismiss });
  if (!stays) closeByMask(mask, dismiss);
  return { box, close };
}

interface Dialog {
  readonly box: HTMLElement;
  readonly okButton: HTMLElement;
  readonly cancelButton: HTMLElement | null;
  readonly answer: (ok: boolean) => void;
}

const openDialogs = new Set<Dialog>();

function openDialog(
  { title, okText, cancelText, danger, wide }: ModalOptions,
  body: Markup | undefined,
  enterIsOk: () => boolean,
  answered: (ok: boolean) => void,
): Dialog {
  const mask =
    element(html`<div class="ui-modal-mask"><div class="ui-modal ${wide && "wide"}" aria-label="${title}">
    <div class="ui-modal-head">${title}</div>
    <div class="ui-modal-body">${body}</div>
    <div class="ui-modal-foot">
      ${!!cancelText && html`<button type="button" class="btn ghost ui-modal-btn cancel">${cancelText}</button>`}
      <button type="button" class="btn ui-modal-btn ok ${danger && "danger"}">${okText || "确定"}</button>
    </div></div></div>`);
  document.body.append(mask);
  const box = mask.firstElementChild as HTMLElement;
  // The body may hold elements of these classes as well.
  const foot = box.lastElementChild!;
  const dialog: Dialog = {
    box,
    okButton: foot.querySelector<HTMLElement>(".ui-modal-btn.ok")!,
    cancelButton: foot.querySelector<HTMLElement>(".ui-modal-btn.cancel"),
    answer(ok) {
      openDialogs.delete(dialog);
      mask.remove();
      layer.close();
      answered(ok);
    },
  };
  openDialogs.add(dialog);
  const layer = openLayer({
    element: box,
    close: cancelAll,
    keys(event) {
      if (event.key !== "Enter" || !enterIsOk()) return;
      event.preventDefault();
      // The very press that opened the dialog may still be held down.
      if (!event.repeat) dialog.okButton.click();
    },
  });
  dialog.okButton.addEventListener("click", () => dialog.answer(true));
  dialog.cancelButton?.addEventListener("click", () => dialog.answer(false));
  closeByMask(mask, () => dialog.answer(false));
  return dialog;
}

/** One Escape leaves all of them, down to one that holds words. */
function cancelAll(): void {
  for (const dialog of [...openDialogs].reverse()) {
    if (isUnsaved(dialog.box)) return;
    dialog.answer(false);
  }
}
