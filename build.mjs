// Builds what the daemon serves into dist/, and the stand-in daemon into build/. Scripts and styles keep stable
// names; pages ask for them with a version query, so a browser may keep them for ever.

import { createHash } from "node:crypto";
import { cp, mkdir, readdir, readFile, rm, writeFile } from "node:fs/promises";
import { build } from "esbuild";

const root = import.meta.dirname;
/** Where results go; several people can build one checkout side by side. */
const out = process.env.QZ_OUT ?? root;
const dist = `${out}/dist`;

/** What each page loads beside its markup. The scripts in the head are small and run before anything shows. */
const headScripts = ["web/dictionary.ts", "web/language.ts"];
const modules = ["web/panel.ts"];

const common = {
  absWorkingDir: root,
  bundle: true,
  charset: "utf8",
  minify: true,
  sourcemap: true,
  target: ["es2022", "safari16"],
  outdir: dist,
  outbase: "web",
  logLevel: "warning",
  loader: { ".svg": "text" },
};

export async function buildPanel() {
  await rm(dist, { recursive: true, force: true });
  await mkdir(dist, { recursive: true });
  await Promise.all([
    build({ ...common, entryPoints: headScripts, format: "iife" }),
    build({
      ...common,
      entryPoints: modules,
      format: "esm",
      splitting: true,
      chunkNames: "chunks/[name]-[hash]",
    }),
    build({ ...common, entryPoints: ["web/style.css"] }),
    cp(`${root}/web/static`, dist, { recursive: true }),
  ]);
  const pages = (await readdir(`${root}/web`)).filter((name) => name.endsWith(".html"));
  await Promise.all(pages.map(writePage));
}

/** Copies a page, adding to each local file it names the first 12 digits of that file's digest. */
async function writePage(name) {
  const source = await readFile(`${root}/web/${name}`, "utf8");
  const names = [...source.matchAll(/(?:src|href)="([\w./-]+\.(?:js|css))"/g)].map((match) => match[1]);
  const versions = new Map();
  for (const file of names) {
    const digest = createHash("sha256").update(await readFile(`${dist}/${file}`));
    versions.set(file, `${file}?v=${digest.digest("hex").slice(0, 12)}`);
  }
  const page = source.replace(/(src|href)="([\w./-]+)"/g, (all, attribute, file) =>
    versions.has(file) ? `${attribute}="${versions.get(file)}"` : all,
  );
  await writeFile(`${dist}/${name}`, page);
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
    sourcemap: "inline",
    logLevel: "warning",
  });
}

if (process.argv[1] === import.meta.filename) await Promise.all([buildPanel(), buildDaemon()]);
