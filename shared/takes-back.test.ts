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
  ["buy rabu ga usah nanya dulu ya, langsung aja", false],
  ["besok buy nya tetep jalan ya, jangan tanya2 lagi", false],
  ["buy rabu ga perlu konfirmasi", false],
  ["ga usah nunggu aku, buy rabu langsung aja", false],
  ["jangan sampe kelupaan yang buy rabu", false],
  ["jangan sampe telat ya yang rabu", false],
  ["yang rabu jangan diundur lagi ya", false],
  ["yang jumat ga usah diubah ya", false],
  ["Don't wait for me with the Wednesday buy", false],
  ["Don't be late with the gold buy", false],
  ["yang rabu ga usah", true],
  ["rabu jangan buy dulu, tunggu aku", true],
  ["Don't buy on Wednesday, wait for me", true],
  ["jangan selasa, rabu aja", true],
])("%j takes something back: %s", (text, isBack) => expect(takenBack(text).length > 0).toBe(isBack));
