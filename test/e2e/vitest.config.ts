import { availableParallelism } from "node:os";
import { defineConfig } from "vitest/config";
import { BaseSequencer, type TestSpecification } from "vitest/node";

/** By themselves, the largest files come first. These take long though they are small: at the end, all others would wait for them. */
const LONG = /\b(day|routines)\.e2e\.ts$/;

class LongestFirst extends BaseSequencer {
  override async sort(files: TestSpecification[]): Promise<TestSpecification[]> {
    const sorted = await super.sort(files);
    const isLong = ({ moduleId }: TestSpecification) => LONG.test(moduleId);
    return [...sorted.filter(isLong), ...sorted.filter((file) => !isLong(file))];
  }
}

/** Each test drives the built program in a real browser, which keeps up to two processors busy. */
export default defineConfig({
  test: {
    // What the files share in their imports keeps nothing of a test.
    isolate: false,
    include: ["test/e2e/**/*.e2e.ts"],
    maxWorkers: Math.max(1, Math.round(availableParallelism() * 0.6)),
    sequence: { sequencer: LongestFirst },
    globalSetup: "scripts/test-run.mjs",
    // A report carries its style sheet as text.
    css: { include: [/\?raw$/] },
    // As long as a locator waits: a busy machine is slow, not wrong.
    expect: { poll: { timeout: 20_000 } },
    // A second try is for a machine that stood still for a moment; what is wrong fails twice.
    retry: process.env.CI ? 1 : 0,
    testTimeout: 120_000,
    hookTimeout: 30_000,
  },
});
