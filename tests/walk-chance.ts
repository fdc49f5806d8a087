// An owner who talks with everybody at once: types, attaches, sends, goes on to somebody else, deletes, tries again and reloads, by
// chance, while the daemon is late, refuses, breaks off or hangs.

import type { Locator, Page, Request } from "@playwright/test";
import type { Daemon, Overrule } from "./daemon";
import {
  type Found,
  FRIENDS,
  faultOf,
  find,
  PARTNERS,
  type Partner,
  type Thing,
  VOZUD,
} from "./walk-chance-partners";

type Trouble = Omit<Overrule, "path">;
type Troubles = Readonly<Record<string, readonly Trouble[]>>;

const refuses: Trouble = { status: 500, body: { error: "磁盘满了" } };
/** So the relay answers for it. */
const isOffline: Trouble = { status: 503, headers: { "X-Quazel-Tunnel": "offline" }, body: {} };
const proxy: Trouble = { status: 504, text: "<html>" };

/** What may become of the next message. Of several rules the last one counts first. */
const WHEN_SENT: Troubles = {
  "hears it late": [{ delay: 300 }],
  "answers late": [{ after: true, delay: 300 }],
  refuses: [refuses],
  "is offline": [isOffline],
  "refuses late": [{ ...refuses, delay: 300 }],
  "refuses what comes second": [refuses, { after: true }],
  "loses the answer": [{ after: true, cut: true }],
  "never hears it": [{ cut: true }],
  "is given up by a proxy once it has heard it": [{ after: true, ...proxy }],
  "is given up by a proxy before it hears it": [proxy],
  "goes offline once it has heard it": [{ after: true, delay: 700, ...isOffline }],
  hangs: [{ held: true, cut: true }],
  "hangs once it has heard it": [{ after: true, held: true, cut: true }],
};

/** What may go wrong when a conversation is read. */
const WHEN_READ: Troubles = {
  "is late with it": [{ delay: 300 }],
  "can't read it at first": [refuses],
  "is offline when it is read": [isOffline],
};

const QUICK_MS = 2000;

/** Whole numbers below a limit, the same for the same seed. */
export function chance(seed: number): (limit: number) => number {
  const PRIME = 2 ** 31 - 1;
  let state = ((seed + 1) * 1_000_003) % PRIME;
  return (limit) => {
    state = (state * 48_271) % PRIME;
    return Math.floor((state / PRIME) * limit);
  };
}

export class Owner {
  private partner = VOZUD;
  /** With whom they have talked last. */
  private before = PARTNERS[1]!;
  private readonly things: Thing[] = [];
  private readonly underWay = new Set<Request>();
  /** The messages that were taken, and those that were refused or got no answer. */
  private readonly taken: string[] = [];
  private readonly troubled: string[] = [];
  /** Until the panel has heard from the daemon again it sends nothing. */
  private isOffline = false;
  private readonly isOnPhone: boolean;

  constructor(
    private readonly page: Page,
    private readonly daemon: Daemon,
    private readonly below: (limit: number) => number,
    /** In plain words, for whoever reads them after a failure. */
    private readonly steps: string[],
  ) {
    this.isOnPhone = page.viewportSize()!.width < 768;
    page.on("request", (request) => {
      // Nobody reads the answer to the question whether the daemon is there.
      if (!/eventsource|health/.test(request.resourceType() + request.url())) this.underWay.add(request);
    });
    page.on("response", (answer) => {
      const request = answer.request();
      if (answer.ok()) this.learn(this.taken, request, "is taken");
      else this.learn(this.troubled, request, "is refused");
      if (answer.status() === isOffline.status) {
        this.underWay.delete(request);
        this.isOffline = true;
      } else if (this.isOffline && answer.ok() && request.url().endsWith("/health")) {
        this.isOffline = false;
        this.interrupted();
      }
    });
    page.on("requestfinished", (request) => this.underWay.delete(request));
    page.on("requestfailed", (request) => {
      this.underWay.delete(request);
      this.learn(this.troubled, request, "gets no answer");
    });
    page.on("dialog", (dialog) => {
      steps.push("  it asks first: files may be gone");
      for (const thing of this.things) if (thing.isFile) thing.isGivenUp = true;
      dialog.accept();
    });
  }

  /** What became of a message. */
  private learn(messages: string[], request: Request, fate: string): void {
    const { pathname } = new URL(request.url());
    const message = request.postData() ?? "";
    const names = this.things.filter(({ name }) => message.includes(name)).map(({ name }) => name);
    const partner = PARTNERS.find(({ sends }) => sends === pathname);
    if (!partner || names.length === 0) return;
    messages.push(message);
    this.steps.push(`  ${names.join(", ")} to ${partner.name} ${fate}`);
  }

