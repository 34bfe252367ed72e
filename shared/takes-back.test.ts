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
  ["jam 10 ga usah dicek deh", true],
  ["besok ga usah cek", true],
  ["No need to check at 9", true],
  ["Jangan panjang-panjang jawabnya", false],
  ["rabu jangan buy dulu, tunggu aku", true],
  ["Don't buy on Wednesday, wait for me", true],
  ["jangan selasa, rabu aja", true],
  ["jangan hari ini", true],
  ["gak jadi hari ini", true],
  ["jangan malem ini", true],
  ["show me my positions first", false],
  ["langsung aja gak usah tanya", false],
])("%j takes something back: %s", (text, isBack) => expect(takenBack(text).length > 0).toBe(isBack));

test.each([
  ["tunggu persetujuan saya sebelum order", true],
  ["jangan kirim sebelum saya bilang ok", true],
  ["kabari saya dulu sebelum order", true],
  ["nunggu aba-aba dari gue ya", true],
  ["wait for me before you buy", true],
  ["stop dulu semuanya", true],
  ["stop it", false],
  ["hapus semua alert", false],
])("%j is about every order that would open something: %s", (text, isNamed) =>
  expect(takenBack(text).some((one) => one.isNamed && one.entries)).toBe(isNamed),
);
