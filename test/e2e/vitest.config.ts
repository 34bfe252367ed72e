import { defineConfig } from "vitest/config";

/** Each test drives the built program in a real browser, so they run one after the other. */
export default defineConfig({
  test: {
    include: ["test/e2e/**/*.e2e.ts"],
    fileParallelism: false,
    testTimeout: 30_000,
    hookTimeout: 30_000,
  },
});
