/*
 * Checks the warnings that previews give before an order, a grid, a moved stop or a close
 * endangers the account. The tests set the figures of a paper account, ask its guard for a preview
 * and compare the codes in `why`. nearStopOut builds the account that most of them start from, and
 * the functions of type Preview give several kinds of preview one shape, so that a single table
 * can run them all. Where the margin matters, the broker's `trade` is replaced by a mock that
 * answers with a chosen check.
 */
import { expect, test, vi } from "vitest";
import type { Reason } from "../../shared/refusals/wording.ts";
import type { Position } from "../bridge/records.ts";
import { begin, callerNamed } from "../call/call.ts";
import { paperGuard } from "./paper-account.ts";
import "../../test/owners-call.ts";

const LOT = { symbol: "XAUUSD", side: "BUY", volume: 0.1 } as const;
/**
 * 0.05 lot moves 5 USD for each whole price, and the five orders together 25.
 */
const GRID = { ...LOT, kind: "limit", orders: 5, step: 2, volume: 0.05, sl_mode: "price" } as const;

/** Gold stands at 2000 / 2000.5, and 0.1 lot moves 10 USD for each whole price: 700 USD are left above the stop-out. */
function nearStopOut(...open: Partial<Position>[]) {
  const { guard, paper } = paperGuard();
  // The stop-out comes at 50 percent of the 600 of margin, so at an equity of 300: 1000 less 300
  // gives the 700.
  Object.assign(paper.account, { equity: 1000, margin: 600, free_margin: 400, stop_out_level: 50 });
  const [first] = open.map((one) => paper.hold({ volume: 0.1, ...one }));
  // Undefined when nothing was opened; only the previews that move a stop need it.
  return { guard, paper, ticket: first?.ticket };
}

type Preview = (near: ReturnType<typeof nearStopOut>, sl: number) => Promise<{ why?: readonly { code: string }[] }>;
const order: Preview = ({ guard }, sl) => guard.previewOpen({ ...LOT, type: "market", sl });
/**
 * The symbol has to change before the preview reads it. The loss is then in yen and is worth more
 * dollars at a lower price, so 1932, still fine in the first row of the table, is too late here.
 */
const inYen: Preview = (near, sl) => {
  Object.assign(near.paper.gold, { currency_base: "USD", currency_profit: "JPY" });
  return order(near, sl);
};
const grid: Preview = ({ guard }, sl) => guard.previewGrid({ ...GRID, sl });
const move: Preview = ({ guard, ticket }, sl) => guard.previewModify(ticket, sl);
const hedge = { type: "SELL" } as const;

test.each<[string, Preview, Partial<Position>[], number, number]>([
  ["a new order", order, [], 1932, 1930],
  ["a new order whose loss grows as the dollar falls", inYen, [], 1934, 1932],
  ["a new order beside one of its side", order, [{}], 1967, 1964],
  ["a grid, none of whose orders would do it alone", grid, [], 1970, 1965],
  ["a stop that moves, of a position in loss", move, [{ price_open: 2050 }], 1931, 1929],
  ["a stop that moves, of a position that is hedged in part", move, [{}, { ...hedge, volume: 0.05 }], 1862, 1858],
])("%s is warned of a stop that comes after the stop-out", async (_, preview, open, fine, late) => {
  // Each stop gets an account of its own, so the first preview can't affect the second. A missing
  // `why` counts as no warning.
  const codes = async (sl: number) => (await preview(nearStopOut(...open), sl)).why?.map(({ code }) => code) ?? [];
  expect(await codes(fine)).toEqual([]);
  expect(await codes(late)).toEqual(["stop_beyond_equity"]);
});

