// What the files of the sign-in page share: how things stand, the line that tells the owner, and which buttons work.

import { fit } from "../../core/shape";
import { ask, Refused } from "../request";
import { AUTH_STATUS, type AuthStatus } from "./records";

declare global {
  interface Window {
    /** The default password, as long as it holds. */
    QZ_DEFAULT_PASSWORD?: string;
    QZ_LOGIN_FETCH_TIMEOUT_MS?: unknown;
  }
}

/** How long to wait for an answer; what takes longer gets this several times. */
export const LIMIT_MS = Number.parseInt(String(window.QZ_LOGIN_FETCH_TIMEOUT_MS), 10) || 8000;

export const page = {
  /** Somebody signs in: nothing else may change the page. */
  busy: false,
  /** On the way to the panel or to another device. */
  leaving: false,
  /** A finger or a face is being asked for. */
  prompting: false,
  /** The Vozud runs on another device. */
  frozen: false,
  /** Something has to end first. */
  blocked: false,
  remoteBlocked: "",
  removed: "",
  /** What was to follow the sign-in wasn't done, and signing in begins it again. */
  undone: false,
  /** After signing in, the Vozud is to come out of the cloud. */
  wantsRestore: false,
};

export const $ = <E extends HTMLElement = HTMLElement>(id: string) => document.getElementById(id) as E;

/** Whatever happened last; otherwise why nobody can sign in, if there is a reason. */
export function say(text: string, isError = true): void {
  const line = $("msg");
  line.textContent = text || page.removed || page.remoteBlocked;
  line.classList.toggle("err", isError || !text);
}

export function setButtons(): void {
  const { busy, leaving, blocked, removed, remoteBlocked, prompting } = page;
  const nobody = busy || leaving || blocked || removed !== "";
  $<HTMLButtonElement>("unlock").disabled = nobody || remoteBlocked !== "";
  $("unlock").ariaBusy = String(busy);
  $<HTMLButtonElement>("finger").disabled = nobody || prompting;
}

/** The line about what has to end first, or is under way; without a text it is gone. */
export function showLine(text: string, kind = ""): void {
  $("syncing").hidden = text === "";
  $("syncing").classList.toggle("still", kind === "upgrade");
  $("upgrade").hidden = kind !== "upgrade";
  $("syncing-text").textContent = text;
}

/** The password was wrong, or something else that another try may mend. */
export function fail(text: string): void {
  const password = $<HTMLInputElement>("password");
  say(text);
  setButtons();
  password.focus();
  password.select();
  password.classList.remove("wrong");
  // Read in between, so that the field shakes every time.
  void password.offsetWidth;
  password.classList.add("wrong");
}

export const UNREACHABLE = "无法连接服务: 没有回应";

interface Standing {
  readonly status: AuthStatus;
  /** Otherwise it came with a failure, as while the daemon starts: a field that is missing then says nothing. */
  readonly isWhole: boolean;
}

/** How things stand; nothing without an answer that can be read. */
export async function readStanding(ms: number): Promise<Standing | null> {
  const told = await ask("/api/auth/status", { ms }).catch((failure) =>
    failure instanceof Refused ? failure : null,
  );
  const data = told instanceof Refused ? told.data : told;
  const isRecord = typeof data === "object" && data !== null;
  return isRecord ? { status: fit(AUTH_STATUS, data), isWhole: !(told instanceof Refused) } : null;
}

export const signOut = (): Promise<unknown> =>
  ask("/api/auth/logout", { method: "POST", ms: LIMIT_MS }).catch(() => {});
