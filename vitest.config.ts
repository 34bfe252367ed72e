import { defineConfig } from "vitest/config";

/** Their tests leave nothing behind in a module, so that no file has to load all of them anew. */
const PURE = ["{core/analysis,core/studies,shared}/**/*.test.ts"];

export default defineConfig({
  test: {
    globalSetup: "scripts/test-run.mjs",
    // A report carries its style sheet as text.
    css: { include: [/\?raw$/] },
    // A second try is for a machine that stood still for a moment; what is wrong fails twice.
    retry: process.env.CI ? 1 : 0,
    testTimeout: 20_000,
    hookTimeout: 30_000,
    projects: [
      { extends: true, test: { name: "figures", include: PURE, isolate: false } },
      {
        extends: true,
        test: {
          name: "rooms",
          include: ["{core,desktop,main,shared,shim,window,sim,test}/**/*.test.{ts,tsx}"],
          exclude: PURE,
        },
      },
    ],
  },
});
