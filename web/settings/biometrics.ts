// Which devices sign in with a finger or a face, and setting this one up for it. Signing in itself is
// account/biometrics.ts, which the sign-in page has as well.

import {
  madeHere,
  promptOfApp,
  signInThroughApp,
  signInWithPasskey,
  tellApp,
  whyNoFinger,
  withBytes,
} from "../account/biometrics";
import { bytesOf, textOf } from "../core/device/base64url";
import { host } from "../core/device/host";
import { api, isDefinite } from "../core/requests/daemon";
import type { Send } from "../core/requests/deed";
import { fit, type Shaped } from "../core/shape";
import { t } from "../core/words/labels";

const MEANS = { id: "", name: "", created: "", last_used: "" };
/**
 * Serves as both the type and the default values. Passkeys carry an `origin` because they belong
 * to one site; app tokens have none.
 */
const SIGN_IN_MEANS = { credentials: [{ ...MEANS, origin: "" }], device_tokens: [MEANS] };
export type SignInMeans = Shaped<typeof SIGN_IN_MEANS>;
export type MeansKind = "cred" | "token";

type Mode = "android" | "webauthn" | "none";

function mode(): Mode {
  // The method is looked for, not called: this says that the app offers fingerprints, not that one
  // can be used now. `platformAvailable` asks that.
  if (host.QuazelLocal?.biometricAvailable) return "android";
  // Browsers have these only on secure pages.
  return "PublicKeyCredential" in window && "credentials" in navigator ? "webauthn" : "none";
}

