// Longer things that the Vozud says, in its answers and in the sample conversations.

export const TODAY_STEPS = [
  "🧠 先看日历，再看有没有邮件改了时间。",
  "🔧 日历 › 今天",
  "↩ 返回：3 个日程，下午两个",
  "🔧 邮件 › 未读，只看和今天有关的",
  "↩ 返回：1 封，林晚问周六几点",
  "💬 Agent：快递到今晚就退回，也算一件。",
  "✓ 完成，用时 2.4 秒",
];

/**
 * Serves both as a live answer and in today's sample conversation, where the owner later comes
 * back to page 4. A change here has to fit that exchange as well.
 */
export const TODAY = `今天有三件事，下午比较紧：

1. **11:00** 和林晚确认周六的时间，她的分身说三点可以。
2. **14:30** 方案评审，材料还差第 4 页的数据。
3. **18:00** 取快递，今天是最后一天。

要不要我先把第 4 页补上？`;

export const COMPARISON = `按你在意的先后排了一下：

| | 重量 | 续航 | 价格 |
|---|---|---|---|
| 云岭 14 | **1.1 kg** | 13 小时 | ¥7,299 |
| 砚台 Pro | 1.6 kg | **18 小时** | ¥8,999 |
| 旧的那台 | 2.0 kg | 4 小时 | 已经有了 |

每天背着走，我选**云岭 14**。不急的话等两周，月底一般会降三四百。`;

/**
 * Inside a template literal the backslashes and backticks are escaped, so \\d arrives as \d. The
 * script it shows would turn IMG_20240315.jpg into 2024-03-15_IMG_20240315.jpg.
 */
export const CODE = `可以，照片按拍摄日期改名。先空跑一遍看看，没问题再去掉 \`--dry-run\`：

\`\`\`python
from pathlib import Path
import re, sys

dry = "--dry-run" in sys.argv
for photo in sorted(Path("相册").glob("*.jpg")):
    found = re.search(r"(20\\d\\d)(\\d\\d)(\\d\\d)", photo.stem)
    if not found:
        print("没有日期，跳过：", photo.name)
        continue
    name = "-".join(found.groups()) + "_" + photo.name
    print(photo.name, "→", name)
    if not dry:
        photo.rename(photo.with_name(name))
\`\`\`

- 原来的名字留在后面，找得回来。
- 没有日期的不动，会列出来。`;

/**
 * Its plan has no steps, so the turn goes straight to writing and marks the answer `fast`. In the
 * weekly sample the owner complains about its length, so it should stay long.
 */
export const ESSAY = `## 怎么把周报写短

周报长，多半不是事情多，是**没有先替读的人想一遍**。读的人只想知道三件事：有没有出问题，要不要他做什么，下周会看到什么。

### 先写结论

第一句就说这周和计划差多少。好消息一句话，坏消息也一句话，原因放在后面。你上周的第一句是「本周围绕既定目标持续推进各项工作」，删掉它，什么都没少。

### 一件事一行

- 做完的：写结果，不写过程。「报价发出去了」比「反复沟通后完成了报价的整理与发送」好。
- 没做完的：写卡在哪里、等谁。
- 要他决定的：单独一行，放在最上面。

### 数字放进表里

超过三个数字就别写成句子。上周那段有九个，我数了两遍才对上。

### 最后删一遍

写完放十分钟，再把每一句删掉试试：如果没人会来问你，它就不用在。照这样，上周的两页能剩下**十一行**。

> 写得短不是写得少，是别人读得快。

要我把这周的先起草一版吗？`;
