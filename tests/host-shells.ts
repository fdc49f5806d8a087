// Stand-ins for the two programs that may carry the panel. Each is put into the page before the page loads, answers
// as the test says, and writes down what the panel asked of it:
//
//   const app = await insideAndroidApp(page, { answers: { permissionState: '{"CAMERA":true}' } });
//   await page.goto("/#/me");
//   await expect.poll(() => app.calls).toContainEqual(["statusBar", "#ffffff", true]);
//   await app.event("qz-share-in");

import type { Page } from "@playwright/test";
import type { AndroidApp, DesktopShell, host } from "../web/core/device/host";

type Injected = Partial<typeof host> & { __qzFloatNode?: boolean; QZ_LOGIN_FETCH_TIMEOUT_MS?: number };
type DesktopAbilities = { [K in keyof DesktopShell]?: boolean };

/** What the shells tell the panel, besides answering it: window events and functions of the page. */
type HostEvent =
  | "qz-desktop-float"
  | "qz-desktop-update"
  | "qz-share-in"
  | "qz-location-state"
  | "qz-a11y-state"
  | "qz-float-state";
type Callback =
  | "qzCloseAsk"
  | "qzCloseActionSync"
  | "organizationShellOpen"
  | "__qzShareDone"
  | "__qzBioResult"
  | "__qzPermResult"
  | "__qzCaptureResult";

/** A host as the test holds it. */
export class FakeHost {
  /** What the panel called, oldest first: the name of the function, then the arguments. */
  readonly calls: unknown[][] = [];

  constructor(private readonly page: Page) {}

  /** Puts values on the window, as hosts do whenever something has changed, and then sends an event. */
  async event(name: HostEvent, values: Injected = {}): Promise<void> {
    await this.page.evaluate(
      ([type, injected]) => {
        Object.assign(window, injected);
        dispatchEvent(new Event(type));
      },
      [name, values] as const,
    );
  }

  /** Calls a function of the page, as hosts do to ask or to answer later. */
  async callPage(name: Callback, ...args: unknown[]): Promise<unknown> {
    return this.page.evaluate(
      ([fn, values]) =>
        (window as unknown as Record<string, (...args: unknown[]) => unknown>)[fn]!(...values),
      [name, args] as const,
    );
  }
}

const DESKTOP_ABILITIES = { updateUI: true, repairUI: true, localFloat: true, officeWindow: true };

interface DesktopOptions {
  can?: DesktopAbilities;
  injected?: Injected;
}

/**
 * The desktop shell, with all its abilities unless the test takes some away. It keeps the floating window's setting
 * and answers questions about it. An organization's office opens in a window of its own, and what that one wants opened
 * in the main window reaches this page.
 */
export async function insideDesktopShell(page: Page, options: DesktopOptions = {}): Promise<FakeHost> {
  const shell = new FakeHost(page);
  const offices = new Map<string, Page>();
  const actions: Record<string, (details: string) => Promise<unknown>> = {
    async "open-office-window"(details) {
      const { org } = JSON.parse(details) as { org: string };
      const open = offices.get(org);
      if (open && !open.isClosed()) return open.bringToFront();
      const office = await page.context().newPage();
      offices.set(org, office);
      await desktopWindow(office, options, called);
      return office.goto(new URL(`/?org_office=${encodeURIComponent(org)}`, page.url()).href);
    },
    async "open-main"(details) {
      await page.bringToFront();
      return shell.callPage("organizationShellOpen", JSON.parse(details));
    },
  };
  const called = (...call: unknown[]) => {
    shell.calls.push(call);
    const [, verb = "", details = ""] = /^([\w-]+):(.*)$/s.exec(String(call[1])) ?? [];
    actions[verb]?.(details);
  };
  await desktopWindow(page, options, called);
  return shell;
}

/** Puts the shell's one function around a page. */
async function desktopWindow(
  page: Page,
  { can = {}, injected = {} }: DesktopOptions,
  called: (...call: unknown[]) => void,
): Promise<void> {
  await page.exposeFunction("__hostCall", called);
  await page.addInitScript(
    ([abilities, values]) => {
      const page = window as unknown as typeof host & { __hostCall(...call: unknown[]): void };
      Object.assign(page, { __qzCloseAction: "ask" }, values);
      const qzDesktop = (action: string) => {
        page.__hostCall("qzDesktop", action);
        if (!action.startsWith("float-pref:")) return;
        if (action !== "float-pref:get") page.__qzDesktopFloat = action === "float-pref:on";
        setTimeout(() => dispatchEvent(new Event("qz-desktop-float")));
      };
      page.qzDesktop = Object.assign(qzDesktop, abilities);
    },
    [{ ...DESKTOP_ABILITIES, ...can }, injected] as const,
  );
}

type Method = keyof AndroidApp;
type Answers = { [M in Method]?: ReturnType<NonNullable<AndroidApp[M]>> };

/** Every method of the app, with what it answers when the test says nothing else. */
const ANDROID_ANSWERS: { [M in Method]-?: Answers[M] } = {
  openInApp: undefined,
  openUrl: undefined,
  copyText: true,
  statusBar: undefined,
  bubbleTouch: undefined,
  download: undefined,
  shareLongImage: undefined,
  shareInTake: "[]",
  shareInDone: undefined,
  biometricAvailable: true,
  biometricEnrolled: false,
  biometricTokenId: "",
  biometricEnroll: undefined,
  biometricLogin: undefined,
  biometricClear: undefined,
  floatPref: "0",
  setFloatPref: undefined,
  requestPermissions: undefined,
  permissionState: "{}",
  locationState: '{"allowed":false,"fine":false,"coarse":false}',
  setLocationAllowed: undefined,
  a11yState: '{"enabled":false,"sdk":34}',
  openA11ySettings: undefined,
  startAdbPairing: undefined,
  ingestNow: undefined,
  captureToken: undefined,
  openAppSettings: undefined,
  openStatus: undefined,
  profileName: "",
  appVersion: "1.0.0",
  connectCenter: undefined,
};

/**
 * The Android app with every method it can have. `lacks` names those that an older app doesn't have; `injected` holds
 * what the app puts on the window, such as `__qzFloatNode`, or `QZ_API_BASE` in node mode.
 */
export async function insideAndroidApp(
  page: Page,
  {
    answers = {},
    lacks = [],
    injected = {},
  }: { answers?: Answers; lacks?: Method[]; injected?: Injected } = {},
): Promise<FakeHost> {
  const app = new FakeHost(page);
  const methods = Object.entries({ ...ANDROID_ANSWERS, ...answers }).filter(
    ([name]) => !lacks.includes(name as Method),
  );
  await page.exposeFunction("__hostCall", (...call: unknown[]) => void app.calls.push(call));
  await page.addInitScript(
    ([table, values]) => {
      const page = window as unknown as typeof host & { __hostCall(...call: unknown[]): void };
      const method = ([name, answer]: [string, unknown]) => [
        name,
        (...args: unknown[]) => {
          page.__hostCall(name, ...args);
          return answer;
        },
      ];
      page.QuazelLocal = Object.fromEntries(table.map(method));
      const qzDesktop = (action: string) => page.__hostCall("qzDesktop", action);
      page.qzDesktop = Object.assign(qzDesktop, { updateUI: true });
      Object.assign(page, { __qzDesktopUpdate: { platform: "android" } }, values);
    },
    [methods, injected] as const,
  );
  return app;
}