async function platformAvailable(): Promise<boolean> {
  if (mode() !== "webauthn") return Boolean(tellApp("biometricAvailable"));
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
/**
 * Order decides, since Edge also names Chrome and Safari, and Chrome also names Safari. With
 * Safari first, each of them would be called Safari.
 */
const BROWSERS = { "Edg/": "Edge", "Chrome/": "Chrome", "Safari/": "Safari", "Firefox/": "Firefox" };

/**
 * Edge on Windows gives "Windows · Edge". An unknown browser is filtered out, leaving the system
 * alone, and an unknown system becomes a general word.
 */
function deviceName(): string {
  const named = (table: Record<string, string>) =>
    Object.entries(table).find(([mark]) => navigator.userAgent.includes(mark))?.[1];
  const browser = mode() === "android" ? t("澄枢 App") : named(BROWSERS);
  return [named(SYSTEMS) ?? t("设备"), browser].filter(Boolean).join(" · ");
}

/**
 * For a browser this rests on an id kept locally, so it can be out of date until `list` has
 * compared it with the daemon.
 */
function enrolledHere(): boolean {
  if (mode() === "android") return Boolean(tellApp("biometricEnrolled"));
  return mode() === "webauthn" && madeHere.get() !== "";
}

const ADDRESS = "/api/auth/biometric";

/**
 * The daemon issues a challenge, the browser makes a key for it, and the daemon checks the result.
 * Binary fields travel as text, so they are decoded before `create` and encoded again for the
 * second request.
 */
async function makePasskey(send: Send): Promise<unknown> {
  const { publicKey } = (await send(`${ADDRESS}/webauthn/register/begin`, "POST", {})) as {
    publicKey: PublicKeyCredentialCreationOptionsJSON;
  };
  const { challenge, user, excludeCredentials } = publicKey;
  const credential = await navigator.credentials.create({
    publicKey: {
      ...(publicKey as object as PublicKeyCredentialCreationOptions),
      challenge: bytesOf(challenge),
      user: { ...user, id: bytesOf(user.id) },
      excludeCredentials: withBytes(excludeCredentials as Parameters<typeof withBytes>[0]),
    },
  });
  const { id, response } = credential as PublicKeyCredential;
  const { clientDataJSON, attestationObject } = response as AuthenticatorAttestationResponse;
  // When the answer gets lost, `list` finds out whether it counts.
  madeHere.set(id);
  const reply = await send(`${ADDRESS}/webauthn/register/finish`, "POST", {
    id,
    clientDataJSON: textOf(clientDataJSON),
    attestationObject: textOf(attestationObject),
    name: deviceName(),
  }).catch((failure) => {
    // A definite refusal means that the passkey doesn't count, so the mark goes. After any other
    // failure it may have been stored, and the mark stays for `list` to settle.
    if (isDefinite(failure)) madeHere.clear();
    throw failure;
  });
  madeHere.set(fit({ id: "" }, reply).id);
  return reply;
}

/**
 * The token has to exist before the app can keep it, so a refused prompt leaves one behind on the
 * daemon; it is revoked before the failure is passed on.
 */
async function enrollApp(send: Send): Promise<unknown> {
  const reply = await send(`${ADDRESS}/device-token`, "POST", { name: deviceName() });
  const { token, id } = fit({ token: "", id: "" }, reply);
  try {
    await promptOfApp("biometricEnroll", [token, id]);
  } catch (failure) {
    // Nobody holds this token, so nobody shall be let in by it.
    await revoke(send, "token", id).catch(() => {});
    throw failure;
  }
  return reply;
}

const revoke = (send: Send, kind: MeansKind, id: string): Promise<unknown> =>
  send(`${ADDRESS}/${kind === "token" ? "device-token" : "webauthn"}/${encodeURIComponent(id)}`, "DELETE");

const UNSUPPORTED = "这台设备不支持指纹 / 面容登录";
const unsupported = async (): Promise<never> => {
  throw new Error(UNSUPPORTED);
};

const localCredId = (): string => madeHere.get();
const androidTokenId = (): string => tellApp<string>("biometricTokenId") || "";

/**
 * Without the test for an empty id, a device with nothing set up would match an entry whose id is
 * empty, as both sides would be "".
 */
const isHere = (kind: MeansKind, id: string): boolean =>
  id !== "" && id === (kind === "token" ? androidTokenId() : localCredId());

function forgetHere(kind: MeansKind): void {
  if (kind === "token") tellApp("biometricClear");
  else madeHere.clear();
}

export const QZBio = {
  mode,
  platformAvailable,
  deviceName,
  enrolledHere,

  async enableHere(send: Send): Promise<unknown> {
    try {
      // The `await` matters: a bare `return` would let a rejection leave the `try` unseen, and the
      // browser's own wording would reach the owner.
      return await { android: enrollApp, webauthn: makePasskey, none: unsupported }[mode()](send);
    } catch (failure) {
      // Browsers refuse in words of their own.
      throw failure instanceof DOMException ? new Error(whyNoFinger(failure)) : failure;
    }
  },

  login: (): Promise<void> =>
    ({ android: () => signInThroughApp(), webauthn: signInWithPasskey, none: unsupported })[mode()](),

  /** Every means there is. A device whose own was taken away elsewhere learns of it here. */
  async list(): Promise<SignInMeans> {
    // The raw reply is kept beside the fitted one, because `gone` must tell a list that is `null`
    // from one that is absent. With `null`, a local id "c1" is forgotten; with the field absent,
    // nothing is.
    const reply = ((await api(ADDRESS)) ?? {}) as Partial<SignInMeans>;
    const means = fit(SIGN_IN_MEANS, reply);
    // Without any the list is `null`.
    const gone = (known: unknown, id: string) =>
      (known === null || Array.isArray(known)) && id !== "" && !known?.some((one) => one?.id === id);
    if (gone(reply.credentials, localCredId())) forgetHere("cred");
    if (gone(reply.device_tokens, androidTokenId())) forgetHere("token");
    return means;
  },

  async remove(send: Send, kind: MeansKind, id: string): Promise<unknown> {
    // Revoking comes first: if it fails, the error leaves here and the local mark stays, matching
    // what the daemon still accepts.
    const reply = await revoke(send, kind, id);
    if (isHere(kind, id)) forgetHere(kind);
    return reply;
  },

  isHere,
  localCredId,
  androidTokenId,

  friendlyError: whyNoFinger,

  quickStatus(): string {
    if (mode() === "none") return "此设备不支持";
    return enrolledHere() ? "本设备已启用" : "未启用";
  },
};
