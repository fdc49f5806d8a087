// Says how far the tests are and what fails; the last line counts. In a terminal the first is one line that changes, and
// elsewhere one every minute.

import { stripVTControlCharacters } from "node:util";
import type { FullConfig, Reporter, Suite, TestCase, TestError, TestResult } from "@playwright/test/reporter";

const plain = (text: string) => (process.stdout.isTTY ? text : stripVTControlCharacters(text));

const AGAIN_MS = 60_000;

export default class Quiet implements Reporter {
  private passed = 0;
  private failed = 0;
  private skipped = 0;
  private all = 0;
  private saidAt = Date.now();

  onBegin(_config: FullConfig, suite: Suite): void {
    this.all = suite.allTests().length;
  }

  onTestEnd(test: TestCase, result: TestResult): void {
    this.count(test, result);
    const line = `${this.passed + this.failed + this.skipped} of ${this.all} tests`;
    if (process.stdout.isTTY) process.stdout.write(`\r${line}`);
    else if (Date.now() > this.saidAt + AGAIN_MS) {
      this.saidAt = Date.now();
      console.log(line);
    }
  }

  private count(test: TestCase, result: TestResult): void {
    if (result.status === "skipped") this.skipped++;
    else if (result.status === test.expectedStatus) this.passed++;
    else this.onFailure(test, result);
  }

  private onFailure(test: TestCase, result: TestResult): void {
    this.failed++;
    const [, , file, ...title] = test.titlePath();
    console.log(
      `\n✗ ${file}:${test.location.line} › ${title.join(" › ")} (${result.status}, ${result.duration} ms)`,
    );
    for (const error of result.errors) this.print(error);
    for (const { name, path } of result.attachments) if (path) console.log(`  ${name}: ${path}`);
  }

  /** Something failed outside of every test, such as a file that can't be read. */
  onError(error: TestError): void {
    this.failed++;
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
    const skipped = this.skipped ? `, ${this.skipped} skipped` : "";
    console.log(`${this.passed} passed, ${this.failed} failed${skipped}`);
  }
}
