/*
 * Checks the words and counts that a slip shows once an order is answered: titles, broker replies,
 * steps, progress and what still waits. Most tests call the text functions directly with small
 * literal replies; those about waiting orders render the component to static markup, with the tool
 * hook replaced by fixed market data. Expected texts are Indonesian, and the one English test
 * switches the shared language and sets it back. The fixtures `steps` and `closing` are reused
 * across tests, so changing them moves several expected counts.
 */
import { createElement } from "react";
import { renderToStaticMarkup } from "react-dom/server";
import { expect, test, vi } from "vitest";
import type { Deed } from "../../shared/deed.ts";
import { setLang } from "../../shared/i18n/t.ts";
import type { BundleProgress } from "../../shared/orders.ts";
import { countEntries } from "../../shared/orders.ts";
import { because } from "../../shared/refusals/refusals.ts";
import { confirmLabel, isReadOut } from "./confirm.tsx";
import { failureText } from "./failure.ts";
import { outcomeTitle, replyText } from "./outcome.tsx";
import { bundleStepCount, type SlipPreview } from "./preview.ts";
import { progressView } from "./progress.tsx";
import { SlipSteps, stepLabel } from "./steps.tsx";
import { leftWaitingText, openedBeside, SlipStillWaiting } from "./still-waiting.tsx";

// Vitest hoists this above the imports, so the components get the replaced hook. Whatever tool is
// asked for, the answer is the same set of lists, and each caller takes the part it needs.
vi.mock("../base/data/use-tool.ts", () => ({
  useTool(_name: string, _args: object, _: number, enabled: boolean) {
    // Orders 11 and 12 are on XAUUSD and 13 on EURUSD; 12 belongs to grid 5 by its comment.
    // Positions 21 and 22 are on XAUUSD, 23 on EURUSD. The counts expected further down follow
    // from these.
    const orders = [11, 12, 13].map((ticket) => ({
      ...{ ticket, symbol: ticket === 13 ? "EURUSD" : "XAUUSD" },
      comment: ticket === 12 ? "ZUV grid 5" : "",
    }));
    const positions = [21, 22, 23].map((ticket) => ({ ticket, symbol: ticket === 23 ? "EURUSD" : "XAUUSD" }));
    const conditional_orders = [{ symbol: "XAUUSD" }, { symbol: "EURUSD" }];
    // A disabled lookup has no `data`, like one that has not been answered.
    return enabled ? { data: { orders, positions, conditional_orders, armed: [] } } : {};
  },
}));

const steps = [
  { step: "order 1", sent: true },
  { step: "order 2", sent: false, error: "refused" },
];
/**
 * One step that stands for two positions: it counts as two entries, which is why it gives "3 dari
 * 3" together with a single sent order.
 */
const closing = { step: "positions 11, 12", sent: true };

// A count is told in LIVE, or when something failed. In DRY_RUN a full success reads as validated,
// since nothing was sent. An unknown fate with nothing done gives the unsure title and no "0 dari
// 2". Where `closed` and `skipped` are plain numbers there is nothing to count, and the title is
// the general one.
test.each([
  ["LIVE", true, { order: 7 }, "Terkirim ke broker"],
  ["DRY_RUN", false, {}, "Divalidasi broker, tidak dikirim"],
  ["LIVE", false, { steps: [steps[1]] }, "0 dari 1 berhasil"],
  ["DRY_RUN", false, { steps: [steps[0]] }, "Divalidasi broker, tidak dikirim"],
  ["DRY_RUN", false, { steps }, "1 dari 2 berhasil"],
  ["DRY_RUN", false, { would_close: [{ ticket: 3 }], skipped: [{ ticket: 4 }] }, "1 dari 2 berhasil", "close"],
  ["LIVE", true, { steps: [steps[0], closing] }, "3 dari 3 berhasil", "close"],
  ["LIVE", true, { steps: [{ ...closing, closed: 1, error: "still open" }] }, "1 dari 2 berhasil", "close"],
  ["LIVE", false, { steps: [{ ...closing, fate: "unknown", error: "lost" }] }, "Belum pasti: periksa di MT5", "close"],
  ["LIVE", true, { sent: [], skipped: [{ ticket: 4 }] }, "0 dari 1 berhasil"],
  ["LIVE", true, { closed: 3, skipped: 1 }, "Terkirim ke broker"],
  ["LIVE", true, { order: 7 }, "Dibatalkan", "cancel"],
  ["DRY_RUN", false, {}, "Divalidasi broker, tidak dikirim", "cancel"],
] as const)("in %s (executed: %s) the reply %o is told as: %s", (mode, executed, result, title, deed?: Deed) => {
  // The table is `as const`, so each reply is copied and widened before it is passed as a result.
  expect(outcomeTitle({ mode, executed, result: { ...result } as object }, deed)).toBe(title);
});

