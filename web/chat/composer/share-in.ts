// What other apps share into the Android app lands in the owner's conversation with the Vozud, unsent: the owner adds
// what is to be done with it.

import { mGo } from "../../core/back-stack";
import { host } from "../../core/device/host";
import { isMobileMode, isPhonePage } from "../../core/layout";
import { fit } from "../../core/shape";
import { toast } from "../../core/toasts/toast";
import { t } from "../../core/words/labels";
import { VOZUD } from "../state";
import { isBeingRead } from "./composer";
import { rewrite } from "./part";
import { chatImgAddTo, trayPlace } from "./tray";

/** A text, or a file that the app has put aside under an id. */
const SHARED = { id: "", text: "", name: "", mime: "" };

let busy = false;

async function chatShareIn(): Promise<void> {
  const app = host.QuazelLocal;
  if (busy || !app?.shareInTake) return;
  busy = true;
  try {
    const items = fit([SHARED], parsed(app.shareInTake()));
    if (items.length > 0) await takeIn(items);
  } finally {
    busy = false;
  }
}

function parsed(json: string): unknown {
  try {
    return JSON.parse(json);
  } catch {
    return [];
  }
}

async function takeIn(items: readonly (typeof SHARED)[]): Promise<void> {
  const input = await ownComposer();
  const tray = trayPlace(isPhonePage() ? "m-vozud" : "vozud");
  const texts = items.map(({ text }) => text).filter(Boolean);
  if (input && texts.length > 0) {
    rewrite(input, [input.value, ...texts].filter(Boolean).join("\n"));
  } else if (texts.length > 0) sayLost(t("文字"));
  input?.focus();
  const files: File[] = [];
  for (const { id, name, mime } of items) {
    if (!id) continue;
    try {
      files.push(await fetchShared(id, name, mime));
    } catch {
      sayLost(name || t("文件"));
    }
    letGo(id);
  }
  // The owner may have gone on to another conversation.
  const added = await chatImgAddTo(tray, files);
  if (added > 0) toast(t("已放进待发区（{count} 个），说一句要做什么再发", { count: added }));
}

function sayLost(name: string): void {
  toast(t("{name} 没取到，再分享一次试试", { name }), "error");
}

async function fetchShared(id: string, name: string, mime: string): Promise<File> {
  const answer = await fetch(`/__sharein/${encodeURIComponent(id)}`, { cache: "no-store" });
  if (!answer.ok) throw new Error(`HTTP ${answer.status}`);
  const bytes = await answer.blob();
  return new File([bytes], name || t("文件"), { type: mime || bytes.type });
}

/** Tells the app that it can drop a file. */
function letGo(id: string): void {
  try {
    host.QuazelLocal?.shareInDone?.(id);
  } catch {
    // It then keeps the file until it tidies up by itself.
  }
}

/**
 * Opens the owner's own conversation and returns its text area, once it has been read; after ten seconds also one that shows as
 * it was, or nothing. Until then another conversation's may still be there, such as an organization's.
 */
export async function ownComposer(): Promise<HTMLTextAreaElement | null> {
  const phone = isMobileMode();
  const id = phone ? "m-vozud-input" : "vozud-input";
  const composer = () => document.getElementById(id) as HTMLTextAreaElement | null;
  const address = phone ? `#/chat/${VOZUD}` : "#/chat";
  // The desktop doesn't draw anew what is open.
  const before = phone || location.hash !== address ? composer() : null;
  mGo(address);
  const opened = () => (composer() === before ? null : composer());
  for (let tries = 0; tries < 100 && (!opened() || isBeingRead()); tries++)
    await new Promise((next) => setTimeout(next, 100));
  return opened();
}

addEventListener("qz-share-in", chatShareIn);
