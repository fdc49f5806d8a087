// A phone page that holds one conversation, whoever it is with: the frame, the first drawing, and its refreshes.

import { onReread, pageEvery, viewGuard } from "../../core/page";
import { type FrameOptions, mShell } from "../../core/page-parts/phone-frame";
import "../conversation/phone-fold";
import "../message/phone-menu";

const POLL_MS = 4000;

/**
 * Opens the page; `render` draws the conversation into its screen, softly when it refreshes. Says at the end of the
 * first drawing whether the owner is still there.
 */
export async function mConversation(
  frame: FrameOptions,
  render: (soft: boolean) => Promise<void> | undefined,
  everyMs = POLL_MS,
): Promise<boolean> {
  const alive = viewGuard();
  mShell({ back: "#/chat", ...frame }).classList.add("m-conv");
  onReread(() => render(true));
  // Should the first read hang, the next ones don't wait for it.
  pageEvery(everyMs, () => render(true));
  await render(false);
  return alive();
}
