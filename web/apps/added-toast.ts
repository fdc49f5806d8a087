// Says that an app was added, and leads to it: after an install from the apps page or from the market.

import { toast } from "../core/feedback";
import { t } from "../core/labels";
import { html } from "../core/markup";
import { toastWithWay } from "../core/way-there";

export function appAddedToast(message: string, name: string): void {
  const text = message || t("已添加到「我的应用」");
  if (!name) return toast(text);
  toastWithWay(html`<span data-no-i18n>${text}</span>`, `#/apps?highlight=${encodeURIComponent(name)}`);
}
