// Signing in with a finger or a face. Browsers prove it with a passkey, whose signature is checked here; the Android app
// hands back a token that it keeps behind the phone's prompt.

import { createHash, randomBytes, verify } from "node:crypto";
import type { IncomingMessage } from "node:http";
import type { SignInMeans } from "../../web/settings/biometrics";
import { account, letIn } from "../account/session";
import { ago } from "../clock";
import { onBlank } from "../controls";
import { fields, get, post, refuse, remove } from "../http";
import { known, newId } from "../lists";

/**
 * Registers passkeys and device tokens, and signs a request in with either. A passkey takes two
 * calls each time, begin and then finish: begin hands out a random challenge, finish uses it up,
 * and registration stores the public key that later logins are verified against. A device token is
 * made in one call and sent back in another to sign in. `means` is the list that the panel sees,
 * while `keys` and `tokens` hold the proof, so signing in needs an entry on both sides.
 */
const means: SignInMeans = {
  credentials: [
    {
      id: "pk-mac",
      name: "Mac · Safari",
      origin: "https://acheng.relay.example",
      created: ago({ days: 80 }),
      last_used: ago({ hours: 2 }),
    },
    { id: "pk-old", name: "", origin: "http://localhost:8420", created: ago({ days: 300 }), last_used: "" },
  ],
  device_tokens: [
    { id: "dt-phone", name: "Android · 澄枢 App", created: ago({ days: 41 }), last_used: ago({ days: 1 }) },
  ],
};
onBlank(() => Object.assign(means, { credentials: [], device_tokens: [] }));

/** What proves that somebody holds a means, by its id. */
const keys = new Map<string, { x: string; y: string }>();
/**
 * Runs from the token to the id, the other way round from `keys`, since a phone sends nothing but
 * its token. Once the entry with that id is deleted, the token leads nowhere and login refuses it.
 */
const tokens = new Map<string, string>();

get("/api/auth/biometric", () => means);

/**
 * Challenges that were handed out and haven't come back yet.
 */
const challenges = new Set<string>();

function challenge(): string {
  const text = randomBytes(32).toString("base64url");
  challenges.add(text);
  return text;
}

/** Refuses what this daemon didn't ask for, what somebody sends again, and what was meant for another address. */
function checkAsked(clientData: Buffer, type: "webauthn.create" | "webauthn.get", request: IncomingMessage) {
  const said = JSON.parse(clientData.toString()) as Record<string, string>;
  // delete() is true only if the challenge was there, so one call both checks it and uses it up,
  // and sending the same data twice fails. The type is compared first, so a mismatch there leaves
  // the challenge unspent.
  const isAsked = said.type === type && challenges.delete(said.challenge ?? "");
  // By the time the origin is compared the challenge is spent, so after a refusal here the browser
  // has to begin again.
  if (!isAsked || said.origin !== request.headers.origin) throw refuse(400, "验证没有通过，再试一次");
}

const decode = (text: string) => Buffer.from(text, "base64url");
/**
 * The number that COSE gives to ECDSA on P-256 with SHA-256.
 */
const ES256 = -7;

// Listing the known passkeys under excludeCredentials keeps an authenticator from making a second
// one for this address. ES256 is the only algorithm on offer because keyIn() and the login check
// handle no other.
post("/api/auth/biometric/webauthn/register/begin", ({ request }) => ({
  publicKey: {
    rp: { name: "澄枢" },
    user: { id: decode("owner").toString("base64url"), name: "owner", displayName: "主人" },
    challenge: challenge(),
    pubKeyCredParams: [{ type: "public-key", alg: ES256 }],
    authenticatorSelection: { authenticatorAttachment: "platform", userVerification: "required" },
    excludeCredentials: passkeysAt(request),
  },
}));

/** Those made at the address that the request came to; browsers name it only when they send something. */
const passkeysAt = ({ headers }: IncomingMessage) =>
  means.credentials
    .filter(({ id, origin }) => keys.has(id) && origin === (headers.origin ?? `http://${headers.host}`))
    .map(({ id }) => ({ type: "public-key", id }));