test("a waiting order is warned of margin that won't be free when its price comes", async () => {
  const { guard } = nearStopOut(hedge);
  // The stop lies only one price away, a loss of about 10 USD, so that no warning of the stop-out
  // mixes in.
  const lock = (price: number) => guard.previewOpen({ ...LOT, type: "stop", price, sl: price - 1 });
  const opposite = { code: "opposite_filled" };
  expect((await lock(2039)).why).toMatchObject([opposite]);
  // The open sell loses 10 USD for each price on the way up. At 2040 that has used up the 400 of
  // free margin, and the 5 that the order takes are missing.
  expect((await lock(2040)).why).toMatchObject([
    { code: "order_margin_short", facts: { margin: 5, free: 0 } },
    opposite,
  ]);
});

// The waiting buy fills at 1990 on the way down. A sell with its target at 1995 is closed by then,
// one with 1985 is not. In the last row a small buy stays open, so the freed margin isn't counted
// on.
test.each<[string, Partial<Position>[], string[]]>([
  ["what closes before it", [{ ...hedge, tp: 1995 }], []],
  ["what closes after it", [{ ...hedge, tp: 1985 }], ["order_margin_short"]],
  ["one side of a hedge", [{ ...hedge, tp: 1995 }, { volume: 0.01 }], ["order_margin_short"]],
])("the margin of %s is free for a waiting order as far as that is certain", async (_, open, codes) => {
  const { guard, paper } = nearStopOut(...open);
  // Set once the positions are open: the equity is still 1000, but only 10 of it are free for an
  // order that takes 500.
  Object.assign(paper.account, { margin: 990, free_margin: 10 });
  const check = { margin: 500, margin_free: 0, margin_level: 0, comment: "" };
  vi.spyOn(paper.broker, "trade").mockImplementation(async () => ({ check }));
  const told = async (preview: Promise<{ why?: readonly { code: string }[] }>) =>
    ((await preview).why ?? []).map(({ code }) => code).filter((code) => code.endsWith("margin_short"));
  expect(await told(guard.previewOpen({ ...LOT, type: "limit", price: 1990, sl: 1989 }))).toEqual(codes);
  const waiting = { ...GRID, orders: 2, step: 0.1, first_price: 1990, sl: 1989 };
  // The mock hands out this same object, so the change reaches the next preview. Two orders at 250
  // take the same 500 as the single one before.
  check.margin = 250;
  const ofGrid = codes.map((code) => code.replace("order", "grid"));
  expect(await told(guard.previewGrid(waiting))).toEqual(ofGrid);
});

test("a waiting order that would protect doesn't keep the warning back: it may not fill", async () => {
  const near = nearStopOut();
  // If it were counted, it would win back 10 USD for each price below 1990, and the stop at 1930
  // would pass.
  near.paper.wait({ type: "SELL_STOP", volume: 0.1, price_open: 1990 });
  expect((await order(near, 1930)).why).toMatchObject([{ code: "stop_beyond_equity" }]);
});

test("an order and a grid that bring the account close to a margin call say so", async () => {
  const near = nearStopOut();
  const { guard, paper } = near;
  Object.assign(paper.account, { margin: 0, free_margin: 1000, margin_call_level: 100 });
  const check = { margin: 400, margin_free: 600, margin_level: 250, comment: "" };
  const trade = vi.spyOn(paper.broker, "trade").mockImplementation(async () => ({ check }));
  expect(await order(near, 1990)).not.toHaveProperty("why");
  // `level` is the equity in percent of the margin. For the grid, two orders at 400 take 800, and
  // 15 lost leave 985: 123.
  const at = (level: number) => ({ code: "near_margin_call", facts: { level, call: 100 } });
  // By the price of its last order the first one has lost something, and both have paid their spread.
  expect((await guard.previewGrid({ ...GRID, orders: 2, sl: 1990 })).why).toMatchObject([at(123)]);
  // The spread of 0.5 costs 5 USD on 0.1 lot, which is 1.25 percent of the margin of 400: 125
  // becomes 124.
  trade.mockImplementation(async () => ({ check: { ...check, margin_level: 125 } }));
  // The broker tells it before the order has paid its spread.
  expect((await order(near, 1990)).why).toMatchObject([at(124)]);

  // The broker goes by the equity of now, and a waiting order fills after what is open has lost.
  trade.mockImplementation(async () => ({ check: { ...check, margin_level: 250 } }));
  // The 400 in use and 400 for the new order make 800. When the ask is at 1990 the bid is at
  // 1989.5: the open buy has lost 105, the new one 5, and 890 of 800 is 111.
  Object.assign(paper.account, { margin: 400, free_margin: 600 });
  paper.hold({ volume: 0.1 });
  const waiting = guard.previewOpen({ ...LOT, type: "limit", price: 1990, sl: 1985 });
  expect((await waiting).why).toMatchObject([at(111)]);
});

