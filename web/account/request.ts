// How the pages outside the panel ask the daemon: sign-in, joining and the first run. No answer within the limit is a failure
// of its own, since what was asked may have begun all the same.

/** The daemon said no; `data` is what else its answer held. */
export class Refused extends Error {
  constructor(
    message: string,
    readonly status: number,
    readonly data: unknown,
  ) {
    super(message);
  }
}

interface Asking {
  readonly method?: string;
  readonly body?: unknown;
  /** How long to wait; without it for ever. */
  readonly ms?: number;
}

/** The answer, from the daemon and never from the browser's store; null when it isn't JSON. */
export async function ask(path: string, { method = "GET", body, ms }: Asking = {}): Promise<unknown> {
  const response = await fetch(path, {
    method,
    cache: "no-store",
    ...(body !== undefined && {
      headers: { "Content-Type": "application/json" },
      body: JSON.stringify(body),
    }),
    ...(ms !== undefined && { signal: AbortSignal.timeout(ms) }),
  });
  const data: unknown = await response.json().catch(() => null);
  if (response.ok) return data;
  const told = (data as { error?: unknown } | null)?.error;
  throw new Refused(
    typeof told === "string" && told ? told : `HTTP ${response.status}`,
    response.status,
    data,
  );
}

/** The limit has passed, or that of a proxy: whether it began, nobody knows. Older browsers only say that it was stopped. */
export const isTimeout = (failure: unknown): boolean =>
  failure instanceof Refused
    ? failure.status === 504
    : failure instanceof DOMException && /^(Timeout|Abort)Error$/.test(failure.name);
