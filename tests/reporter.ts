// Says how far the tests are and what fails; the last line counts, and those before it name what passed only when it was run
// again. In a terminal the first is one line that changes, and elsewhere one every minute.

import { stripVTControlCharacters } from "node:util";
import type { FullConfig, Reporter, Suite, TestCase, TestError, TestResult } from "@playwright/test/reporter";

const plain = (text: string) => (process.stdout.isTTY ? text : stripVTControlCharacters(text));

const AGAIN_MS = 60_000;

/** Where it stands, and what it is called. */
function nameOf(test: TestCase): string {
  const [, , file, ...title] = test.titlePath();
  return `${file}:${test.location.line} › ${title.join(" › ")}`;
}

export default class Quiet implements Reporter {
  private tests: TestCase[] = [];
  private run = 0;
  private errors = 0;
  private saidAt = Date.now();

  onBegin(_config: FullConfig, suite: Suite): void {
    this.tests = suite.allTests();
  }

  onTestEnd(test: TestCase, result: TestResult): void {
    if (result.status !== "skipped" && result.status !== test.expectedStatus) this.onFailure(test, result);
    if (result.retry === 0) this.run++;
    const line = `${this.run} of ${this.tests.length} tests`;
    if (process.stdout.isTTY) process.stdout.write(`\r${line}`);
    else if (Date.now() > this.saidAt + AGAIN_MS) {
      this.saidAt = Date.now();
      console.log(line);
    }
  }

  private onFailure(test: TestCase, { status, duration, retry, errors, attachments }: TestResult): void {
    console.log(`\n✗ ${nameOf(test)} (${status}${retry ? " again" : ""}, ${duration} ms)`);
    for (const error of errors) this.print(error);
    for (const { name, path } of attachments) if (path) console.log(`  ${name}: ${path}`);
  }

  /** Something failed outside of every test, such as a file that can't be read. */
  onError(error: TestError): void {
    this.errors++;
    this.print(error);
  }

  private print({ message = "", value = "", stack, snippet, location }: TestError): void {
    const frames = stack
      ?.split("\n")
      .filter((line) => /^\s+at /.test(line) && !line.includes("node_modules"));
    const place = frames?.length ? frames.join("\n") : location && `    at ${location.file}:${location.line}`;
    console.log(plain([message || value, snippet, place].filter(Boolean).join("\n\n")));
  }

  onStdOut(text: string | Buffer): void {
    process.stdout.write(text);
  }

  onStdErr(text: string | Buffer): void {
    process.stderr.write(text);
  }

  onEnd(): void {
    if (process.stdout.isTTY) process.stdout.write("\r\x1b[K");
    const those = (outcome: ReturnType<TestCase["outcome"]>) =>
      this.tests.filter((test) => test.outcome() === outcome);
    const shaky = those("flaky");
    if (shaky.length > 0)
      console.log("\nFailed at first, and passed alone after the others; they need mending:");
    for (const test of shaky) console.log(`  ${nameOf(test)}`);
    const passed = those("expected").length + shaky.length;
    // An error outside of every test counts where no test tells of it.
    const failed = those("unexpected").length || this.errors;
    const skipped = those("skipped").length;
    console.log(`${passed} passed, ${failed} failed${skipped ? `, ${skipped} skipped` : ""}`);
  }
}
