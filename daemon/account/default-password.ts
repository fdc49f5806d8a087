/** What every new installation opens with. The panel itself never holds it. */
export const DEFAULT_PASSWORD = "vintabrelo";
