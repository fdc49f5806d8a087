// Pictures whose loading was stopped, by a dead line or for something that their owner waits for, come later by themselves.

import { whenLineIsBack } from "../line";

/** Browsers put a picture off only once, so another one takes its place: it loads when it is near, or when its turn has come. */
export function putOff(picture: HTMLImageElement): void {
  const address = picture.getAttribute("src")!;
  picture.removeAttribute("src");
  const next = picture.cloneNode() as HTMLImageElement;
  next.loading = "lazy";
  // Some hide what couldn't be loaded.
  next.hidden = false;
  // Until the browser has let go of the one before, the next would join it.
  setTimeout(() => {
    next.src = address;
    picture.replaceWith(next);
  });
}

whenLineIsBack(() => {
  for (const picture of document.querySelectorAll<HTMLImageElement>('img[src^="/"]'))
    if (picture.complete && !picture.naturalWidth) putOff(picture);
});
