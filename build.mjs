// Builds what the daemon serves into dist/, and the stand-in daemon into build/. Scripts and styles keep stable
// names; pages ask for them with a version query, so a browser may keep them for ever.

import { createHash } from "node:crypto";
import { cp, mkdir, readdir, readFile, rm, writeFile } from "node:fs/promises";
import { relative, resolve } from "node:path";
import { build, transform } from "esbuild";

const root = import.meta.dirname;
/** Where results go; several people can build one checkout side by side. */
const out = process.env.QZ_OUT ?? root;
const dist = `${out}/dist`;

/** What each page loads beside its markup. The scripts in the head are small and run before anything shows. */
const headScripts = ["web/dictionary.ts", "web/language.ts"];
/** Pages of their own and the service worker, which load nothing of the panel. */
const otherPages = [
  "web/float.ts",
  "web/matters-debug.ts",
  "web/terminal.ts",
  "web/login.ts",
  "web/join.ts",
  "web/onboarding.ts",
  "web/sw.ts",
];
/** What the pages of generated apps load; the panel itself never does. */
const APP_KIT = ["web/assets/quazel-ui.ts", "web/assets/quazel-ui.css"];
const PANEL = "web/panel.ts";

/** The oldest browsers that the panel runs in. README.md and web/not-here.js name them as well. */
const target = ["chrome90", "safari16"];
/** What they lack comes before everything else. */
const inject = ["web/core/device/older-browsers.ts"];

const common = {
  absWorkingDir: root,
  bundle: true,
  charset: "utf8",
  minify: true,
  sourcemap: true,
  target,
  outdir: dist,
  outbase: "web",
  logLevel: "warning",
  loader: { ".svg": "text" },
};

/**
 * Folders that load later stand on everything that the panel loads at once, and on small pieces that some of them share
 * (`shared`). Told so, the build keeps each of these in one file; otherwise it would cut them into one for each group of
 * folders that need the same.
 */
const lateFolders = (shared) => ({
  name: "late folders",
  setup({ onResolve, onLoad }) {
    onResolve({ filter: /^\./, namespace: "file" }, ({ kind, path, resolveDir }) =>
      kind === "dynamic-import" ? { path: `${resolve(resolveDir, path)}.ts`, namespace: "late" } : undefined,
    );
    const ground = [PANEL, ...shared].map((file) => `import ${JSON.stringify(`${root}/${file}`)};`).join("");
    onLoad({ filter: /./, namespace: "late" }, ({ path }) => ({
      contents: `${ground} export * from ${JSON.stringify(path)};`,
      resolveDir: root,
    }));
  },
});

/** A file that is smaller isn't worth a request of its own. */
const SMALL = 5000;

/** What stands in the small files that several late folders share, as far as it needs nothing but itself and the panel. */
function smallPieces({ inputs, outputs }) {
  const files = Object.values(outputs);
  const panel = files.find((file) => PANEL in file.inputs).inputs;
  const small = files.filter((file) => !file.entryPoint && file.bytes < SMALL);
  const written = new Set(files.flatMap((file) => Object.keys(file.inputs)));
  const isThere = (path, pieces) => path in panel || pieces.includes(path) || !written.has(path);
  const complete = (pieces) =>
    pieces.filter((piece) =>
      inputs[piece].imports.every(({ kind, path }) => kind !== "import-statement" || isThere(path, pieces)),
    );
  let pieces = small.flatMap((file) => Object.keys(file.inputs));
  for (let next = complete(pieces); next.length < pieces.length; next = complete(pieces)) pieces = next;
  return pieces;
}

/** Style sheets that a script takes in as text, with what they import, as small as the others. */
const sheetsAsText = {
  name: "sheets as text",
  setup({ onLoad }) {
    onLoad({ filter: /\.css$/ }, async ({ path, with: { type } }) => {
      if (type !== "text") return undefined;
      const { outputFiles } = await build({
        ...common,
        entryPoints: [path],
        sourcemap: false,
        write: false,
      });
      return { contents: outputFiles[0].text.trim(), loader: "text" };
    });
  },
};

/** Libraries that few files need. They come ready to use; the daemon serves them as they are, with their licences. */
const VENDOR = {
  "office/zip.js": "jszip/dist/jszip.min.js",
  "office/word.js": "docx-preview/dist/docx-preview.min.js",
  "office/sheets.js": "@e965/xlsx/dist/xlsx.full.min.js",
  "office/LICENSE-zip.md": "jszip/LICENSE.markdown",
  "office/LICENSE-word": "docx-preview/LICENSE",
  "office/LICENSE-sheets": "@e965/xlsx/LICENSE",
  "pdf/cmaps": "pdfjs-dist/cmaps",
  "pdf/iccs": "pdfjs-dist/iccs",
  "pdf/standard_fonts": "pdfjs-dist/standard_fonts",
  "pdf/wasm": "pdfjs-dist/wasm",
  "pdf/LICENSE": "pdfjs-dist/LICENSE",
  // In the script of the terminal page.
  "terminal/LICENSE": "@xterm/xterm/LICENSE",
};
/** Even the library's own build for older browsers is too new for some of ours. */
const PDF = {
  "vendor/pdf/pdf": "pdfjs-dist/legacy/build/pdf.min.mjs",
  "vendor/pdf/pdf.worker": "pdfjs-dist/legacy/build/pdf.worker.min.mjs",
};

