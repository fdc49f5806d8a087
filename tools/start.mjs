// `npm start`: installs, builds and serves the panel with the stand-in daemon, which prints the address and takes the
// options (`npm start -- --port 8080`).

import { pathToFileURL } from "node:url";
import { root } from "./setup.mjs";

const { buildDaemon, buildPanel } = await import("../build.mjs");
await Promise.all([buildPanel(), buildDaemon()]);
await import(pathToFileURL(`${process.env.QZ_OUT ?? root}/build/daemon.mjs`).href);
