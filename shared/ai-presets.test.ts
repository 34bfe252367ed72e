/*
 * Holds the offered presets against the same patterns that judge addresses and model names, then
 * tries those patterns at their edges.
 */
import { expect, test } from "vitest";
import { AI_PRESETS, isLocalUrl, MODEL_ID, PROVIDER_MODEL, PROVIDER_URL } from "./ai-presets.ts";

test("every preset can be saved as it is offered", () => {
  for (const { id, baseURL, model, fastModel, local } of AI_PRESETS) {
    // Some presets leave the address or models empty for the user to fill in, and the patterns
    // refuse an empty text.
    if (baseURL) expect(PROVIDER_URL.test(baseURL), id).toBe(true);
    for (const name of [model, fastModel]) if (name) expect(PROVIDER_MODEL.test(name), id).toBe(true);
    expect(isLocalUrl(baseURL), id).toBe(local === true);
  }
});

// One leading character and up to 79 more: 80 pass, 81 don't.
test.each([
  [MODEL_ID, ["claude-sonnet-5-5"], ["claude-Opus", "claude-", "claude--x"]],
  [PROVIDER_MODEL, ["openai/gpt-oss-20b", "qwen3.5:14b", "x".repeat(80)], ["-a", "", "x".repeat(81), "a b"]],
])("%s", (form, good, bad) => {
  for (const name of good) expect(form.test(name), name).toBe(true);
  for (const name of bad) expect(form.test(name), name).toBe(false);
});

test("an address on this computer is told by its host alone", () => {
  for (const url of ["http://localhost:1234/v1", "https://127.0.0.1"]) expect(isLocalUrl(url), url).toBe(true);
  // Both begin like a local address, but after the host or the port only a slash or the end may
  // follow.
  for (const url of ["http://localhost.ai.example/", "http://localhost:1234.example", ""]) {
    expect(isLocalUrl(url), url).toBe(false);
  }
});
