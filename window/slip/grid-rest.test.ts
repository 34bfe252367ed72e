/*
 * Checks what a slip tells of the rest of a grid once its named positions are closed.
 */
import { expect, test } from "vitest";
import { gridRestTexts } from "./grid-rest.tsx";

test("orders that have filled since the preview are told as open, and no more as waiting", () => {
  const steps = ["position 7"];
  const waiting = "2 order grid ini tetap menunggu dan masih bisa membuka posisi.";
  expect(gridRestTexts({ steps }, { positions: [{ ticket: 7 }], waiting: 2 })).toEqual([waiting]);
  // Of 7, 8 and 9, the steps close 7, leaving two.
  expect(gridRestTexts({ steps }, { positions: [7, 8, 9].map((ticket) => ({ ticket })), waiting: 0 })).toEqual([
    "2 posisi lain tetap terbuka.",
  ]);
});
