// Says that an app was added, and leads to it: after an install from the apps page or from the market.

import { html } from "../core/markup";
import { toast } from "../core/toasts/toast";
import { toastWithWay } from "../core/toasts/way-there";
import { t } from "../core/words/labels";

export function appAddedToast(message: string, name: string): void {
  const text = message || t("已添加到「我的应用」");
  if (!name) return toast(text);
  toastWithWay(html`<span data-no-i18n>${text}</span>`, `#/apps?highlight=${encodeURIComponent(name)}`);
}
