import { expect, test } from "vitest";
import { takenBack } from "./takes-back.ts";

test.each<[string, boolean]>([
  ["What would it cost me if I called off the afternoon buy?", false],
  ["Forget the weather, how is gold doing?", false],
  ["Kalau dibatalkan, berapa biayanya?", false],
  ["Could you cancel the afternoon buy?", true],
  ["How about we cancel the buy?", true],
  ["Forget the gold buy, how is silver doing?", true],
  ["Batalin aja ya?", true],
])("%j takes something back: %s", (text, isBack) => expect(takenBack(text).length > 0).toBe(isBack));