  async begin(): Promise<void> {
    await this.page.clock.install();
    // The Vozud and the agents answer at once.
    await this.daemon.play("chat.pace", { factor: 0 });
    await this.page.goto(this.isOnPhone ? `/#/chat/${VOZUD.key}` : "/#/chat");
    await this.composer.waitFor();
  }

  /** Does one thing by chance. */
  async act(): Promise<void> {
    const { write, say, attach, send, goOn, edit, tryAgain, reload, hear } = this;
    const often = [write, say, say, say, attach, send, goOn, goOn, edit, tryAgain, hear];
    const act = this.below(25) === 0 ? reload : this.oneOf(often);
    await act.call(this);
  }

  private oneOf<T>(all: readonly T[]): T {
    return all[this.below(all.length)]!;
  }

  private get composer(): Locator {
    return this.page.getByRole("textbox", { name: this.partner.composer });
  }

  private get sending(): Locator {
    return this.page.getByRole("button", { name: "发送", exact: true });
  }

  private get again(): Locator {
    return this.page.locator(".wx-convb").getByRole("button", { name: "重试", exact: true }).first();
  }

  /** Waits for the conversation, which is read again some seconds after it couldn't be. */
  private async arrive(): Promise<void> {
    while (!(await this.composer.isVisible())) await this.page.clock.runFor(100);
  }

  /** False when it is gone before it can be pressed, as it may be while the panel is at work. */
  private async press(button: Locator, clickCount = 1): Promise<boolean> {
    if (!(await button.isVisible())) return false;
    const pressing = button.click({ clickCount, timeout: QUICK_MS });
    return pressing.then(
      () => true,
      () => false,
    );
  }

  /** On the desktop the next letter needs no click, also while the conversation is on its way. */
  private async write(): Promise<void> {
    const name = `tea${this.things.length}.`;
    this.things.push({ name, to: this.partner, isFile: false });
    this.steps.push(`types ${name} to ${this.partner.name}`);
    if (this.isOnPhone) {
      await this.arrive();
      await this.composer.focus();
    }
    await this.page.keyboard.press("Control+End");
    await this.page.keyboard.type(name);
  }

  private async say(): Promise<void> {
    await this.write();
    await this.send();
  }

  private async attach(): Promise<void> {
    const { page, partner, things } = this;
    const count = this.oneOf([1, 1, 3]);
    await this.arrive();
    // There is room for six.
    if ((await page.locator(".cimg-item").count()) > 3) return;
    const chosen = page.waitForEvent("filechooser", { timeout: 2 * QUICK_MS }).catch(() => null);
    if (this.isOnPhone) {
      const file = page.getByRole("button", { name: "文件", exact: true });
      if (!(await file.isVisible())) await this.press(page.getByTitle("图片 / 文件"));
      await this.press(file);
    } else await this.press(page.getByTitle("发送文件"));
    const chooser = await chosen;
    if (!chooser) return;
    const names = Array.from({ length: count }, (_, i) => `file${things.length + i}.pdf`);
    things.push(...names.map((name) => ({ name, to: partner, isFile: true })));
    this.steps.push(`attaches ${names.join(", ")} for ${partner.name}`);
    await chooser.setFiles(names.map((name) => ({ name, mimeType: "", buffer: Buffer.from(name) })));
    await page.locator(".cimg-item", { hasText: names.at(-1) }).waitFor();
  }

  private async send(): Promise<void> {
    await this.trouble(WHEN_SENT, "POST", this.partner.sends);
    const isByKey = this.below(3) > 0;
    if (isByKey && !this.isOnPhone) {
      this.steps.push("presses Enter");
      await this.page.keyboard.press("Enter");
    } else if (await this.press(this.sending)) this.steps.push("presses 发送");
  }

  /** Every other time all goes well. */
  private async trouble(troubles: Troubles, method: string, path: string): Promise<void> {
    const trouble = this.oneOf(Object.keys(troubles));
    if (this.below(2) === 0) return;
    this.steps.push(`  the daemon ${trouble}`);
    for (const rule of troubles[trouble]!) await this.daemon.overrule({ method, path, times: 1, ...rule });
  }

  private async goOn(): Promise<void> {
    const others = PARTNERS.filter((other) => other !== this.partner);
    const partner = this.oneOf([this.before, this.oneOf(others)]);
    await this.trouble(WHEN_READ, "GET", partner.reads);
    await this.goTo(partner);
  }

  private async goTo(partner: Partner): Promise<void> {
    this.steps.push(`goes on to ${partner.name}`);
    this.before = this.partner;
    this.partner = partner;
    if (this.isOnPhone) await this.page.getByTitle("返回").click();
    const row = `#wx-rows [data-peer="${partner.key}"]`;
    const isChosen = () =>
      this.page.evaluate(
        ([row, key]) =>
          location.hash.endsWith(`/${encodeURIComponent(key)}`) || !!document.querySelector(`${row}.on`),
        [row, partner.key] as const,
      );
    // Rows change places, and a press that begins on one and ends on another opens nothing.
    do await this.page.locator(row).click();
    while (!(await isChosen()));
  }

