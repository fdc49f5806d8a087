// Functions that the rows of the owner's page call and that aren't built yet. Whoever builds one exposes it and deletes its
// line here.

import type { Markup } from "../core/markup";

declare module "../core/by-name" {
  interface Named {
    wxLoadRow(side: "pc" | "m"): void;
    wxOpen(side: "pc" | "m"): void;
    wxRowSubSpan(side: "pc" | "m"): Markup;
    organizationPreferencesHTML(phone: boolean): Markup;
    organizationVisible(): boolean;
    /** Writes into the desktop's row what thinks for the Vozud, and with which model. */
    _meLoadBrainLine(): void;
  }
}
