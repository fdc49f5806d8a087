// Signing in with a finger or a face. In browsers that is a passkey, which holds for the address where it was made; the
// Android app keeps a token of its own behind the phone's prompt. This file knows no pages: the sign-in page may use it.

import { bytesOf, textOf } from "../core/base64url";
import { host } from "../core/host";
import { fit, type Shaped } from "../core/shape";
import { stored } from "../core/stored";

const MEANS = { id: "", name: "", created: "", last_used: "" };
export const SIGN_IN_MEANS = { credentials: [{ ...MEANS, origin: "" }], device_tokens: [MEANS] };
export type SignInMeans = Shaped<typeof SIGN_IN_MEANS>;
export type MeansKind = "cred" | "token";

/** The passkey that this browser has made at this address. */
const madeHere = stored("qz_bio_cred", "");

type Failure = Error & { status?: number };

/** The shared client isn't there before the owner has signed in. */
async function ask(path: string, method: "GET" | "POST" | "DELETE", body: object = {}): Promise<unknown> {
  const sent = { body: JSON.stringify(body), headers: { "Content-Type": "application/json" } };
  const answer = await fetch(`/api/auth/biometric${path}`, {
    method,
    cache: "no-store",
    ...(method === "POST" && sent),
  });
  const reply: unknown = await answer.json().catch(() => ({}));
  if (answer.ok) return reply;
  const message = fit({ error: "" }, reply).error || `HTTP ${answer.status}`;
  throw Object.assign(new Error(message), { status: answer.status });
}

/** What the app answers; one that fails to answer doesn't have it. */
function tell<T>(method: "biometricAvailable" | "biometricEnrolled" | "biometricTokenId" | "biometricClear") {
  try {
    return host.QuazelLocal?.[method]?.() as T | undefined;
  } catch {
    return undefined;
  }
}

const PROMPT_MS = 120_000;

/** Lets the app show the phone's prompt. It answers later, through a function on the window. */
function prompt(method: "biometricEnroll" | "biometricLogin", ...args: string[]): Promise<string> {
  return new Promise((resolve, reject) => {
    const app = host.QuazelLocal as Record<string, ((...args: string[]) => void) | undefined> | undefined;
    if (!app?.[method]) throw new Error("这台设备的澄枢 App 不支持指纹登录，请先升级 App");
    const end = () => {
      clearTimeout(timer);
      if (host.__qzBioResult === answered) host.__qzBioResult = undefined;
    };
    const answered: typeof host.__qzBioResult = (ok, payload = "") => {
      end();
      if (ok) resolve(payload);
      else reject(new Error(payload || "指纹验证失败"));
    };
    const timer = setTimeout(() => {
      end();
      reject(new Error("已取消或超时"));
    }, PROMPT_MS);
    host.__qzBioResult = answered;
    try {
      app[method](...args);
    } catch (failure) {
      end();
      reject(failure);
    }
  });
}

type Mode = "android" | "webauthn" | "none";

function mode(): Mode {
  if (host.QuazelLocal?.biometricAvailable) return "android";
  // Browsers have these only on secure pages.
  return "PublicKeyCredential" in window && "credentials" in navigator ? "webauthn" : "none";
}

async function platformAvailable(): Promise<boolean> {
  if (mode() !== "webauthn") return Boolean(tell("biometricAvailable"));
  try {
    return await PublicKeyCredential.isUserVerifyingPlatformAuthenticatorAvailable();
  } catch {
    return false;
  }
}

/** The first that the browser's description names; many name others as well. */
const SYSTEMS = {
  Windows: "Windows",
  iPhone: "iPhone",
  iPad: "iPhone",
  Android: "Android",
  Mac: "Mac",
  Linux: "Linux",
};
const BROWSERS = { "Edg/": "Edge", "Chrome/": "Chrome", "Safari/": "Safari", "Firefox/": "Firefox" };

function deviceName(): string {
  const named = (table: Record<string, string>) =>
    Object.entries(table).find(([mark]) => navigator.userAgent.includes(mark))?.[1];
  const browser = mode() === "android" ? "澄枢 App" : named(BROWSERS);
  return [named(SYSTEMS) ?? "设备", browser].filter(Boolean).join(" · ");
}

function enrolledHere(): boolean {
  if (mode() === "android") return Boolean(tell("biometricEnrolled"));
  return mode() === "webauthn" && madeHere.get() !== "";
}

type WithTextId = { id: string; type: "public-key" };
const withBytes = (known: WithTextId[] = []) => known.map((one) => ({ ...one, id: bytesOf(one.id) }));

