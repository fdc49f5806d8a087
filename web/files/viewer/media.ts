// Videos and sound. Nothing plays before the owner says so.

import { takeLine } from "../../core/line";
import { draw, html } from "../../core/markup";
import { fileTypeIcon } from "../names";
import { fileCard } from "./cards";
import { playerHTML, wirePlayer } from "./player";
import type { FvState } from "./state";

export function showMedia(file: FvState, body: HTMLElement, failed: () => void): void {
  const { name, url, kind } = file;
  draw(
    body,
    kind === "video"
      ? playerHTML(url)
      : html`<div class="fv-card fv-sound">${fileTypeIcon(name)}<b data-no-i18n>${name}</b><audio src="${url}" controls preload="metadata"></audio></div>`,
  );
  const media = body.querySelector<HTMLMediaElement>("video, audio")!;
  media.onerror = async () => {
    if (media.error?.code === MediaError.MEDIA_ERR_NETWORK) return failed();
    // At the beginning, players don't say whether they can't play it or didn't get it.
    try {
      const reply = await file.request("bytes=0-0");
      reply.body?.cancel();
    } catch {
      return failed();
    }
    draw(body, fileCard(name, "这个格式这里放不了，下载后用播放器打开"));
  };
  // Whatever plays needs the line all the time.
  file.onEnd(takeLine());
  file.onEnd(() => {
    media.onerror = null;
    media.pause();
    // Ends the download as well.
    media.removeAttribute("src");
    media.load();
  });
  if (kind === "video") wirePlayer(file, body.querySelector<HTMLElement>(".fv-qt")!);
}
