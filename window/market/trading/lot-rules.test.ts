/*
 * Runs typed lots through the parser, then checks both the complaint about each and the lot that
 * is offered instead.
 */
import { expect, test } from "vitest";
import { setLang } from "../../../shared/i18n/t.ts";
import { typedLot } from "../../base/typed-lot.ts";
import { lotProblem, mendedLot } from "./lot-rules.ts";

// The expected texts are Indonesian, with a decimal comma.
setLang("id");
/**
 * The least lot is two steps, so 0.01 fails for its size and not for its step.
 */
const RULES = { volume_min: 0.02, volume_max: 100, volume_step: 0.01 };

test.each([
  ["0,07", undefined, "0.07", undefined],
  ["1.00", undefined, "1", undefined],
  ["2", "Melebihi batas 1,00 lot per order di Pengaturan.", "2", undefined],
  ["0,055", "Lot harus kelipatan 0,01.", "0.05", "Lot diubah ke 0,05: harus kelipatan 0,01."],
  ["150", "Lot paling besar untuk simbol ini 100,00.", "100", "Lot diubah ke 100, lot paling besar untuk simbol ini."],
  ["0.01", "Lot paling kecil untuk simbol ini 0,02.", "0.02", "Lot diubah ke 0,02, lot paling kecil untuk simbol ini."],
])("%s", (typed, problem, text, said) => {
  // The cap of 1 is broken by "150" too, but the symbol's own maximum is reported first.
  const found = lotProblem(typedLot(typed, RULES), RULES, 1);
  expect([found?.text, found?.overCap === true]).toEqual([problem, typed === "2"]);
  // A lot over the cap alone, such as "2", isn't mended.
  expect(mendedLot(typedLot(typed, RULES), RULES)).toEqual({ text, said });
});

// No rules are given, as unreadable input must be refused even before the symbol's are known.
test.each(["0/1", "0;1", "0-1", "0 1", "0m1", "0·1", "0,1 (2%)", "1,2,3"])("%s is no lot", (typed) => {
  expect(lotProblem(typedLot(typed, RULES), undefined)?.text).toContain("Angka ini tidak terbaca.");
});
