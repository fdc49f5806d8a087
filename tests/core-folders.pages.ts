// A folder that only the tests have. It loads late, from an address where a test can hold it up: a page, and a function
// that others call by name.

import { route } from "../web/core/address";
import { callUp } from "../web/core/by-name";
import { boot } from "../web/core/frame/boot";
import { draw, html } from "../web/core/markup";
import { $view } from "../web/core/page";
import { folder } from "../web/core/page-parts/folders";
import { mShell } from "../web/core/page-parts/phone-frame";
import { rail, routes } from "../web/routes";

interface Bakery {
  drawLoaf(host: Element, flour: string): void;
}
declare module "../web/core/by-name" {
  interface Named {
    bake(loaves: number): void;
  }
}

// In a variable, or the build would look for it.
const address = "/bakery.js";
const bakery = folder<Bakery>(() => import(address), "bake");

const title = "面包";
const shop = html`<button type="button" onclick="${callUp("bake", 2)}">烤两个</button>`;

const pages = [
  route("bread/:flour", {
    title,
    visit: [],
    desktop: bakery(({ drawLoaf }, { flour }: { flour: string }) => drawLoaf($view(), flour)),
    phone: bakery(({ drawLoaf }, { flour }: { flour: string }) =>
      drawLoaf(mShell({ title, back: "#/" }), flour),
    ),
  }),
  route("shop", {
    title: "面包店",
    visit: [],
    desktop: () => draw($view(), shop),
    phone: () => draw(mShell({ title: "面包店", back: "#/" }), shop),
  }),
];

boot([...pages, ...routes], rail);
