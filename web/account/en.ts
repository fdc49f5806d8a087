// English of signing in, of the owner's devices and of their sync.

import type { Rule } from "../core/dictionary-types";

export const en: Record<string, string> = {
  设备与节点: "Devices and nodes",
  固定中心: "Pinned center",
  云端备份: "Cloud backup",
  分身固定在: "Your Vozud is pinned to",
  "上。本机是节点：只读分身、采集照常。":
    ". This device is a node: read-only Vozud, collection keeps running.",
};

export const rules: Rule[] = [[/^本机设备名已改为「(.+)」$/, "This device is now named “$1”"]];
