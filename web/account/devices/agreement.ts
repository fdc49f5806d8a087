// What the owner agrees to before their Vozud is backed up in the cloud. It is a contract: it stays as it stands here, in every
// language of the panel.
// stays Chinese: a contract

export const VAULT_CONSENT_TITLE = "《分身数据云端备份授权协议》";

interface Article {
  readonly heading?: string;
  readonly items: readonly string[];
  /** Stands out. */
  readonly matters?: boolean;
}

export const VAULT_CONSENT: readonly Article[] = [
  {
    items: [
      "开启云端备份之前，请你完整阅读本协议。本协议说明澄枢为什么需要备份你的分身数据、怎样保护它，以及你怎样随时停止。",
    ],
  },
  {
    heading: "第一条　为什么需要云端备份",
    items: [
      "你的分身数据保存在正在使用分身的那台设备上。那台设备丢失、损坏或被重置时，没有备份的数据会随之丢失，且无法找回。",
      "开启后，澄枢会定期把分身的核心数据复制一份到澄枢的云端，其中包括 Wiki、事项、对话和设置。",
      "需要时，你可以在另一台设备上登录，用云端的备份恢复你的分身。",
      "本设置属于整个分身，而不是某一台设备：在任何一台设备上开启或关闭，对你的全部设备同时生效。",
    ],
  },
  {
    heading: "第二条　数据怎样受到保护",
    matters: true,
    items: [
      "数据在上传之前已经在你的设备上加密，解密的密钥只保存在你自己的设备上。",
      "备份只用于恢复你本人的分身，不作任何其他用途，也不提供给任何人。",
      "云端空间有限。空间用完时备份会暂停，「云端备份」一行会显示「失败」；你设备上的数据不受影响。",
    ],
  },
  {
    heading: "第三条　关闭与删除",
    items: [
      "你可以随时关闭云端备份。关闭后不再上传新的数据；云端已有的备份保留 3 天，3 天后自动删除。在这 3 天内重新开启，会接着使用已有的备份。",
      "备份删除之后，无法再用它恢复分身。",
    ],
  },
  {
    heading: "第四条　生效",
    items: [
      "勾选同意并点击「同意并开启」，即表示你已阅读并接受本协议，云端备份随即开启。",
      "点击「拒绝」，云端备份保持关闭，澄枢的其他功能不受任何影响。",
    ],
  },
];
