// The wiki's schema: which dimensions there are and what they are called. The wiki reads it anew, since another device or the
// Vozud may have changed it; everybody else makes do with what is known.

import { once } from "../asking";
import { fit, optional, type Shaped } from "../shape";
import { api } from "./daemon";

/** What there must be for each of the five levels of maturity. */
export const MATURITY = { empty: "", hint: "", basic: "", solid: "", mature: "" };

const SCHEMA_NODE = {
  id: "",
  name: "",
  /** "root", "group", "dimension" or "item". */
  type: "",
  children: [""],
  parent: optional(""),
  /** "many": it may hold several documents. */
  multiplicity: optional(""),
  scoring: optional({ method: "" }),
  write: optional({ storage: "", path: optional("") }),
  maturity: optional(MATURITY),
  desc: optional(""),
  content_hint: optional(""),
  format_hint: optional(""),
  visible: optional(true),
};
const SCHEMA = { version: 0, nodes: [SCHEMA_NODE] };
export type SchemaNode = Shaped<typeof SCHEMA_NODE>;
export type Schema = Shaped<typeof SCHEMA>;

let _schema: Schema | null = null;

/** The schema as it is by now; fails when it can't be read, and then what is known holds. */
export async function readSchema(): Promise<Schema> {
  _schema = fit(SCHEMA, await api("/api/schema"));
  return _schema;
}

const readOnce = once(readSchema);

/** For those who can do without the schema: what is known, or an empty one, in which every look-up finds nothing. */
export const loadSchema = async (): Promise<Schema> =>
  _schema ?? readOnce().catch(() => fit(SCHEMA, undefined));

export function schemaNode(id: string): SchemaNode | undefined {
  return _schema?.nodes.find((node) => node.id === id);
}

export function schemaChildrenOf(id: string): SchemaNode[] {
  const ids = schemaNode(id)?.children ?? [];
  return ids.map(schemaNode).filter((node) => node !== undefined);
}

export function schemaDimensionsUnder(groupID: string): SchemaNode[] {
  return schemaChildrenOf(groupID).filter((node) => node.type === "dimension");
}

/** A dimension's name for its id, its wiki path or its file; the key itself while the schema isn't known. */
export function dimName(key: string): string {
  const id = key.slice(key.lastIndexOf("/") + 1).replace(/\.md$/, "");
  return schemaNode(id)?.name || key;
}
