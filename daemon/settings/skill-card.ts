// The owner's skill card. The Vozud writes it, revises it when it is told to, and puts it on the plaza.

import type { CapabilityProfile } from "../../web/discover/capability-profile";
import type { SkillCard } from "../../web/settings/skill-card";
import { owner } from "../cast";
import { vozud } from "../chat/vozud";
import { pause } from "../clock";
import { onBlank } from "../controls";
import { network } from "../friends/people";
import { fields, get, post, refuse } from "../http";

/**
 * Keeps the owner's skill card in `skillCard`, which the homepage reads too, and has routes that
 * replace, revise, publish and withdraw it. A draft is only returned; it counts once it is posted
 * to the profile route. Revising, in contrast, changes the stored card in place. After a blank
 * start there is no card, and revising or publishing is refused with 404 until one has been
 * posted.
 */
const WRITES_MS = 6000;
const REVISES_MS = 3000;

/**
 * A function rather than a constant, because drafting and revising write into the items: each call
 * has to give fresh objects. It also picks up the owner's name and the number of friends as they
 * are at that moment.
 */
const written = (): CapabilityProfile => ({
  services: [
    { name: "约时间", desc: "对着日历找两边都有空的时候，定好就记下", hidden: false },
    { name: "理行程", desc: "几天几个人，给出不赶的路线和要带的东西", hidden: false },
    { name: "看家里的摄像头", desc: "门口有人时说一声", hidden: true },
  ],
  skills: [
    {
      title: "发票归档",
      desc: "邮件里的发票按月份和抬头存好",
      type: "private",
      tags: ["数据"],
      hidden: false,
    },
    {
      title: "合同对照",
      desc: "中英逐条对照，标出对不上的地方",
      type: "generic",
      tags: ["法务", "写作"],
      hidden: false,
    },
    { title: "周报", desc: "从一周的记录里挑三件事写短", type: "generic", tags: ["写作"], hidden: false },
  ],
  contexts: [
    { title: "搬家到临江路", desc: "三家搬家公司的报价和时间", hidden: false },
    { title: "妈妈的体检", desc: "约在哪天，哪些项目要空腹", hidden: true },
  ],
  tags: ["做设计", "爱徒步", "读书会"],
  summary: `${owner.name}的分身。手脚勤快，拿不准的先问${owner.name}。`,
  intro: "",
  accepting: true,
  distill_score: 44,
  friend_count: network.people.length,
  friend_tags: ["设计", "徒步", "邻居"],
  fingerprint: owner.fingerprint,
  homepage: "",
});

export const skillCard: SkillCard = { profile: written(), published: true };
// Assigned into the same object, since the homepage holds a reference to it.
onBlank(() => Object.assign(skillCard, { profile: undefined, published: false }));

/**
 * The array is new but the items are the card's own, so setting `hidden` or `desc` on them changes
 * the card.
 */
const itemsOf = ({ services, skills, contexts }: CapabilityProfile) => [...services, ...skills, ...contexts];
const nameOf = (item: ReturnType<typeof itemsOf>[number]) => ("title" in item ? item.title : item.name);

/** What others may see of it. */
export const openItems = (card: CapabilityProfile): { name: string; desc: string }[] =>
  itemsOf(card)
    .filter(({ hidden }) => !hidden)
    .map((item) => ({ name: nameOf(item), desc: item.desc }));

const theCard = (): CapabilityProfile => {
  if (!skillCard.profile) throw refuse(404, "还没有能力名片");
  return skillCard.profile;
};

// An undefined profile would drop out of the JSON; null says outright that there is none.
get("/api/a2a/profile", () => ({ ...skillCard, profile: skillCard.profile ?? null }));

post("/api/a2a/profile", ({ body }) => {
  const { services, skills, contexts } = fields(body, { services: [], skills: [], contexts: [] });
  // The three lists come last so that those from `fields` win over the ones in the body.
  skillCard.profile = { ...(body as CapabilityProfile), services, skills, contexts };
  return { profile: skillCard.profile };
});

post("/api/a2a/profile/draft", async () => {
  await pause(WRITES_MS * vozud.pace);
  const draft = written();
  // written() marks some items as hidden; a draft comes with all of them showing.
  for (const item of itemsOf(draft)) item.hidden = false;
  return draft;
});

/** Hides or shows what the owner names; anything else it takes as a wish for more words. */
post("/api/a2a/profile/revise", async ({ body }) => {
  const { instruction } = fields(body, { instruction: "" });
  await pause(REVISES_MS * vozud.pace);
  // Looked up after the pause, so that the change lands in the card as it is by then.
  const card = theCard();
  // Counts the letters of a name that occur anywhere in the instruction, in whatever order; two
  // are enough. "把周报藏起来" contains both letters of "周报" and none of "发票归档", so only the weekly
  // report is hidden.
  const isMeant = (text: string) => [...text].filter((letter) => instruction.includes(letter)).length >= 2;
  const meant = itemsOf(card).filter((item) => isMeant(nameOf(item)));
  // Words for hiding and for showing both lead here, and showing wins if both occur. When no item
  // is meant, nothing changes.
  if (/隐藏|藏|别.*看|公开|显示/.test(instruction))
    for (const item of meant) item.hidden = !/公开|显示/.test(instruction);
  else for (const item of meant.length > 0 ? meant : card.services) item.desc += "，做完给你一份说明";
  return card;
});

post("/api/a2a/profile/publish", () => {
  // Called only for its refusal when there is no card.
  theCard();
  skillCard.published = true;
});
post("/api/a2a/profile/unpublish", () => {
  skillCard.published = false;
});

post("/api/a2a/profile/name", ({ body }) => {
  const { name } = fields(body, { name: "" });
  if (!name.trim() || name.length > 32) throw refuse(400, "名字要有 1 到 32 个字");
  // Changes the shared `owner`, so the homepage's heading and the next draft follow, while a
  // summary already written keeps the old name.
  owner.name = name.trim();
  return { name: owner.name };
});