function copyVendor() {
  const copies = Object.entries(VENDOR).map(([to, from]) =>
    cp(`${root}/node_modules/${from}`, `${dist}/vendor/${to}`, { recursive: true }),
  );
  return Promise.all(copies);
}

async function buildScripts() {
  const options = {
    ...common,
    entryPoints: [PANEL],
    format: "esm",
    splitting: true,
    chunkNames: "chunks/[name]-[hash]",
    metafile: true,
  };
  const first = await build({ ...options, plugins: [lateFolders([]), sheetsAsText], write: false });
  return build({ ...options, plugins: [lateFolders(smallPieces(first.metafile)), sheetsAsText] });
}

export async function buildPanel() {
  await rm(dist, { recursive: true, force: true });
  await mkdir(dist, { recursive: true });
  const [panel] = await Promise.all([
    buildScripts(),
    build({
      ...common,
      entryPoints: [...headScripts, ...otherPages],
      // The panel's own page has it from its head.
      inject,
      format: "iife",
      plugins: [sheetsAsText],
    }),
    build({
      ...common,
      entryPoints: [
        "web/style.css",
        "web/float.css",
        "web/terminal.css",
        "web/login.css",
        "web/join.css",
        "web/onboarding.css",
      ],
    }),
    build({ ...common, entryPoints: APP_KIT, format: "iife", sourcemap: false }),
    build({
      ...common,
      entryPoints: PDF,
      inject,
      format: "esm",
      outExtension: { ".js": ".mjs" },
      sourcemap: false,
    }),
    cp(`${root}/web/static`, dist, { recursive: true }),
    // What notifications show, and browsers that look for nothing else.
    cp(`${root}/web/static/logo.png`, `${dist}/favicon.png`),
    copyVendor(),
  ]);
  const pages = (await readdir(`${root}/web`)).filter((name) => name.endsWith(".html"));
  await Promise.all(pages.map((name) => writePage(name, panel.metafile)));
}

/** The built file that holds a source, by its place in dist/. */
function fileWith(source, { outputs }) {
  const [file] = Object.entries(outputs).find(
    ([name, { inputs }]) => !name.endsWith(".map") && source in inputs,
  );
  return relative(dist, resolve(root, file));
}

/** The built files without which no page of a late folder opens. */
function filesOf(folder, { outputs }) {
  const isIts = ([, { entryPoint }]) => entryPoint?.endsWith(`/web/${folder}.ts`);
  const files = new Set([Object.entries(outputs).find(isIts)[0]]);
  for (const file of files)
    for (const { kind, path } of outputs[file].imports) if (kind === "import-statement") files.add(path);
  return [...files].map((file) => relative(dist, resolve(root, file)));
}

/** A script that a page has in itself. */
async function inline(script, options) {
  const { code } = await transform(script, { charset: "utf8", minify: true, ...options });
  return `<script>${code.trim()}</script>`;
}

/**
 * Copies a page, adding to each local file it names the first 12 digits of that file's digest. For the panel's script it
 * names the file that everything is in, not the one that only leads there. Each page begins with what it says where it can't
 * work or mustn't, and the panel's with what it asks for ahead.
 */
async function writePage(name, metafile) {
  const page = await readFile(`${root}/web/${name}`, "utf8");
  const notHere = await inline(await readFile(`${root}/web/not-here.js`), { format: "iife", target: "es5" });
  const questions = (await readFile(`${root}/web/ahead.ts`, "utf8")).replace(/"late:(.+?)"/g, (_, folder) =>
    filesOf(folder, metafile).map((file) => JSON.stringify(file)),
  );
  const ahead = await inline(questions, { loader: "ts", format: "iife", target });
  const source = page
    .replace('src="panel.js"', `src="${fileWith(PANEL, metafile)}"`)
    .replace('<script src="ahead.js"></script>', () => ahead)
    .replace(/<body.*>/, (body) => `${body}\n${notHere}`);
  // Names in chunks/ already say their version, and the late folders import that file by its bare name.
  const names = [
    ...source.matchAll(/(?:src|href|data-dictionary)="((?!chunks\/)[\w./-]+\.(?:js|css))"/g),
  ].map((match) => match[1]);
  const versions = new Map();
  for (const file of names) {
    const digest = createHash("sha256").update(await readFile(`${dist}/${file}`));
    versions.set(file, `${file}?v=${digest.digest("hex").slice(0, 12)}`);
  }
  const versioned = source.replace(/(src|href|data-dictionary)="([\w./-]+)"/g, (all, attribute, file) =>
    versions.has(file) ? `${attribute}="${versions.get(file)}"` : all,
  );
  await writeFile(`${dist}/${name}`, versioned);
}

export function buildDaemon() {
  return build({
    absWorkingDir: root,
    entryPoints: ["daemon/server.ts"],
    outfile: `${out}/build/daemon.mjs`,
    bundle: true,
    platform: "node",
    format: "esm",
    target: "node20",
    loader: { ".jpg": "binary", ".mp4": "binary", ".webm": "binary", ".wasm": "file" },
    sourcemap: true,
    logLevel: "warning",
  });
}

if (process.argv[1] === import.meta.filename) await Promise.all([buildPanel(), buildDaemon()]);
