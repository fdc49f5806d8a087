// The two programs that may carry the panel: the desktop shell and the Android app. Each adds its own objects to
// the page. Every use tests for the very method it needs: an older host may lack it, a browser has none.

/**
 * The desktop shell's one function; what it can do is set on it as flags. Every shell knows "open-browser", which opens
 * the panel in the system's browser.
 */
export interface DesktopShell {
  (action: string): void;
  updateUI?: boolean;
  repairUI?: boolean;
  localFloat?: boolean;
  officeWindow?: boolean;
}

/** The Android app's object: synchronous methods, text in and out. */
export interface AndroidApp {
  openInApp?(address: string): void;
  openUrl?(address: string): void;
  copyText?(text: string): unknown;
  statusBar?(color: string, light: boolean): void;
  bubbleTouch?(on: boolean): void;
  download?(address: string, name: string): unknown;
  shareLongImage?(title: string): unknown;
  shareInTake?(): string;
  shareInDone?(id: string): void;
  biometricAvailable?(): unknown;
  biometricEnrolled?(): unknown;
  biometricTokenId?(): string;
  biometricEnroll?(token: string, id: string): unknown;
  biometricLogin?(): unknown;
  biometricClear?(): void;
  floatPref?(): string;
  setFloatPref?(on: boolean): unknown;
  requestPermissions?(names: string): void;
  permissionState?(name: string): string;
  locationState?(): string;
  setLocationAllowed?(on: boolean): void;
  a11yState?(): string;
  openA11ySettings?(restricted: boolean): void;
  startAdbPairing?(): unknown;
  ingestNow?(): unknown;
  captureToken?(request: string): unknown;
  openAppSettings?(): void;
  openStatus?(): void;
  profileName?(): string;
  appVersion?(): string;
  connectCenter?(address: string, session: string): unknown;
}

interface HostWindow {
  qzDesktop?: DesktopShell;
  QuazelLocal?: AndroidApp;
  /** The long press selects with the app's own handles and toolbar. */
  __qzNativeSel?: boolean;
  /** The app runs the panel on the phone while another device answers. */
  QZ_API_BASE?: string;
  /** Forces the channel of the main chat's push stream. */
  QZ_STREAM?: "ws" | "sse" | "off";
  /** Where the app answers about fingers and faces, while it is asked. */
  __qzBioResult?: (ok: boolean, payload?: string) => void;
  __qzDesktopUpdate?: unknown;
  __qzDesktopFloat?: unknown;
  __qzCloseAction?: string;
  __qzLogo?: string;
}

/** What the host put on the window; read at each use, since hosts may add things late. */
export const host = globalThis as unknown as HostWindow;

/** Opens another site the Android app's own way, since that has no windows; false where there is no such way. */
export function openByApp(address: string): boolean {
  const app = host.QuazelLocal;
  const open = app?.openInApp ?? app?.openUrl;
  open?.call(app, address);
  return open !== undefined;
}
