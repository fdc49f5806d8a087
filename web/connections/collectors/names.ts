// What people call the collectors and the apps that read them, as far as a page has read it: the next page then opens under
// the name that led to it.

interface Named {
  readonly id: string;
  readonly display_name: string;
}

const names = new Map<string, string>();

export function learnNames(collectors: readonly Named[]): void {
  for (const { id, display_name } of collectors) names.set(id, display_name);
}

export const nameKnownOf = (id: string): string => names.get(id) || id;

let apps: ReadonlyMap<string, string> | undefined;

export function learnApps(all: readonly { readonly name: string; readonly display_name: string }[]): void {
  apps = new Map(all.map(({ name, display_name }) => [name, display_name]));
}

export const areAppsKnown = (): boolean => !!apps;

export const appKnownAs = (name: string): string => apps?.get(name) || name;
