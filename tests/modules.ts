// Lets a test call functions that no page calls by name: the panel as it is built, with some of its modules in reach
// as the global `modules`.
//
//   declare const modules: typeof import("../web/core/dialogs");
//   await withModules(page, "core/dialogs");
//   await page.goto("/");
//   await page.evaluate(() => modules.uiConfirm({ title: "?" }));

import type { Page } from "@playwright/test";
import { build } from "esbuild";

const built = new Map<string, Promise<string>>();

/** Call it before the page is opened; the modules are named by their place in web/. */
export async function withModules(page: Page, ...names: string[]): Promise<void> {
  const key = names.join();
  if (!built.has(key)) built.set(key, bundle(names));
  await servePanel(page, await built.get(key)!);
}

/** Gives the page this script in place of the panel's. It holds the late folders as well, so no other is asked for. */
export async function servePanel(page: Page, body: string): Promise<void> {
  await page.route("**/chunks/*.js", (route) => route.fulfill({ contentType: "text/javascript", body }));
}

async function bundle(names: string[]): Promise<string> {
  const imports = names.map((name, i) => `import * as m${i} from "./${name}";`).join("");
  const { outputFiles } = await build({
    stdin: {
      contents: `import "./panel"; ${imports} globalThis.modules = { ${names.map((_, i) => `...m${i}`)} };`,
      resolveDir: `${import.meta.dirname}/../web`,
    },
    bundle: true,
    format: "esm",
    loader: { ".svg": "text" },
    write: false,
  });
  return outputFiles[0]!.text;
}