// The mode goes before the action: cancelling in DRY_RUN says "Validasi order", because nothing
// would be cancelled.
test.each([
  ["open", "LIVE", "Kirim order"],
  ["cancel", "LIVE", "Ya, batalkan"],
  ["grid_cancel", "LIVE", "Ya, batalkan"],
  ["bulk_cancel_pending", "LIVE", "Ya, batalkan"],
  ["cancel", "DRY_RUN", "Validasi order"],
  ["modify", "LIVE", "Ya, ubah"],
  ["grid_close", "LIVE", "Ya, tutup"],
] as const)("the yes to %s in %s says: %s", (action, mode, label) => {
  expect(confirmLabel({ about: { action, symbol: "XAUUSD" }, mode } as SlipPreview, undefined)).toBe(label);
});

// A deal of 0 is left out, and a bare "Done" is dropped because the title has said it. "Done
// partially" says more, so it stays and gets its full stop. The last column is the number of
// decimals: 1.2 with 5 reads 1,20000, and without it 2350.6 gets two.
test.each([
  [{ comment: "Done", order: 7, deal: 0, fill_price: 2350.6 }, "Terisi di 2.350,60. Order #7."],
  [{ comment: "Done partially", order: 7 }, "Done partially. Order #7."],
  [{ comment: "Done" }, ""],
  [{ fill_price: 1.2 }, "Terisi di 1,20000.", 5],
  [{ fill_price: 48_000 }, "Terisi di 48.000,0.", 1],
])("the reply %o reads %j", (reply, text, digits?: number) => {
  expect(replyText(reply, digits)).toBe(text);
});

test("where to look for an order whose answer was lost names its account once another is on the screen", () => {
  const lost = [because("order_unsure", { why: [] })];
  // The second case gives no reason at all: the unsure flag alone must lead to the same advice,
  // with the account named.
  const texts = [lost, undefined].map((why) => failureText("", true, why, undefined, "5005"));
  expect(texts).toEqual([texts[0], texts[0]]);
  expect(texts[0]).toContain("di Ringkasan akun 5005 sebelum");
});

test("whoever cancels all pending orders reads what still waits", () => {
  const orders = [{ ticket: 11 }, { ticket: 12 }, { ticket: 13 }];
  // Orders 11 and 13 are cancelled out of three, which leaves one pending order, beside one
  // conditional order and two tasks.
  expect(leftWaitingText(["order 11", "order 13"], orders, { conditional_orders: 1, scheduled_tasks: 2 })).toBe(
    "Masih menunggu dan bisa membuka posisi: order pending 1, order bersyarat 1, tugas terjadwal 2. Order bersyarat dibatalkan di Otomasi.",
  );
  // The rest of an order waits under the number of the position that its first part became.
  expect(leftWaitingText(["position 11", "order 12"], orders, undefined)).toContain("order pending 2.");
  // With no order left, just the team's cases remain: of three, the one not sent yet is told. A
  // case without an unsent count adds nothing, and the text is empty.
  const all = ["order 11", "order 12", "order 13"];
  expect(leftWaitingText(all, orders, { team_cases: 3, unsent_cases: 1 })).toContain(": peluang Tim 1.");
  // The team has sent its orders, which count by themselves.
  expect(leftWaitingText(all, orders, { team_cases: 1 })).toBe("");
  const open = (...tickets: number[]) => tickets.map((ticket) => ({ ticket }));
  const closes = { tickets: [11, 12], left_out_tickets: [10] };
  // Ticket 10 was left out on purpose and 11 and 12 were to close, so none of them is new. Ticket
  // 14 is in neither list and counts as opened beside it.
  expect([open(10, 11, 12), open(10, 14)].map((now) => openedBeside(closes, now))).toEqual([0, 1]);
});

