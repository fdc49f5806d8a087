// `npm run bench`: what the panel costs its owner, in a table. The figures are for reading; nothing fails on them. To
// add some, put a file beside those in bench/. Arguments are Playwright's, as with `npm test`.

import "./setup.mjs";
import { playwright } from "./playwright.mjs";

process.exitCode = playwright("--config=bench", ...process.argv.slice(2));