test("an AI that closes one side of a hedge is told what then stands alone, and where its full margin comes close to a margin call", async () => {
  const { guard, paper } = paperGuard();
  Object.assign(paper.account, { margin: 100, free_margin: 9900, margin_level: 10_000, margin_call_level: 100 });
  // The volumes differ, so that the hedge isn't complete even before a close.
  const [buy, sell] = [paper.hold({ volume: 2 }), paper.hold({ type: "SELL", volume: 2.05 })];
  // A lot takes 4000.
  vi.spyOn(paper.broker, "trade").mockImplementation(async (request) => {
    const margin = request.action === "open" ? request.volume * 4000 : 0;
    return { check: { margin, margin_free: 0, margin_level: 0, comment: "" } };
  });
  // Runs the preview as a call by "mcp".
  const asAi = async (preview: () => Promise<{ why?: readonly Reason[] }>) =>
    (await begin(callerNamed("mcp"), preview)).why ?? [];
  const grows = [
    { code: "hedge_loosened", facts: { symbol: "XAUUSD", side: "SELL", volume: 2.05, stops: "none" } },
    { code: "hedge_margin_grows", facts: { level: 122, call: 100 } },
  ];
  expect(await asAi(() => guard.previewClose(buy.ticket))).toMatchObject(grows);
  expect(await asAi(() => guard.previewCloseMany([buy.ticket]))).toMatchObject(grows);
  // 1.5 lots of the buy remain against 2.05, which leaves 0.55 alone. That is too little to come
  // near a margin call, so one reason is all there is.
  expect(await asAi(() => guard.previewClose(buy.ticket, 0.5))).toMatchObject([{ facts: { volume: 0.55 } }]);
  // Closing both sides leaves nothing to stand alone.
  expect(await asAi(() => guard.previewCloseMany([buy.ticket, sell.ticket]))).toEqual([]);
});

test("a target with a digit too many and a stop in pips are told, and none that is merely far", async () => {
  const { guard, paper } = paperGuard();
  const { ticket } = paper.hold({ volume: 0.1 });
  const sent = { ...LOT, sl: 1990 };
  const previews = [
    (tp: number) => guard.previewOpen({ ...sent, type: "market", tp }),
    (tp: number) => guard.previewOpen({ ...sent, type: "limit", price: 1995, tp }),
    (tp: number) => guard.previewModify(ticket, undefined, tp),
  ];
  // 4000 is twice the price and passes; 20100 is about ten times the price, like 2010.0 without
  // its point.
  for (const preview of previews) {
    expect(await preview(4000)).not.toHaveProperty("why");
    expect((await preview(20_100)).why).toMatchObject([{ code: "target_far", facts: { tp: 20_100 } }]);
  }
  const missing = await guard.previewOpen({ ...LOT, type: "limit", price: 199, sl: 190 });
  // The price told is the middle of 2000 and 2000.5. Other warnings may stand beside this one, so
  // the list isn't compared as a whole.
  expect(missing.why).toContainEqual({ code: "entry_far", facts: { at: 199, price: 2000.25 } });
  // Beside the opposite one the broker's stop-out is far away, too.
  paper.hold({ type: "SELL", volume: 0.1 });
  // 30 is a distance given where a price belongs. The equal sell makes up for the buy's loss, so
  // stop_far has to come alone.
  const { why } = await guard.previewModify(ticket, 30);
  expect(why).toMatchObject([{ code: "stop_far", facts: { sl: 30 } }]);
});
