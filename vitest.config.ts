import { defineConfig } from "vitest/config";

export default defineConfig({
  test: {
    globalSetup: "scripts/test-run.mjs",
    // A report carries its style sheet as text.
    css: { include: [/\?raw$/] },
    // A busy machine is slow, not wrong.
    expect: { poll: { timeout: 10_000 } },
    // A second try is for a machine that stood still for a moment; what is wrong fails twice.
    retry: process.env.CI ? 1 : 0,
    testTimeout: 20_000,
    hookTimeout: 30_000,
    include: ["{core,desktop,main,shared,shim,window,sim,test}/**/*.test.{ts,tsx}"],
    isolate: false,
    setupFiles: "test/as-new.ts",
    // It looks only once whether there is a window.
    server: { deps: { inline: [/@tanstack/] } },
  },
});
