// Quiet about what passes and complete about what fails; the last line counts.

import { stripVTControlCharacters } from "node:util";
import type { Reporter, TestCase, TestError, TestResult } from "@playwright/test/reporter";

const plain = (text: string) => (process.stdout.isTTY ? text : stripVTControlCharacters(text));

export default class Quiet implements Reporter {
  private passed = 0;
  private failed = 0;
  private skipped = 0;

  onTestEnd(test: TestCase, result: TestResult): void {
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
    const skipped = this.skipped ? `, ${this.skipped} skipped` : "";
    console.log(`${this.passed} passed, ${this.failed} failed${skipped}`);
  }
}
