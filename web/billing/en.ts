// English of the model account, its bill and the costs.

import type { Rule } from "../core/dictionary-types";

export const en: Record<string, string> = {
  账单: "Bill",
  成本中心: "Cost center",
  "余额：": "Balance: ",
};

export const rules: Rule[] = [
  [/^默认（(.+)）$/, "Default ($1)"],
  [/^(.+)（已下架，请改选）$/, "$1 (retired — pick another)"],
];
