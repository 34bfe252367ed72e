/*
 * Checks the lot and its explanation together, laying each row's changes over one usual input.
 */
import { expect, test } from "vitest";
import { type SizingInput, sizeLot, sizeNote } from "./size.ts";

const risk = (percent: number) => ({ sizing: { mode: "risk", percent } }) as const;
const lot = (lot: number) => ({ sizing: { mode: "lot", lot } }) as const;
/**
 * At 1% risk this puts 100 at stake, and 100 / 250 per lot gives the 0.4 of the first row.
 */
const USUAL = { equity: 10_000, lossPerLot: 250, step: 0.01, min: 0.01, max: 100, lotLimit: 1 };

// A fixed lot of 0.015 comes down to the 0.01 step, and a money cap of 1 doesn't cut it, though it
// would lose 2.5.
test.each<[Partial<SizingInput> & Pick<SizingInput, "sizing">, number | undefined, string]>([
  [risk(1), 0.4, ""],
  [{ ...risk(1), lotLimit: 0.3 }, 0.3, "Risiko 1% meminta 0,4 lot; dipotong batas lot akun 0,3."],
  [{ ...risk(2), moneyCap: 50 }, 0.2, "Risiko 2% meminta 0,8 lot; dipotong batas risiko per order."],
  [{ ...risk(1), equity: 100 }, 0.01, "Dipakai lot terkecil simbol; risiko sebenarnya 2,5% dari ekuitas, bukan 1%."],
  [{ ...risk(1), min: 2 }, undefined, "Batas lot akun (1) di bawah lot terkecil simbol ini (2)."],
  [
    { ...risk(1), lossPerLot: Number.NaN },
    undefined,
    "Broker belum memberi nilai per poin simbol ini, jadi lot tidak bisa dihitung.",
  ],
  [{ ...lot(0.015), moneyCap: 1 }, 0.01, ""],
  [lot(3), 1, "Lot dipotong dari 3 karena batas lot akun 1."],
  [{ ...lot(3), min: 2 }, undefined, "Batas lot akun (1) di bawah lot terkecil simbol ini (2)."],
  [{ ...lot(0.01), min: 0.1 }, undefined, "Lot 0,01 di bawah lot terkecil simbol ini (0,1)."],
])("%j gives %s lot", (input, lot, words) => {
  const sized = sizeLot({ ...USUAL, ...input });
  // The 2.5 is the real risk in percent for the row with equity 100: 0.01 lot loses 2.5 there.
  // Other rows get it too, but their words don't show it.
  expect("problem" in sized ? [undefined, sized.problem] : [sized.lot, sizeNote(sized, input.sizing, 2.5)]).toEqual([
    lot,
    words,
  ]);
});
