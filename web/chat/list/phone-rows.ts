// The rows that only the phone's lists have: friends, and the owner's conversations about their organizations. The
// others look as they do on the desktop (rows.ts).

import { on as nav } from "../../core/back-stack";
import type { Row } from "../../core/drawing/keyed";
import { organizationChatURL } from "../../core/layout";
import { html } from "../../core/markup";
import { timeOf } from "../../core/words/format";
import { avaVer, face } from "../people/avatars";
import { peerStatusLabel, peerStatusLine } from "../people/peer-status";
import type { Friend, OrgSessionRow } from "../records";
import { lastWords } from "./preview";
import { friendName, named, opens, rowMarkup, statusOf } from "./rows";

export function phoneContactRow(friend: Friend): Row {
  const { fingerprint, pending_confirm, msg_count } = friend;
  const name = friendName(friend);
  const markup = () => {
    const status = statusOf(friend);
    return rowMarkup({
      ...opens(fingerprint),
      face: face(fingerprint, name, { count: 0, status }),
      name: named(name),
      line: pending_confirm
        ? peerStatusLine(status)
        : html`<span>${peerStatusLabel(status)}</span> · <span>往来 ${msg_count} 条</span>`,
    });
  };
  return { key: fingerprint, made: JSON.stringify([friend, avaVer(fingerprint)]), markup };
}

export function phoneOrganizationRow(organization: OrgSessionRow): Row {
  const { id, name, preview, updated_at, unread } = organization;
  return {
    key: id,
    markup: rowMarkup({
      click: nav.mGo(organizationChatURL(id)),
      face: face(`org_${id}`, name, { count: unread }),
      name: named(name),
      time: timeOf(updated_at) ? updated_at : "",
      line: preview ? named(lastWords(preview)) : "还没聊过，点开和我的 Agent 聊这个组织",
    }),
  };
}
