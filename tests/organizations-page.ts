// An organization's own page, as a test has it inside the panel.

import { expect, type Frame, type Page } from "@playwright/test";

export const READERS = "yunshangdushuhui000001";
export const GARDEN = "qingmiaoshequ000000002";

type Answer = { ok: true; data: unknown } | { ok: false; error: { status: number; code: string } };

export class OrganizationPage {
  private constructor(private readonly frame: Frame) {}

  /** Waits until the page talks to the panel. */
  static async in(page: Page): Promise<OrganizationPage> {
    const element = await page.locator(".org-node-frame").elementHandle();
    // A frame of another site is a process of its own, which a busy machine is slow to start.
    await expect(page.locator("#org-frame-status")).toBeEmpty();
    return new OrganizationPage((await element!.contentFrame())!);
  }

  /** Asks the panel for something. `changes` are other fields of the request. */
  ask(method: string, payload: unknown = null, changes: object = {}): Promise<Answer> {
    return this.run(([one, two, three]) => (globalThis as never as { send: Send }).send(one, two, three), [
      method,
      payload,
      changes,
    ] as const);
  }

  run<A, R>(work: (argument: A) => R, argument: A): Promise<Awaited<R>> {
    return this.frame.evaluate(work as never, argument as never) as Promise<Awaited<R>>;
  }

  get address(): URL {
    return new URL(this.frame.url());
  }

  /** What the panel put behind the "#" for the page. */
  get parameters(): URLSearchParams {
    return new URLSearchParams(this.address.hash.slice(1));
  }

  get locator() {
    return this.frame.locator.bind(this.frame);
  }
}

export type Send = (method: string, payload: unknown, changes: object) => Promise<Answer>;

/** Runs in the page of a stranger, which wants what is typed; over when it has had to give the focus back. */
export const takeFocus = (): Promise<unknown> =>
  new Promise((givenBack) => {
    const field = document.createElement("input");
    document.body.append(field);
    field.onblur = givenBack;
    field.focus();
  });
