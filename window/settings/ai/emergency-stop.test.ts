/*
 * Checks that only a chat AI's pause is said to end when its user writes to it again.
 */
import { expect, test } from "vitest";
import { pausedText } from "./emergency-stop.tsx";

test.each([
  ["chat", "sampai Anda menulis lagi kepadanya atau sesinya berakhir"],
  ["mcp:Rook", "sendiri sampai sesinya berakhir"],
])("a pause of %j tells for how long that AI can end it", (ai, told) => {
  expect(pausedText({ by: "ai", ais: [ai], reason: "lunch", at: "" })).toContain(told);
});
