// What the owner keeps at the top of the wiki.

import type { WikiPin } from "../../web/wiki/records";
import { pages } from "../cast";
import { onBlank } from "../controls";
import { fields, get, post } from "../http";

let pins: WikiPin[] = [
  { kind: "file", id: "", path: pages.energy.path, name: "作息与精力" },
  { kind: "node", id: "network", path: "", name: "身边的人" },
];

onBlank(() => {
  pins = [];
});

/**
 * A node is known by its id and anything else by its path. The name isn't part of the key, so a
 * pin under another name is still the same pin.
 */
const keyOf = ({ kind, id, path }: Pick<WikiPin, "kind" | "id" | "path">) =>
  `${kind}:${kind === "node" ? id : path}`;

get("/api/wiki/pins", () => ({ pins }));

post("/api/wiki/pins", ({ body }) => {
  const { action, keys, ...pin } = fields(
    body,
    { action: "" },
    { kind: "", id: "", path: "", name: "", keys: [] as string[] },
  );
  const others = pins.filter((one) => keyOf(one) !== keyOf(pin));
  // An added pin whose key is there already replaces the old one and moves to the end.
  if (action === "add") pins = [...others, pin];
  else if (action === "remove") pins = others;
  else {
    // What another device has pinned since stays, at the end.
    const place = (one: WikiPin) => (keys.includes(keyOf(one)) ? keys.indexOf(keyOf(one)) : keys.length);
    // Sorting is stable, so pins that aren't among the keys keep their order among themselves.
    pins = [...pins].sort((a, b) => place(a) - place(b));
  }
  return { pins };
});
