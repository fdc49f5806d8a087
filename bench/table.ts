// Prints the figures of each measurement as soon as it is done.

import type { TestCase, TestResult } from "@playwright/test/reporter";
import Quiet from "../tests/reporter";

export default class Table extends Quiet {
  override onTestEnd(test: TestCase, result: TestResult): void {
    console.log(`\n${test.title}`);
    for (const { type, description = "" } of result.annotations) {
      const [value, unit] = description.split(" ");
      console.log(`  ${type.padEnd(54)} ${value!.padStart(8)} ${unit}`);
    }
    super.onTestEnd(test, result);
  }

  override onEnd(): void {}
}
