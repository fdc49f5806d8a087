// The wiki's schema: which dimensions there are and what they are called. Read once and shared; the editors call
// `forgetSchema` after each change, so that the next reader asks again. Until there is an answer, what is known holds.

import { api } from "./daemon";
import { fit, optional, type Shaped } from "./shape";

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
let _schemaLoading: Promise<Schema> | null = null;

/** The schema; when none was ever read an empty one, in which every look-up finds nothing. */
export function loadSchema(): Promise<Schema> {
  _schemaLoading ??= api("/api/schema")
    .catch(() => null)
    .then((reply) => (_schema = reply || !_schema ? fit(SCHEMA, reply) : _schema));
  return _schemaLoading;
}

export function forgetSchema(): void {
  _schemaLoading = null;
}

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
