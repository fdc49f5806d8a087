// What people call the collectors, as far as a page has read it: the next page then opens under the name that led to it.

interface Named {
  readonly id: string;
  readonly display_name: string;
}

const names = new Map<string, string>();

export function learnNames(collectors: readonly Named[]): void {
  for (const { id, display_name } of collectors) names.set(id, display_name);
}

export const nameKnownOf = (id: string): string => names.get(id) || id;
