/*
 * Checks when an edited draft of a saved provider gives a form that can be sent, mainly whether
 * its stored key still counts.
 */
import { expect, test } from "vitest";
import type { AiProviderView } from "../../../shared/chat.ts";
import { draftOf, formOf } from "./provider-draft.ts";

const saved: AiProviderView = {
  ...{ kind: "custom", preset: "other", protocol: "anthropic", tools: "all", encryption: true },
  ...{ baseURL: "https://a.example/v1", model: "m", fastModel: "m", priceIn: 0, priceOut: 0 },
  key: { present: true, last4: "abcd" },
};

// Another path keeps the server and so the key; another port or host needs a typed key, and
// localhost needs none.
test.each([
  [{ baseURL: "https://a.example/v2" }, true],
  [{ baseURL: "https://a.example:8443/v1" }, false],
  [{ baseURL: "https://b.example/v1" }, false],
  [{ baseURL: "https://b.example/v1", key: "new" }, true],
  [{ baseURL: "http://localhost:1234" }, true],
  [{ priceIn: "0,5" }, true],
  [{ priceIn: "five" }, false],
  [{ priceOut: "1001" }, false],
])("%j can be saved: %s", (fields, ready) => {
  expect(formOf({ ...draftOf(saved), ...fields }, saved) !== undefined).toBe(ready);
});