// Order 11 is cancelled, so of the two XAUUSD orders just 12 still waits; the EURUSD ones are left
// out. A change of levels ends nothing, so its text must be empty.
test.each([
  ["close_all", /di XAUUSD dan bisa membuka posisi: order pending 1, order bersyarat 1\. /],
  ["cancel", /di XAUUSD dan bisa membuka posisi: order pending 1, order bersyarat 1\. /],
  ["modify", /^$/],
])("whoever does %s with a grid reads what else may open positions on its symbol", (grid_action, text) => {
  const preview = { about: { action: `grid_${grid_action}`, symbol: "XAUUSD" }, grid_action } as SlipPreview;
  const props = { preview, cancels: ["order 11"], account: "A" };
  expect(renderToStaticMarkup(createElement(SlipStillWaiting, props))).toMatch(text);
});

test("whoever closes only a grid's positions reads of its own orders elsewhere", () => {
  const about = { action: "grid_close", symbol: "XAUUSD" };
  const textOf = (grid_id: number) => {
    const preview = { about, grid_action: "close", grid_id } as SlipPreview;
    return renderToStaticMarkup(createElement(SlipStillWaiting, { preview, cancels: [], account: "A" }));
  };
  // Closing the positions of grid 9 leaves both XAUUSD orders to be told. For grid 5, order 12 is
  // the grid's own and is not counted here, so one remains.
  expect(textOf(9)).toContain(": order pending 2, order bersyarat 1.");
  expect(textOf(5)).toContain(": order pending 1, order bersyarat 1.");
});

// The warning comes up when the close leaves no position on the symbol. Ticket 23 is the only one
// on EURUSD, so closing it warns, but not if 0.1 lot stays open. Closing 21 leaves 22 on XAUUSD,
// hence the empty text. With all three closed, the orders of both symbols are added up to 3 and no
// symbol is named.
test.each([
  [
    { about: { action: "close", symbol: "EURUSD", ticket: 23 } },
    /di EURUSD dan .*: order pending 1, order bersyarat 1\. /,
  ],
  [{ about: { action: "close", symbol: "EURUSD", ticket: 23 }, stays_open: 0.1 }, /^$/],
  [{ about: { action: "close", symbol: "XAUUSD", ticket: 21 } }, /^$/],
  [{ about: { action: "close_many", symbol: "XAUUSD" }, tickets: [21, 22] }, /di XAUUSD dan .*: order pending 2, /],
  [
    { about: { action: "close_many", symbol: "*" }, tickets: [21, 22, 23], order: "CLOSE 3 positions: XAUUSD, EURUSD" },
    /Masih menunggu dan bisa membuka posisi: order pending 3\./,
  ],
])("whoever closes %j reads what can open positions where none is left", (preview, text) => {
  const props = { preview: preview as SlipPreview, cancels: undefined, account: "A" };
  expect(renderToStaticMarkup(createElement(SlipStillWaiting, props))).toMatch(text);
});

test("progress estimates the rest from the third step on, and keeps refused and unanswered apart", () => {
  // Builds the progress of a bundle of 5 steps, seen 6000 ms after it began. `failed` includes the
  // unsure ones, as in the reply counts.
  const at = (done: number, failed = 0, unsure = 0) => {
    const last = { done, ok: done - failed, failed } as BundleProgress;
    const progress = { since: 0, waits: false, begun: 0, recent: [], unsure };
    return progressView({ ...progress, last: done ? last : undefined }, 5, 6000);
  };
  expect(at(0)).toMatchObject({ current: 1, left: undefined, sums: "0 berhasil · 6 detik" });
  expect(at(2).left).toBeUndefined();
  // Three steps took 6 seconds, so 2 seconds each, and the two left take about 4. Of the two
  // failures one is unsure, which leaves one refused.
  expect(at(3, 2, 1).sums).toBe("1 berhasil · 1 ditolak · 1 belum pasti · 6 detik · sekitar 4 detik lagi");
  // When all five are done the current step stays 5 and does not run on to 6.
  expect(at(5)).toMatchObject({ current: 5, left: undefined });
});

