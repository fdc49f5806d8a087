// English of the page on which the owner chooses who thinks for the Vozud.

import type { Rule } from "../../core/dictionary-types";

/**
 * Keys are the exact Chinese texts, punctuation included, so changing a text on the page means
 * changing its key here. Some entries are pieces of one sentence around a name: "已选择「", the name,
 * then "」，" become "You chose ", the name and ", which ", followed by the next piece. The spaces
 * and commas at the edges of the values are what joins them, so keep them.
 */
export const en: Record<string, string> = {
  内置: "Built in",
  分身的大脑: "Your Vozud's brain",
  "选一个 Agent 来思考，再给它配模型。": "Choose an agent to think, then its models.",
  运行模式: "Who thinks",
  不用另装任何东西: "nothing else to install",
  "DeepSeek 官方 Agent": "DeepSeek's own agent",
  随澄枢装好: "Comes with Quazel",
  "澄枢自带的轻量 Agent": "Quazel's own light agent",
  未检测到: "None found",
  选择一个: "Choose one",
  "你电脑上自己装的 AI 助手": "AI assistants that you installed on this computer",
  "请选择…": "Please choose…",
  没有可用宿主: "None available",
  选择宿主: "Agent",
  "先选择宿主，再配置它的模型。": "Choose the agent first, then its models.",
  "已选择「": "You chose ",
  "」，": ", which ",
  重启澄枢后生效: "takes over once Quazel restarts",
  "；当前仍在用": "; still in use for now: ",
  用量与成本: "Usage and cost",
  用量暂不可用: "No usage data for now",
  保存配置: "Save",
  保存并切换: "Save and switch",
  "已保存；之后改的还没有": "Saved, but not what you have changed since",
  "已保存，即时生效": "Saved, in effect at once",
  "请先填入 DeepSeek API Key": "Enter a DeepSeek API key first",
  "模型还没载入，稍等再存": "The models aren't loaded yet. Try again in a moment",
  "ZOD 与 VelAgent 共用；只存本机，不回显。":
    "For ZOD and VelAgent; kept on this computer only and never shown again.",
  "，模型清单跟着变": ", and the list of models changes with it",
  "用别家的 OpenAI 兼容中转就填它的地址，比如":
    "To use another OpenAI-compatible service, enter its address, such as",
  "；上面的 Key 换成它家的": "; the key above must then be theirs",
  "。只存本机。": ". Kept on this computer only.",
  "留空 = DeepSeek 官方": "Empty = DeepSeek itself",
  接口地址: "Address",
  "WorkBuddy 5.7 起必须用 API Key；上面的地址点开登录后生成。只存本机，不回显。":
    "WorkBuddy needs an API key since 5.7. Sign in at the address to make one. Kept on this computer only and never shown again.",
  "粘贴 API Key": "Paste the API key",
  "正在获取可用模型列表…": "Getting the models…",
  "获取模型列表失败：": "Couldn't get the models: ",
  "无法获取清单，手填模型 ID（如 deepseek-chat）":
    "The list isn't available; enter a model ID (such as deepseek-chat)",
  "自定义模型 ID…": "Another model ID…",
  "手填模型 ID，如 deepseek-v4-flash": "A model ID, such as deepseek-v4-flash",
  "正在载入模型配置…": "Loading the models…",
  "模型配置没读到：": "Couldn't read the models: ",
  "宿主默认 / Auto": "The agent's own choice",
  "宿主默认/Auto": "the agent's own choice",
  "清单与价格来自 Brivora": "List and prices come from Brivora",
  "清单来自 DeepSeek 官方": "The list comes from DeepSeek",
  换模型后聊天自动开新会话: "after a change the chat starts a new conversation",
  "跟随默认（宿主默认/Auto）": "Same as the default (the agent's own choice)",
  "生效：": "In effect: ",
  分阶段高级配置: "Models for individual stages",
};

/**
 * For texts with a part that varies; `^` and `$` make each pattern cover the whole text.
 * "跟随默认（abc）" becomes "Same as the default (abc)", while the lookahead leaves "跟随默认（宿主默认/Auto）" to
 * its own entry in `en`. In the last rule the middle group is lazy so that the optional ending can
 * be caught separately: "外部宿主 · abc · 宿主默认模型" gives "External agent · abc · its own model". A
 * greedy group would swallow the ending and leave it in Chinese. Without the ending, `own` is
 * undefined and nothing is added.
 */
export const rules: Rule[] = [
  [/^(.+)（未安装）$/, "$1 (not installed)"],
  [/^跟随默认（(?!宿主默认)(.+)）$/, "Same as the default ($1)"],
  [/^留空 = (.+)；或手填模型 ID$/, "Empty = same as the default; or enter a model ID"],
  [/^打开 (\S+) 生成 API Key$/, "Open $1 to make an API key"],
  [
    /^(内置|外部宿主) · (.+?)( · 宿主默认模型)?$/,
    (_all, kind, rest, own) =>
      `${kind === "内置" ? "Built-in" : "External agent"} · ${rest}${own ? " · its own model" : ""}`,
  ],
];