// The answer depends on the address: a passkey made at one origin doesn't count for a request to
// another. Nor do the entries that `means` starts with, as long as `keys` has nothing for them.
account.hasPasskey = (request) => passkeysAt(request).length > 0;

post("/api/auth/biometric/webauthn/register/finish", ({ request, body }) => {
  const sent = fields(body, { id: "", clientDataJSON: "", attestationObject: "" }, { name: "" });
  checkAsked(decode(sent.clientDataJSON), "webauthn.create", request);
  keys.set(sent.id, keyIn(decode(sent.attestationObject), decode(sent.id)));
  const { id, name } = sent;
  const made = { id, name, origin: request.headers.origin ?? "", created: ago({}), last_used: "" };
  means.credentials.push(made);
  return made;
});

/** The key follows the passkey's id. One for ES256 has its two halves always at the same places. */
function keyIn(attestation: Buffer, id: Buffer): { x: string; y: string } {
  const key = attestation.subarray(attestation.indexOf(id) + id.length);
  // Ten bytes come before x: one for the map, two each for key type, algorithm and curve, and
  // three for the head of x. So x fills bytes 10 to 41, the head of y takes 42 to 44, and y fills
  // 45 to 76. A JWK wants both in base64url.
  return { x: key.toString("base64url", 10, 42), y: key.toString("base64url", 45, 77) };
}

post("/api/auth/biometric/webauthn/login/begin", ({ request }) => ({
  publicKey: { challenge: challenge(), userVerification: "required", allowCredentials: passkeysAt(request) },
}));

post("/api/auth/biometric/webauthn/login/finish", ({ request, body }) => {
  const sent = fields(body, { id: "", clientDataJSON: "", authenticatorData: "", signature: "" });
  const clientData = decode(sent.clientDataJSON);
  checkAsked(clientData, "webauthn.get", request);
  // Deleting a passkey takes it out of the list but leaves its key in `keys`, so the id has to be
  // found in both.
  const one = known(
    means.credentials.find(({ id }) => id === sent.id && keys.has(id)),
    "这把钥匙已经停用了",
  );
  // A passkey signs the authenticator data followed by the SHA-256 of the client data. The hash
  // has to be taken over the bytes as they came; JSON parsed and written again could differ and
  // fail the check.
  const signed = Buffer.concat([
    decode(sent.authenticatorData),
    createHash("sha256").update(clientData).digest(),
  ]);
  const key = { key: { kty: "EC", crv: "P-256", ...keys.get(one.id) }, format: "jwk" } as const;
  if (!verify("sha256", signed, key, decode(sent.signature))) throw refuse(401, "验证没有通过，再试一次");
  one.last_used = ago({});
  return letIn(request);
});

post("/api/auth/biometric/device-token", ({ body }) => {
  const id = newId("dt");
  const token = randomBytes(24).toString("base64url");
  tokens.set(token, id);
  means.device_tokens.push({
    id,
    name: fields(body, { name: "" }).name,
    created: ago({}),
    last_used: "",
  });
  // The token goes out in this answer alone; the list that the panel reads carries only the id.
  return { token, id };
});

post("/api/auth/biometric/device-token/login", ({ request, body }) => {
  const id = tokens.get(fields(body, { token: "" }).token);
  const one = means.device_tokens.find((means) => means.id === id);
  if (!one) throw refuse(401, "这台手机的指纹登录已经停用了");
  one.last_used = ago({});
  return letIn(request);
});

for (const [path, list] of [
  ["webauthn", "credentials"],
  ["device-token", "device_tokens"],
] as const)
  remove(`/api/auth/biometric/${path}/:id`, ({ params }) => {
    const one = known(
      means[list].find(({ id }) => id === params.id),
      "这台设备已经不在名单里了",
    );
    // The cast is for the type checker: the two lists hold different types, but `one` was found in
    // this same list.
    means[list].splice(means[list].indexOf(one as never), 1);
  });