test("the time left is read out now and then", () => {
  // Of 300 and 299 just the first is read out, and of 31 and 30 just the second. Announcing each
  // second would drown out the rest for a screen reader.
  expect([300, 299, 240, 64, 31, 30, 11, 10, 1].filter(isReadOut)).toEqual([300, 240, 30, 10]);
});

// A small number is the order's place in the bundle and reads as an ordinal; a larger one is a
// ticket and gets "#". A step of unknown shape is shown as it is.
test.each([
  ["order 7", "Order ke-7"],
  ["order 100", "Order #100"],
  ["position 11", "Posisi #11"],
  ["positions 11, 12", "Posisi #11, #12"],
  ["close all", "close all"],
])("the step %s reads %s", (step, text) => {
  expect(stepLabel(step)).toBe(text);
});

test("what went through, what did not and what may have are counted by positions and orders", () => {
  const lost = { ...closing, sent: false, error: "lost", fate: "unknown" } as const;
  // The lost step covers two positions: both count as failed and as unsure, beside the one order
  // that went through.
  expect(countEntries([steps[0], lost])).toEqual({ total: 3, done: 1, failed: 2, unsure: 2 });
  // With one of its two positions known to be closed, the lost step adds one done and one unsure
  // failure. The refused order is the other failure.
  expect(countEntries([steps[1], { ...lost, closed: 1 }])).toEqual({ total: 3, done: 1, failed: 2, unsure: 1 });
});

test("a step tells its order's number once, and what was closed before it", () => {
  const filled = { ticket: 936, type: "BUY", volume: 0.06, symbol: "EURUSD" };
  // Step 1 is told by its place and its new ticket, 934. Step 2 already bears the number 935 in
  // its name, so that is not repeated. The last one was filled before it could be cancelled, and
  // the text comes from its reason instead of the bare error "filled".
  const steps = [
    { step: "order 2", sent: true, order: 934 },
    { step: "order 935", sent: true, order: 935 },
    { step: "position 12", sent: true, gone: [11] },
    { step: "order 936", sent: false, error: "filled", why: [because("order_filled", filled)] },
  ];
  // Tags are stripped so that the test holds to the words and not to the markup; the steps
  // therefore run together without spaces.
  const text = renderToStaticMarkup(createElement(SlipSteps, { steps })).replace(/<[^>]*>/g, "");
  expect(text).toBe(
    "✓ Order ke-2 (#934)✓ Order #935✓ Posisi #12. Sudah tertutup sebelumnya: #11.✕ Order #936 sudah terisi: Anda sekarang punya posisi BUY 0,06 lot EURUSD.",
  );
});

test("in English one position and several are told apart", () => {
  // The language is shared by the whole module, so it is set back to "id" at the end for whatever
  // runs after.
  setLang("en");
  expect(["position 11", "positions 11, 12"].map(stepLabel)).toEqual(["Position #11", "Positions #11, #12"]);
  setLang("id");
});

// Counted from the legs of a grid, or from `steps` when there is a `bulk_action`. Steps without a
// bulk action count as 0, and so does a bulk action that lists none; the slip then treats it as a
// single order.
test("a bundle has as many steps as it sends requests", () => {
  const preview = (figures: object) => figures as SlipPreview;
  expect(bundleStepCount(preview({ legs: [{}, {}, {}] }))).toBe(3);
  expect(bundleStepCount(preview({ bulk_action: "clear_sl", steps: ["position 1"] }))).toBe(1);
  expect(bundleStepCount(preview({ bulk_action: "clear_sl" }))).toBe(0);
  expect(bundleStepCount(preview({ steps: ["position 1"] }))).toBe(0);
});
