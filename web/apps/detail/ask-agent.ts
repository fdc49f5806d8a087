// Apps are built by talking with the Vozud: this begins such a talk.

import { _askAgentInChat } from "../../connections/ask-vozud";
import { type Exposed, expose } from "../../core/by-name";
import { t } from "../../core/words/labels";

const REQUEST =
  "帮我建一个应用：先问清我想让它替我干什么、要用到哪些数据，再按澄枢的 create-app-flow 一步步带我建出来。我想要的是：";

const askAgentForApp = (): Promise<void> => _askAgentInChat(t(REQUEST));

export const on = expose({ askAgentForApp });
declare module "../../core/by-name" {
  interface Named extends Exposed<typeof on> {}
}
