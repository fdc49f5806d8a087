// Lets a test call functions that no page calls by name: the panel as it is built, with some of its modules in reach
// as the global `modules`.
//
//   declare const modules: typeof import("../web/core/surfaces/dialogs");
//   await withModules(page, "core/surfaces/dialogs");
//   await page.goto("/");
//   await page.evaluate(() => modules.uiConfirm({ title: "?" }));

import type { Page } from "@playwright/test";
import { type BuildOptions, build, type Plugin } from "esbuild";

/** Sheets that come as text bring what they import, as in the panel's own build. */
const sheets: Plugin = {
  name: "sheets",
  setup({ onLoad }) {
    onLoad({ filter: /\.css$/ }, async ({ path }) => {
      const { outputFiles } = await build({ entryPoints: [path], bundle: true, write: false });
      return { contents: outputFiles[0]!.text, loader: "text" };
    });
  },
};

/** Call it before the page is opened; the modules are named by their place in web/. */
export async function withModules(page: Page, ...names: string[]): Promise<void> {
  const imports = names.map((name, i) => `import * as m${i} from "./${name}";`).join("");
  const contents = `import "./panel"; ${imports} globalThis.modules = { ${names.map((_, i) => `...m${i}`)} };`;
  await servePanel(page, { stdin: { contents, resolveDir: `${import.meta.dirname}/../web` } });
}

/** Lets the panel have pages of the tests' own as well: those of `tests/<name>.pages.ts`. */
export async function withPages(page: Page, name: string): Promise<void> {
  await servePanel(page, { entryPoints: [`${import.meta.dirname}/${name}.pages.ts`] });
}

const built = new Map<string, Promise<string>>();

/** Gives the page another script in place of the panel's. It holds the late folders as well, so no other is asked for. */
async function servePanel(page: Page, begins: BuildOptions): Promise<void> {
  const key = JSON.stringify(begins);
  if (!built.has(key)) built.set(key, bundle(begins));
  const body = await built.get(key)!;
  await page.route("**/chunks/*.js", (route) => route.fulfill({ contentType: "text/javascript", body }));
}

async function bundle(begins: BuildOptions): Promise<string> {
  const { outputFiles } = await build({
    ...begins,
    bundle: true,
    format: "esm",
    loader: { ".svg": "text" },
    plugins: [sheets],
    write: false,
  });
  return outputFiles[0]!.text;
}
