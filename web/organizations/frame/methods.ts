// What an organization's page can have done through the request bridge, and nothing beyond it. The panel answers by itself
// or asks the daemon; the page never names an address, a file or an organization other than its own.
// stays Chinese: what the page is told

import { host } from "../../core/device/host";
import { qzCopy } from "../../core/input/copy";
import { ApiError, api, change, isDefinite, isOffline } from "../../core/requests/daemon";
import { isRecord } from "../../core/shape";
import { saveAs } from "../../files/names";
import { LONGEST_TARGET, ORGANIZATION_TAB_RE, organizationPath } from "../records";
import { type OrgView, organizationValidateSnapshot } from "../state";
import { organizationDesktop } from "./address";
import { organizationResourceFilename } from "./file-name";
import { organizationOpenChat } from "./side-chat";
import { mountGuard, organizationSetFullscreen } from "./stop";

interface Call {
  readonly view: OrgView;
  readonly payload: Readonly<Record<string, unknown>>;
  /** After each wait: gives up when the page has gone in the meantime. Nobody hears of it then. */
  readonly stillThere: () => void;
}

const LONGEST_COPY = 16_384;
const LARGEST_AVATAR = 1024 * 1024;
/** Slow phones take their time to store a large file. */
const UNTIL_SAVED_MS = 60_000;

/** Without a code the page is told the usual one. */
const refuse = (status: number, message: string, code?: string): ApiError =>
  Object.assign(new ApiError(message), { status, data: code ? { code } : {} });

const METHODS = {
  descriptor: ({ view }: Call) => view.connection!.organization,
  session: async (call: Call) => {
    await readSnapshot(call);
    return { authenticated: true };
  },
  snapshot: readSnapshot,
  command: ({ view, payload: { request_id, kind, payload } }: Call) => {
    if (!isText(request_id, 160) || !isText(kind) || !isRecord(payload))
      throw refuse(400, "组织命令格式无效", "invalid_command");
    const send = () => change(organizationPath(view.id, "commands"), "POST", { request_id, kind, payload });
    // The page itself tells its member how that went. The same command is carried out once, so a lost answer can be had again.
    return send().catch((failure) => {
      if (isDefinite(failure)) throw failure;
      // That the computer is offline by now says nothing of the first try.
      return send().catch((again) => {
        throw isOffline(again) ? failure : again;
      });
    });
  },
  /** What follows comes after the answer. */
  close: () => ({ closed: true }),
  "resource.upload": async ({ view, payload: { bytes, name, relative_path } }: Call) => {
    const query = new URLSearchParams({ name: name as string, relative_path: relative_path as string });
    const answer = await ask(`${organizationPath(view.id, "resources/uploads")}?${query}`, RESOURCE_FAILED, {
      method: "POST",
      headers: { "Content-Type": "application/octet-stream" },
      body: bytes as ArrayBuffer,
    });
    return answer.json();
  },
  "resource.text": (call: Call) => api(resourcePath(call, "text")),
  "resource.download": async (call: Call) => {
    const path = resourcePath(call, "download");
    const answer = await ask(path, RESOURCE_FAILED);
    call.stillThere();
    const name = organizationResourceFilename(answer.headers.get("Content-Disposition"));
    if (savedByApp(path, name)) {
      answer.body?.cancel();
    } else {
      const file = await answer.blob();
      call.stillThere();
      saveAs(file, name, UNTIL_SAVED_MS);
    }
    return { downloaded: true };
  },
  "member.avatar": async ({ view, payload: { member_id, version }, stillThere }: Call) => {
    const member = asSegment(member_id, 200);
    if (!member || !isText(version) || !/^[\da-f]{32}$/.test(version))
      throw refuse(400, "无效的头像标识", "invalid");
    const answer = await ask(
      organizationPath(view.id, `members/${member}/avatar/${version}`),
      "头像读取失败",
    );
    const bytes = await answer.arrayBuffer();
    stillThere();
    if (bytes.byteLength > LARGEST_AVATAR) throw refuse(502, "头像过大");
    return { type: "image/png", bytes };
  },
  "office.window": ({ view }: Call) => {
    const desktop = organizationDesktop();
    if (view.popout || !desktop) throw refuse(409, "只有澄枢桌面版能打开独立窗口", "unsupported");
    const { name } = view.connection!.organization;
    desktop(`open-office-window:${JSON.stringify({ org: view.id, name })}`);
    return { opened: true };
  },
  "workspace.open": ({ view, payload: { tab, id } }: Call) => {
    const { qzDesktop } = host;
    if (!view.popout || typeof qzDesktop !== "function")
      throw refuse(409, "当前窗口不支持在主窗口打开", "unsupported");
    const target = id ?? "";
    const isPlace =
      isText(tab) &&
      ORGANIZATION_TAB_RE.test(tab) &&
      typeof target === "string" &&
      target.length <= LONGEST_TARGET;
    if (!isPlace) throw refuse(400, "无效的页面位置", "invalid");
    qzDesktop(`open-main:${JSON.stringify({ org: view.id, tab, id: target })}`);
    return { opened: true };
  },
  "chat.open": ({ view }: Call) => ({ opened: organizationOpenChat(view) }),
  "shell.fullscreen": ({ view, payload }: Call) => {
    if (view.popout) throw refuse(409, "独立窗口没有可收起的外壳", "unsupported");
    const fullscreen = payload.on === true;
    organizationSetFullscreen(view, fullscreen);
    return { fullscreen };
  },
  "clipboard.write": async ({ payload: { text } }: Call) => {
    if (typeof text !== "string" || text.length > LONGEST_COPY)
      throw refuse(400, "无效的复制内容", "invalid");
    // A click in the frame counts here too. Without one the page would change the clipboard behind the owner's back.
    if (navigator.userActivation?.isActive === false)
      throw refuse(409, "请点一下复制按钮再试", "no_user_activation");
    if (!(await qzCopy(text))) throw refuse(409, "复制失败，请在链接文本上选择并复制。", "copy_failed");
    return { copied: true };
  },
};

