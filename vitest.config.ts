import { defineConfig } from "vitest/config";

export default defineConfig({
  test: {
    include: ["{core,desktop,main,shared,shim,window,sim,test}/**/*.test.{ts,tsx}"],
    globalSetup: "scripts/test-run.mjs",
    // A report carries its style sheet as text.
    css: { include: [/\?raw$/] },
    testTimeout: 20_000,
    hookTimeout: 30_000,
  },
});
