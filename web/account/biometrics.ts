// Signing in with a finger or a face. In browsers that is a passkey, which holds for the address where it was made; the
// Android app keeps a token of its own behind the phone's prompt. Setting it up is settings/biometrics.ts.

import { bytesOf, textOf } from "../core/device/base64url";
import { host } from "../core/device/host";
import { stored } from "../core/stored";
import { ask } from "./request";

/** The passkey that this browser has made at this address. */
export const madeHere = stored("qz_bio_cred", "");

const prove = (path: string, body: object = {}): Promise<unknown> =>
  ask(`/api/auth/biometric${path}`, { method: "POST", body });

/** What the app answers; one that fails to answer doesn't have it. */
export function tellApp<T>(
  method: "biometricAvailable" | "biometricEnrolled" | "biometricTokenId" | "biometricClear",
) {
  try {
    return host.QuazelLocal?.[method]?.() as T | undefined;
  } catch {
    return undefined;
  }
}

const PROMPT_MS = 120_000;

/** Lets the app show the phone's prompt. It answers later, through a function on the window. */
export function promptOfApp(
  method: "biometricEnroll" | "biometricLogin",
  args: readonly string[] = [],
  ms = PROMPT_MS,
): Promise<string> {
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
      reject(new Error(CANCELLED));
    }, ms);
    host.__qzBioResult = answered;
    try {
      app[method](...args);
    } catch (failure) {
      end();
      reject(failure);
    }
  });
}

export async function signInThroughApp(ms?: number): Promise<void> {
  await prove("/device-token/login", { token: await promptOfApp("biometricLogin", [], ms) });
}

type WithTextId = { id: string; type: "public-key" };
export const withBytes = (known: WithTextId[] = []) => known.map((one) => ({ ...one, id: bytesOf(one.id) }));

export async function signInWithPasskey(): Promise<void> {
  const { publicKey } = (await prove("/webauthn/login/begin")) as {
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
  await prove("/webauthn/login/finish", {
    id,
    clientDataJSON: textOf(clientDataJSON),
    authenticatorData: textOf(authenticatorData),
    signature: textOf(signature),
  });
}

/** Also when nobody answered in time: browsers don't tell one from the other. */
export const CANCELLED = "已取消或超时";

const FAILURES: Record<string, string> = {
  NotAllowedError: CANCELLED,
  AbortError: CANCELLED,
  InvalidStateError: "这台设备已经登记过了",
  NotSupportedError: "这台设备不支持指纹 / 面容",
  SecurityError: "当前地址不能用指纹登录（要 https 或本机地址）",
  // No answer, or none that makes sense.
  TypeError: "连不上澄枢",
  SyntaxError: "连不上澄枢",
};

export function whyNoFinger(failure: unknown): string {
  const { name = "", message = "" } = (failure ?? {}) as Partial<Error>;
  return (Object.hasOwn(FAILURES, name) && FAILURES[name]) || message || String(failure);
}
