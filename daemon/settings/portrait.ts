// What the Vozud makes of everything it has read about its owner, put together anew now and then.

import { ago, now } from "../clock";
import { onBlank } from "../controls";
import { get, post } from "../http";
import { Job } from "../jobs";

const SUMMARY = `## 一句话

做事先想清楚再动手的人，把时间留给家里和山上。

## 平时

- **上午最清醒**，九点半以前不爱开会；午后两点最困。
- 孩子送园的日子，一切顺延到十点。
- 每周三晚上跑五公里，连着两周没跑会不踏实。

## 跟人

对妈妈报喜不报忧；对朋友守时；不爱麻烦人，所以别人帮了忙会记很久。`;

const LATELY = `

## 最近

搬家的事占了一半心思，晚上睡得比平时晚。`;

let summary = SUMMARY;
const state = { compiled_at: ago({ hours: 9 }), error: "" };
let compile: Job | undefined;

get("/api/wiki/brain", () => ({ summary, running: compile?.running ?? false, state }));

post("/api/wiki/brain/compile", () => {
  if (compile?.running) return;
  compile = new Job(6000, () => {
    summary = SUMMARY + LATELY;
    state.compiled_at = new Date(now()).toISOString();
  });
});

onBlank(() => {
  summary = "";
  state.compiled_at = "0001-01-01T00:00:00Z";
});
