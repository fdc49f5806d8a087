// The end of a view: nothing that belonged to it outlives it, neither what it had added around the page nor an answer that is
// still on its way.

import { organizationCloseChat } from "./frame/side-chat";
import { organizationClearFullscreen, organizationStopFrame } from "./frame/stop";
import { organizationCloseJoin } from "./join";
import { organizations } from "./state";
import { organizationStopWork } from "./work";

export function organizationDispose(): void {
  const view = organizations._organizationView;
  organizationCloseChat();
  organizations._organizationView = null;
  organizationClearFullscreen(view);
  organizationCloseJoin();
  view?.responsiveShell?.classList.remove("org-responsive-shell");
  view?.responsiveTabs?.remove();
  organizationStopWork(view);
  organizationStopFrame(view);
}