async function makePasskey(): Promise<unknown> {
  const { publicKey } = (await ask("/webauthn/register/begin", "POST")) as {
    publicKey: PublicKeyCredentialCreationOptionsJSON;
  };
  const { challenge, user, excludeCredentials } = publicKey;
  const credential = await navigator.credentials.create({
    publicKey: {
      ...(publicKey as object as PublicKeyCredentialCreationOptions),
      challenge: bytesOf(challenge),
      user: { ...user, id: bytesOf(user.id) },
      excludeCredentials: withBytes(excludeCredentials as WithTextId[]),
    },
  });
  const { id, response } = credential as PublicKeyCredential;
  const { clientDataJSON, attestationObject } = response as AuthenticatorAttestationResponse;
  const reply = await ask("/webauthn/register/finish", "POST", {
    id,
    clientDataJSON: textOf(clientDataJSON),
    attestationObject: textOf(attestationObject),
    name: deviceName(),
  });
  madeHere.set(fit({ id: "" }, reply).id);
  return reply;
}

async function usePasskey(): Promise<unknown> {
  const { publicKey } = (await ask("/webauthn/login/begin", "POST")) as {
    publicKey: PublicKeyCredentialRequestOptionsJSON;
  };
  const credential = await navigator.credentials.get({
    publicKey: {
      ...(publicKey as object as PublicKeyCredentialRequestOptions),
      challenge: bytesOf(publicKey.challenge),
      allowCredentials: withBytes(publicKey.allowCredentials as WithTextId[]),
    },
  });
  const { id, response } = credential as PublicKeyCredential;
  const { clientDataJSON, authenticatorData, signature } = response as AuthenticatorAssertionResponse;
  return ask("/webauthn/login/finish", "POST", {
    id,
    clientDataJSON: textOf(clientDataJSON),
    authenticatorData: textOf(authenticatorData),
    signature: textOf(signature),
  });
}

async function enrollApp(): Promise<unknown> {
  const reply = await ask("/device-token", "POST", { name: deviceName() });
  const { token, id } = fit({ token: "", id: "" }, reply);
  try {
    await prompt("biometricEnroll", token, id);
  } catch (failure) {
    // Nobody holds this token, so nobody shall be let in by it.
    await revoke("token", id).catch(() => {});
    throw failure;
  }
  return reply;
}

const revoke = (kind: MeansKind, id: string): Promise<unknown> =>
  ask(`/${kind === "token" ? "device-token" : "webauthn"}/${encodeURIComponent(id)}`, "DELETE");

const UNSUPPORTED = "这台设备不支持指纹 / 面容登录";
const unsupported = async (): Promise<never> => {
  throw new Error(UNSUPPORTED);
};

const FAILURES: Record<string, string> = {
  NotAllowedError: "已取消或超时",
  AbortError: "已取消或超时",
  InvalidStateError: "这台设备已经登记过了",
  NotSupportedError: "这台设备不支持指纹 / 面容",
  SecurityError: "当前地址不能用指纹登录（要 https 或本机地址）",
};

const localCredId = (): string => madeHere.get();
const androidTokenId = (): string => tell<string>("biometricTokenId") || "";

const isHere = (kind: MeansKind, id: string): boolean =>
  id !== "" && id === (kind === "token" ? androidTokenId() : localCredId());

function forgetHere(kind: MeansKind): void {
  if (kind === "token") tell("biometricClear");
  else madeHere.clear();
}

export const QZBio = {
  mode,
  platformAvailable,
  deviceName,
  enrolledHere,
  enableHere: () => ({ android: enrollApp, webauthn: makePasskey, none: unsupported })[mode()](),

  async disableHere(): Promise<void> {
    const isApp = mode() === "android";
    const id = isApp ? androidTokenId() : localCredId();
    forgetHere(isApp ? "token" : "cred");
    if (!id) return;
    await revoke(isApp ? "token" : "cred", id).catch((failure: Failure) => {
      if (!isApp && failure.status !== 404) throw failure;
    });
  },

  async login(): Promise<void> {
    if (mode() === "none") await unsupported();
    else if (mode() === "webauthn") await usePasskey();
    else await ask("/device-token/login", "POST", { token: await prompt("biometricLogin") });
  },

  /** Every means there is. A device whose own was taken away elsewhere learns of it here. */
  async list(): Promise<SignInMeans> {
    const reply = (await ask("", "GET")) as Partial<SignInMeans>;
    const means = fit(SIGN_IN_MEANS, reply);
    const gone = (known: unknown, id: string) =>
      Array.isArray(known) && id !== "" && !known.some((one) => one?.id === id);
    if (gone(reply.credentials, localCredId())) forgetHere("cred");
    if (gone(reply.device_tokens, androidTokenId())) forgetHere("token");
    return means;
  },

  async remove(kind: MeansKind, id: string): Promise<unknown> {
    const reply = await revoke(kind, id);
    if (isHere(kind, id)) forgetHere(kind);
    return reply;
  },

  isHere,
  localCredId,
  androidTokenId,

  friendlyError(failure: unknown): string {
    const { name = "", message = "" } = (failure ?? {}) as Partial<Error>;
    return (Object.hasOwn(FAILURES, name) && FAILURES[name]) || message || String(failure);
  },

  quickStatus(): string {
    if (mode() === "none") return "此设备不支持";
    return enrolledHere() ? "本设备已启用" : "未启用";
  },
};
