// What the Vozud can be connected to, in every way that an account can be authorised.

import type { ConnectorCatalogEntry } from "../../web/connections/accounts/records";
import { many, sources } from "../cast";
import { phrase } from "../http";

/**
 * Three properties are required because `entry` has no default for them; whatever else a sample
 * leaves out is filled in there.
 */
type Sample = Partial<ConnectorCatalogEntry> & Pick<ConnectorCatalogEntry, "id" | "name" | "description">;

const entry = ({ name, description, help = "", ...sample }: Sample): ConnectorCatalogEntry => ({
  name: phrase(name, "name"),
  description: phrase(description),
  help: phrase(help),
  icon: "",
  transport: "http",
  where: `https://${sample.id}.example/mcp`,
  auth: "oauth",
  fields: [],
  multi: false,
  ...sample,
});

/**
 * A field is required and shown openly unless `more`, spread last, says otherwise.
 */
const field = (key: string, label: string, more = {}) => ({
  key,
  label: phrase(label),
  secret: false,
  optional: false,
  ...more,
});

/**
 * `auth` picks the branch that adding an account takes in accounts.ts: `token` and `none` connect
 * at once, the others wait for a page or a scan. The ids are also looked up from the sample
 * connections there, so the two lists have to agree.
 */
const SAMPLES: readonly Sample[] = [
  { id: "docs", name: "腾讯文档", description: "读写你的文档和表格" },
  {
    // Two pages: the first makes an application of the owner's own, the second authorises it.
    id: "feishu",
    name: "飞书",
    description: "日历、文档和群消息",
    auth: "device",
  },
  {
    id: "mail",
    name: "邮箱",
    description: "收件箱和已发送都读得到，可以接好几个",
    auth: "token",
    multi: true,
    fields: [
      field("address", "邮箱地址"),
      field("code", "授权码", { secret: true }),
      field("server", "收信服务器（不填就自己找）", { optional: true }),
    ],
    help: "授权码不是登录密码。到邮箱的网页版，在「设置 → 账户 → 开启收信服务」里生成一个，贴到这里。\n不想用了，随时可以在同一个地方作废它。",
  },
  {
    id: "meeting",
    name: "腾讯会议",
    description: "会议、纪要和录音文字",
    auth: "token",
    fields: [field("token", "令牌", { secret: true })],
    capture: {
      label: phrase("登录后自动获取"),
      start_url: "https://meeting.example/tokens",
      page_prefix: "https://meeting.example/tokens",
      script: "document.querySelector('#token').value",
      field: "token",
    },
  },
  {
    id: "wecom",
    name: "企业微信",
    description: "日程、待办和通讯录",
    auth: "qrcode",
    // The provider hands these over once the code is scanned.
    fields: [field("bot", "机器人"), field("secret", "密钥", { secret: true })],
    qrcode: { scan_label: phrase("用企业微信扫一扫"), open_label: phrase("在手机上打开"), code_label: "" },
  },
  {
    id: "drive",
    name: sources.drive.name,
    description: "改过的文档，图片和安装包不读",
    auth: "cli-device",
    cli_device: {
      scan_label: phrase("用手机扫码，核对下面的验证码"),
      open_label: phrase("打开授权页"),
      code_label: phrase("验证码"),
    },
  },
  { id: "events", name: "在线日历", description: "别处的日历，家里和公司的都行", multi: true },
  { id: "todo", name: "滴答清单", description: "待办、日程和习惯打卡" },
  { id: "notes", name: "读书笔记", description: "划线、批注和读到哪一页" },
  {
    id: "ledger",
    name: "家庭账本",
    description: "这台电脑上的记账表",
    transport: "stdio",
    where: "ledger-connector --file ~/账本.xlsx",
    auth: "none",
  },
  {
    id: "timer",
    name: "番茄钟",
    description: "今天专注了多久，在哪件事上",
    transport: "stdio",
    where: "timer-connector",
    auth: "none",
  },
  { id: "wechat", name: "微信", description: "这台电脑上的聊天记录", kind: "pc", auth: "none" },
];

/**
 * `many()` is asked once, on loading. The ids count from 0 and the names from 1, so `more-0` is
 * shop 1 and `more-139` is shop 140.
 */
const MORE = Array.from({ length: many() ? 140 : 0 }, (_, i) => ({
  id: `more-${i}`,
  name: `街角的第 ${i + 1} 家小店`,
  description: "会员卡、订单和下次的优惠",
}));

export const catalogue: readonly ConnectorCatalogEntry[] = [...SAMPLES, ...MORE].map(entry);
