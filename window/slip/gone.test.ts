/*
 * Pins down what a slip is told when the positions or orders it is about have changed since its
 * preview. Two fixed lists stand for what the broker holds now, and each row sets a partial
 * preview against them. The first table checks the wording from `goneText`, or its silence; the
 * second checks `isAllGone`, which is stricter, since one ticket still open or waiting makes it
 * false. Both tables share the lists, so a change to a ticket there shifts the meaning of many
 * rows.
 */
import { expect, test } from "vitest";
import { goneText, isAllGone } from "./gone.ts";
import type { SlipPreview } from "./preview.ts";

/**
 * Tickets 5 and 6 must stay out of both lists, because the rows use them for what is gone. `as
 * const` keeps "BUY" a literal type, which a plain string would lose.
 */
const positions = [7, 9].map(
  (ticket) => ({ ticket, type: "BUY", volume: 0.05, price_open: 190, symbol: "GBPJPY" }) as const,
);
/** The rest of the last one has not filled yet. */
const orders = [{ ticket: 8 }, { ticket: 9 }];

// An undefined third value demands silence. A bulk cancel has no ticket and names its orders in
// `steps`: of 7 and 8, the second still waits and drops out, so the text ends with #7 alone. The
// two rows with BUY 0.02 opened at 189 differ only in their deed: the automatic stop is told of
// the addition, the new level is not. A changed side is told even where the opening price is still
// 190.
test.each<[string, object, RegExp | undefined]>([
  ["a cancel of an order that has filled", { about: { action: "cancel", ticket: 7 } }, /#7 sudah terisi.*BUY 0,05/],
  ["a change of one that has filled", { about: { action: "modify_order", ticket: 7 } }, /#7 sudah terisi/],
  ["a cancel of one that has filled in part", { about: { action: "cancel", ticket: 9 } }, /#9 sudah terisi sebagian/],
  [
    "a cancel of many, one of which has filled in part",
    { about: { action: "bulk_cancel_pending" }, steps: ["order 8", "order 9"] },
    /^Order #9 sudah terisi sebagian.*tidak ikut dibatalkan\.$/,
  ],
  ["a cancel of an order that others have cancelled", { about: { action: "cancel", ticket: 6 } }, /#6 tidak ditemukan/],
  ["a cancel of an order that waits", { about: { action: "cancel", ticket: 8 } }, undefined],
  [
    "a cancel of many, one of which has filled",
    { about: { action: "bulk_cancel_pending" }, steps: ["order 7", "order 8"] },
    /Sudah terisi.*: #7\./,
  ],
  [
    "a cancel of many, one of which is neither waiting nor open",
    { about: { action: "bulk_cancel_pending" }, steps: ["order 6", "order 8"] },
    /^Tidak menunggu lagi.*: #6\.$/,
  ],
  ["a close of a position that has closed", { about: { action: "close", ticket: 8 } }, /#8/],
  ["a close of one that is open", { about: { action: "close", ticket: 7 } }, undefined],
  [
    "a close of a part that is all that is left",
    { about: { action: "close", ticket: 7 }, order: "CLOSE 0.05 of BUY 0.08 GBPJPY (ticket 7)", volume: 0.05 },
    /#7 tadi 0,08 lot, sekarang tinggal 0,05/,
  ],
  [
    "a close of a position that was turned round",
    { about: { action: "close", ticket: 7 }, order: "CLOSE 0.05 of SELL 0.05 GBPJPY (ticket 7)", volume: 0.05 },
    /#7 tadi SELL, sekarang BUY/,
  ],
  [
    "an automatic stop for a position that was added to",
    { about: { action: "auto", ticket: 7 }, order: "AUTOMATIC STOP for BUY 0.02 GBPJPY (ticket 7)", opened_at: 189 },
    /posisi #7 ditambah atau dibalik: sekarang BUY 0,05 lot/,
  ],
  [
    "a new level of one that was added to",
    { about: { action: "modify", ticket: 7 }, order: "MODIFY BUY 0.02 GBPJPY (ticket 7)", opened_at: 189 },
    undefined,
  ],
  [
    "a new level of one that was turned round",
    { about: { action: "modify", ticket: 7 }, order: "MODIFY SELL 0.02 GBPJPY (ticket 7)", opened_at: 190 },
    /posisi #7 ditambah atau dibalik: sekarang BUY/,
  ],
  [
    "a close of several that have closed",
    { about: { action: "close_many" }, held: [{ ticket: 5 }, { ticket: 6 }] },
    /tidak ditemukan/,
  ],
  [
    "a change of a grid that has closed",
    { about: { action: "grid_modify" }, grid_id: 12, steps: ["position 5", "order 6"] },
    /^Grid 12 tidak punya posisi terbuka atau order menunggu/,
  ],
  [
    "a change of one of which something is left",
    { about: { action: "grid_modify" }, grid_id: 12, steps: ["position 5", "order 8"] },
    undefined,
  ],
  ["a new order", { about: { action: "open" } }, undefined],
])("%s", (_, preview, text) => {
  // Rows carry just the fields their case needs, hence the cast: the compiler won't point out a
  // field that is missing here.
  const told = goneText(preview as SlipPreview, positions, orders);
  if (text) expect(told).toMatch(text);
  else expect(told).toBeUndefined();
});

// A filled order counts as still there, since ticket 7 is now an open position. Position 6 is
// gone, yet the order 8 cancelled beside it still waits, so the answer is false.
test.each<[string, object, boolean]>([
  ["a change of a position that has closed", { about: { action: "modify", ticket: 6 } }, true],
  ["a cancel of an order that has filled", { about: { action: "cancel", ticket: 7 } }, false],
  [
    "a close of several, one of which is open",
    { about: { action: "close" }, held: [{ ticket: 6 }, { ticket: 7 }] },
    false,
  ],
  [
    "one that also cancels what waits",
    { about: { action: "close" }, held: [{ ticket: 6 }], steps: ["order 8"] },
    false,
  ],
])("whether nothing is left to ask about: %s", (_, preview, isAll) => {
  expect(isAllGone(preview as SlipPreview, positions, orders)).toBe(isAll);
});
