// A part of a page that couldn't be read, beside others that could: why, and another try.

import { html, type Markup } from "../core/markup";
import { messageOf } from "../core/toasts/toast";

export const failedHTML = (failure: unknown, again: Markup): Markup =>
  html`<p class="matter-soft" data-failed>载入失败: <span class="err">${messageOf(failure)}</span> <button type="button" class="link-btn" onclick="${again}">重试</button></p>`;
