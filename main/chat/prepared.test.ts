/*
 * Pins down the text by which ordersNote tells the model what became of the orders it prepared.
 * Hand-made tool steps and user questions go in as a transcript, and the tests look for parts of
 * the Indonesian sentence that comes out. They cover the wording for a bundle of orders, which
 * orders stay when there are too many, and the precedence of the last question that had orders.
 */
import { expect, test } from "vitest";
import { ordersNote } from "./prepared.ts";

/**
 * The token makes it count as a prepared order; ordersNote passes over tool steps without one.
 */
const step = { kind: "tool", id: "a", name: "preview_order", input: {}, status: "ok", token: "t" } as const;

const QUESTION = { kind: "user", text: "Go on" } as const;

const stays = (ticket: number, reason = "not_profit") => ({ ticket, reason });

// In the last row two steps fail with the same error: both count in the total of 3, but the reason
// is told once.
test.each([
  [{ sent: [{ ticket: 1 }, { ticket: 2 }], skipped: [] }, "terkirim ke broker"],
  [
    { sent: [{ ticket: 1 }], skipped: [stays(2)] },
    "terkirim ke broker, 1 dari 2 berhasil, posisi #2 tidak ditutup karena tidak untung",
  ],
  [
    { sent: [], skipped: [stays(1), stays(2, "gone")] },
    "tidak terkirim, 0 dari 2 berhasil, posisi #1 tidak ditutup karena tidak untung, posisi #2 sudah tertutup sebelumnya",
  ],
  [
    { steps: [{ step: "order 1" }, ...Array(2).fill({ step: "order 2", error: "the user stopped" })] },
    'terkirim ke broker, 1 dari 3 berhasil, "the user stopped"',
  ],
])("of several that were sent as one, the model reads which didn't go, and why: %j", (result, told) => {
  const outcome = { ok: true, data: { mode: "LIVE", executed: true, fate: "sent", result } } as const;
  const sent = { ...step, preview: "CLOSE 2 positions", account: "Real:7", outcome };
  expect(ordersNote([sent])).toContain(`"CLOSE 2 positions" di akun "Real:7" ${told}.`);
});

test("of many orders, the model reads of those that are open or may be rather than of newer ones that are over", () => {
  const lost = { ok: false, error: "No answer", fate: "unknown" } as const;
  const sent = { ok: true, data: { mode: "LIVE", executed: true, fate: "sent", result: {} } } as const;
  const over = { ok: false, error: "Declined", fate: "refused" } as const;
  // Twelve orders: 1 was sent, 2 is uncertain, 4 is unanswered, and the others were refused.
  const outcomes = [over, sent, lost, over, undefined, ...Array.from({ length: 7 }, () => over)];
  const orders = outcomes.map((outcome, i) => ({ ...step, preview: `${i}`, outcome }));
  // With a question before each order, only 11 belongs to the last one and goes first. Then come
  // 2, 1 and 4 by urgency, then the newest refused ones, 10 to 7. That makes eight, listed in
  // their old order, and leaves out 0, 3, 5 and 6.
  const note = ordersNote(orders.flatMap((order) => [QUESTION, order]));
  expect(note.match(/"\d+"/g)).toEqual(["1", "2", "4", "7", "8", "9", "10", "11"].map((name) => `"${name}"`));
  expect(note).toContain("(4 lainnya tidak ditulis di sini");
});

test("what became of the orders that were asked for last is always told", () => {
  const sent = { ok: true, data: { mode: "LIVE", executed: true, fate: "sent", result: {} } } as const;
  const over = { ok: false, error: "Declined", fate: "refused" } as const;
  // Eight sent orders would fill the note by urgency alone, so the refused one gets in only
  // through its question. The question after it has no order and must not change that.
  const earlier = Array.from({ length: 8 }, () => ({ ...step, preview: "earlier", outcome: sent }));
  const latest = { ...step, preview: "latest", outcome: over };
  expect(ordersNote([...earlier, QUESTION, latest, QUESTION])).toContain('"latest" tidak terkirim: "Declined"');
});