export type BridgeMethod = keyof typeof METHODS;
export const ORGANIZATION_BRIDGE_METHODS = Object.keys(METHODS) as BridgeMethod[];

/** Runs a request that the bridge has accepted. It may end after the page has gone. */
export async function organizationBridgeDispatch(
  view: OrgView,
  { method, payload }: { readonly method: BridgeMethod; readonly payload?: unknown },
): Promise<unknown> {
  const isMounted = mountGuard(view);
  const stillThere = () => {
    if (!isMounted()) throw new Error("the page has gone");
  };
  return METHODS[method]({ view, payload: isRecord(payload) ? payload : {}, stillThere });
}

async function readSnapshot({ view, stillThere }: Call): Promise<unknown> {
  const snapshot = await api(organizationPath(view.id, "snapshot"));
  stillThere();
  organizationValidateSnapshot(view, snapshot);
  return snapshot;
}

const isText = (value: unknown, longest = Number.POSITIVE_INFINITY): value is string =>
  typeof value === "string" && value !== "" && value.length <= longest;

/** An id as a segment of a path; nothing when it isn't one. "." and ".." would lead out of the organization's own. */
function asSegment(id: unknown, longest: number): string | undefined {
  if (!isText(id, longest) || id === "." || id === "..") return undefined;
  try {
    return encodeURIComponent(id);
  } catch {
    return undefined;
  }
}

function resourcePath({ view, payload }: Call, part: "text" | "download"): string {
  const [id, version] = [asSegment(payload.id, 160), asSegment(payload.version, 160)];
  if (!id || !version) throw refuse(400, "无效的资料标识");
  return organizationPath(view.id, `resources/${id}/versions/${version}/${part}`);
}

const RESOURCE_FAILED = "资料请求失败";

/** Asks the daemon for something that isn't JSON; its refusals are. `otherwise` is for those that say nothing. */
async function ask(path: string, otherwise: string, request?: RequestInit): Promise<Response> {
  const answer = await fetch(path, request);
  if (answer.ok) return answer;
  const data: unknown = await answer.json().catch(() => ({}));
  throw Object.assign(refuse(answer.status, otherwise), { data: isRecord(data) ? data : {} });
}

/** The web view of the Android app can't save files itself. */
function savedByApp(path: string, name: string): boolean {
  try {
    if (!host.QuazelLocal?.download) return false;
    host.QuazelLocal.download(path, name);
    return true;
  } catch {
    return false;
  }
}
