// The apps' own interfaces inside the panel, and the one that "/" opens. Loaded with the first of them.

import "./home-app";

export { mAppUI, viewAppUI } from "./interface";
