// Sign-in: a page of its own that loads nothing of the panel. The daemon also shows it wherever somebody who isn't signed
// in asks for the panel.

import { ask, Refused } from "./account/request";
import { enter } from "./account/sign-in/enter";
import { useFinger } from "./account/sign-in/finger";
import { $, fail, LIMIT_MS, page, say, setButtons, UNREACHABLE } from "./account/sign-in/page";
import { AUTH_STATUS } from "./account/sign-in/records";
import { poll, showBlock, startPolling, wantRestore } from "./account/sign-in/status";
import { checkForUpdate } from "./account/sign-in/updates";
import { fit } from "./core/shape";
import { stored } from "./core/stored";

const LONGEST_NAME = 32;

async function signIn(): Promise<void> {
  const field = $<HTMLInputElement>("name");
  const password = $<HTMLInputElement>("password").value;
  const isFirst = !field.hidden && !field.readOnly;
  const name = field.value.trim();
  if (isFirst && (!name || name.length > LONGEST_NAME)) {
    say(name ? `名字最多 ${LONGEST_NAME} 字符` : "先给分身起个名字");
    return field.focus();
  }
  if (!password) return fail("请输入密码");
  if (page.busy || page.leaving || page.blocked) return;
  page.busy = true;
  setButtons();
  say("");
  try {
    await ask("/api/auth/login", {
      method: "POST",
      body: { password, ...(isFirst && { name }) },
      ms: LIMIT_MS,
    });
  } catch (failure) {
    page.busy = false;
    return refused(failure);
  }
  await enter();
}

function refused(failure: unknown): void {
  if (!(failure instanceof Refused)) return fail(UNREACHABLE);
  const { error, sync } = fit({ error: "", sync: AUTH_STATUS.sync }, failure.data);
  if (failure.status === 409 && sync) showBlock(sync);
  // A failure of the daemon's says nothing about the password.
  fail(error || (failure.status < 500 ? "密码错误，请重试" : failure.message));
}

const onPress = (id: string, act: () => unknown) => $(id).addEventListener("click", () => act());

// The phone's pictures of pages that somebody had open before.
stored("qz.mSnap.v1", "").clear();
$("default-password").textContent = window.QZ_DEFAULT_PASSWORD ?? "";
$("form").addEventListener("submit", (event) => {
  event.preventDefault();
  signIn();
});
onPress("finger", () => useFinger());
onPress("restore", wantRestore);
onPress("check-update", checkForUpdate);
onPress("upgrade", checkForUpdate);
addEventListener("pageshow", ({ persisted }) => persisted && poll());
document.addEventListener("visibilitychange", () => document.hidden || poll());
$("password").focus();
startPolling();