  /** A friend writes, and the rows of the list change places. */
  private async hear(): Promise<void> {
    const { name, key: fingerprint } = this.oneOf(FRIENDS);
    this.steps.push(`${name} writes`);
    await this.daemon.play("friends.write", { fingerprint, body: "在吗" });
  }

  /** Deletes all that stands in the composer, or its last word. */
  private async edit(): Promise<void> {
    const isAll = this.below(2) === 0;
    await this.arrive();
    if (!(await this.composer.inputValue())) return;
    await this.composer.focus();
    // All at once: what comes back into the composer meanwhile would be deleted along with it, and nobody would know. While the
    // conversation is on its way the words are in another field.
    const [before, after] = await this.composer.evaluate((field: HTMLTextAreaElement, isAll) => {
      const { value } = field;
      if (field !== document.activeElement) return [value, value] as const;
      field.setSelectionRange(isAll ? 0 : value.lastIndexOf("tea"), value.length);
      document.execCommand("delete");
      return [value, field.value] as const;
    }, isAll);
    const gone = this.things.filter(({ name }) => before.includes(name) && !after.includes(name));
    for (const thing of gone) thing.isGivenUp = true;
    this.steps.push(`deletes ${gone.map(({ name }) => name).join(", ")} for ${this.partner.name}`);
  }

  private async tryAgain(): Promise<void> {
    const clickCount = this.oneOf([1, 2]);
    if (!(await this.press(this.again, clickCount))) return;
    this.interrupted(this.partner);
    this.steps.push(`presses 重试${clickCount === 2 ? " twice" : ""} in ${this.partner.name}'s conversation`);
  }

  /** What hasn't been taken yet needn't keep its order any more. */
  private interrupted(partner?: Partner): void {
    const isTaken = ({ name }: Thing) => this.taken.some((message) => message.includes(name));
    for (const thing of this.things)
      if ((!partner || thing.to === partner) && !isTaken(thing)) thing.isInterrupted = true;
  }

  private async reload(): Promise<void> {
    this.steps.push("reloads");
    await this.trouble(WHEN_READ, "GET", this.partner.reads);
    await this.page.reload();
    this.interrupted();
    await this.page.locator("#wx-list, #m-screen").waitFor();
  }

  /** Nothing is in the way any more, and a minute passes. */
  async letGo(): Promise<void> {
    this.steps.push("all is let go");
    await this.daemon.clear();
    await this.quiet();
    for (let seconds = 0; seconds < 60; seconds += 5) await this.pass();
  }

  /** Some seconds pass, in which the panel reads everything again. */
  private async pass(): Promise<void> {
    await this.page.clock.runFor(5000);
    await this.quiet();
  }

  /** Waits until no request is under way. */
  private async quiet(): Promise<void> {
    do await this.page.evaluate(() => new Promise((done) => requestAnimationFrame(() => setTimeout(done))));
    while (this.underWay.size > 0);
  }

  /** Goes to everybody, and says what isn't as it was meant. Whatever waits there is sent first, if that is wanted. */
  async faults(isSending: boolean): Promise<string[]> {
    if (isSending) {
      this.steps.push("sends all that is left");
      this.interrupted();
    }
    const found = new Map<Partner, Found>();
    for (const partner of PARTNERS) {
      if (partner !== this.partner) await this.goTo(partner);
      await this.arrive();
      await this.quiet();
      while (isSending && (await this.sendNext())) await this.pass();
      found.set(partner, await find(this.page, partner, this.composer));
    }
    const faults = this.things.flatMap((thing) => {
      const fault = faultOf(thing, found);
      return fault ? [`${thing.name} for ${thing.to.name} ${fault}`] : [];
    });
    return [...faults, ...PARTNERS.flatMap((partner) => this.disorder(partner, found.get(partner)!))];
  }

  /** Sends one of the messages that wait here; false when there is none. */
  private async sendNext(): Promise<boolean> {
    if (await this.press(this.again)) return true;
    const files = await this.page.locator(".cimg-item").count();
    const isEmpty = files === 0 && !(await this.composer.inputValue());
    return !isEmpty && this.press(this.sending);
  }

  /** What was neither refused nor left without an answer is there in the order in which it was written. */
  private disorder(partner: Partner, { said }: Found): string[] {
    const isSmooth = ({ name, isInterrupted }: Thing) =>
      !isInterrupted &&
      this.taken.filter((message) => message.includes(name)).length === 1 &&
      !this.troubled.some((message) => message.includes(name));
    const words = this.things.filter((one) => one.to === partner && !one.isFile && isSmooth(one));
    const places = words.map(({ name }) => said.indexOf(name));
    return words.flatMap(({ name }, i) =>
      i > 0 && places[i]! < places[i - 1]! ? [`${name} was said before ${words[i - 1]!.name}`] : [],
    );
  }
}
