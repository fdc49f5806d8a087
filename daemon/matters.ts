// What the Vozud carries on by itself, and what it asks the owner about it.

import { matters, questions } from "./cast";
import { onAnswer } from "./chat/vozud";
import { get } from "./http";
import { searchable, titled } from "./search";

const answered = new Set<string>();

/** The owner answers in the chat as well. */
onAnswer((question) => answered.add(question));

get("/api/matters/questions", () => {
  const all = Object.values(matters);
  const kids = all.flatMap((matter) => {
    const parent = "parent" in matter && all.find(({ id }) => id === matter.parent);
    return parent ? [[matter.id, { id: parent.id, title: parent.title }]] : [];
  });
  return {
    questions: Object.values(questions).map(({ id }) => ({
      id,
      status: answered.has(id) ? "answered" : "open",
      role: id === questions.checkup.id ? "undo" : "",
    })),
    deleted_matters: [],
    kid_parents: Object.fromEntries(kids),
  };
});

searchable("matter", titled(Object.values(matters)));
