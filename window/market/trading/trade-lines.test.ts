/*
 * Builds the chart's trade lines from sample positions and pending orders and checks their labels,
 * amounts, handles, slips and menus. tradeLines makes a line for each entry and level and already
 * puts sums into the labels of levels that belong together. labelledLines then keeps one label for
 * those that would repeat, and arrangeLines decides what is drawn in "all" or "compact" mode, with
 * a drag or a picked trade. The amounts follow from the sample gold symbol, where 0.10 lot gains
 * or loses 10 USD for each 1.00 of price and a pip is 0.10.
 */
import { expect, test, vi } from "vitest";
import { gold } from "../../../core/analysis/sample-account.ts";
import { groupGrids } from "../../../core/risk/bundles/group-grids.ts";
import { setLang } from "../../../shared/i18n/t.ts";
import type { ListedOrder, ListedPosition } from "../../closing/position-rules.ts";
import { arrangeLines } from "../trade-lines/arrange.ts";
import { labelledLines } from "../trade-lines/crowds.ts";
import type { HandState } from "../trade-lines/trade-hand.ts";
import type { TradeLine } from "../trade-lines/trade-line.ts";
import { moveRequest, tradeLineMenu } from "./line-actions.ts";
import { type TradeLineInputs, tradeLines } from "./trade-lines.ts";

// The expected texts are English, with a comma for thousands. Their minus is the typographic "−",
// not a hyphen, so a plain "-" in an expected label would not match.
setLang("en");

/**
 * A BUY from 2000 with its stop at 1990 loses 10.00 × 10 USD = 100 USD, the figure that many
 * labels below start from. A level of 0 means that none is set, so `tp` gives no line.
 */
const TRADE = { symbol: "XAUUSD", volume: 0.1, price_open: 2000, sl: 1990, tp: 0, magic: 0, comment: "", own: true };
const position = (fields: Partial<ListedPosition> = {}): ListedPosition => ({
  ...TRADE,
  ...{ ticket: 1, type: "BUY", price_current: 2001.5, profit: 15, swap: 0, time: "" },
  ...fields,
});
const order = (fields: Partial<ListedOrder>): ListedOrder => ({
  ...TRADE,
  ...{ ticket: 2, type: "BUY_LIMIT", time_setup: "", time_expiration: "" },
  ...fields,
});

const INFO = gold();
/**
 * Inputs replace the defaults whole: a test that passes only `pending` still has the default
 * position, and has to pass an empty `positions` to be rid of it.
 */
const linesOf = (inputs: Partial<TradeLineInputs>) =>
  tradeLines({
    ...{ positions: [position()], pending: [], grids: [], brokerSymbol: "XAUUSD", digits: 2 },
    ...{ info: INFO, currency: "USD", balance: 10_000 },
    ...inputs,
  });

// Pips need a point size and percent needs a balance; where that is 0 the label falls back to
// money. The entry shows the position's own profit, so it survives without `info`, while the stop
// has to be worked out and then shows no amount. A profit that isn't a number becomes a dash and
// leaves the stop alone.
test.each<[Partial<TradeLineInputs>, string, string]>([
  [{}, "+15.00", "SL −100.00 USD"],
  [{ plUnit: "pips" }, "+15.0 pips", "SL −100.0 pips"],
  [{ plUnit: "percent" }, "+0.15%", "SL −1.00%"],
  [{ plUnit: "pips", info: { ...INFO, point: 0 } }, "+15.00", "SL −100.00 USD"],
  [{ plUnit: "percent", balance: 0 }, "+15.00", "SL −100.00 USD"],
  [{ info: undefined }, "+15.00", "SL"],
  [{ positions: [position({ sl: 2000, profit: 0 })] }, "+0.00", "SL 0.00 USD"],
  [{ positions: [position({ profit: Number.NaN })] }, "–", "SL −100.00 USD"],
])("with %j the entry shows %s and the stop %s", (inputs, result, stop) => {
  expect(linesOf(inputs).map(({ label }) => label)).toEqual([`BUY 0.10 lot, ${result}`, stop]);
});

test("a sell gains downwards, also while its level is dragged", () => {
  const [, stop] = linesOf({ positions: [position({ type: "SELL" })] });
  // `chars` is the length of the amount at the end of the label: "+100.00 USD" has 11 characters.
  expect(stop).toMatchObject({ id: "p1:sl", label: "SL +100.00 USD", pl: { chars: 11, tone: "up" } });
  expect(stop.note?.(2005)).toBe("2,005.00, −50.00 USD");
});

test("a stop a little beyond the entry is a loss where the nights have cost more", () => {
  // The stop lies 1.00 above the entry, which brings 10 USD, but 19.40 of swap turns that into
  // −9.40. At 2002 the gain of 20 USD just outweighs it, leaving +0.60.
  const charged = { sl: 2001, countedSwap: -19.4 };
  const [, stop] = linesOf({ positions: [position(charged)] });
  expect(stop).toMatchObject({ label: "SL −9.40 USD", pl: { tone: "down" } });
  expect(stop.note?.(2002)).toBe("2,002.00, +0.60 USD");
  const both = linesOf({ positions: [position(charged), position({ ...charged, ticket: 2 })] });
  expect(both[1].label).toBe("SL ×2 −18.80 USD");
});

test("what a stop-limit order's levels bring counts from its limit price, and isn't told where that isn't known", () => {
  // Such an order fills at its limit price, so without one no amount can be told. A shared stop is
  // still counted as ×2.
  const pending = [order({ type: "SELL_STOP_LIMIT", limit_price: null, sl: 2010, tp: 1980 })];
  const labels = (more: ListedOrder[]) =>
    linesOf({ positions: [], pending: [...pending, ...more] }).map((one) => one.label);
  expect(labels([])).toEqual(["SELL STOP LIMIT 0.10 lot", "SL SELL STOP LIMIT", "TP SELL STOP LIMIT"]);
  expect(labels([{ ...pending[0], ticket: 3, tp: 0 }]).slice(1, 3)).toEqual([
    "SL ×2 SELL STOP LIMIT",
    "TP SELL STOP LIMIT",
  ]);
  // Changed in place, as `labels` reads `pending` anew. From 2005 the stop at 2010 costs 5.00 × 10
  // = 50 USD and the target at 1980 brings 250. Counted from price_open, 2000, they would be 100
  // and 200.
  pending[0].limit_price = 2005;
  expect(labels([])).toEqual([
    "SELL STOP LIMIT 0.10 lot, limit 2,005.00",
    "SL SELL STOP LIMIT −50.00 USD",
    "TP SELL STOP LIMIT +250.00 USD",
  ]);
});

test("a waiting order loses at least the spread at its stop, and a position has paid it already", () => {
  // The stop is only 0.20 away, which is 2 USD for the position. The waiting order is charged 5
  // USD, the sample's spread on 0.10 lot, because it still has to pay that when it fills.
  const near = { price_open: 2000, sl: 1999.8 };
  const inputs = { positions: [position(near)], pending: [order(near)] };
  const stops = () => linesOf(inputs).flatMap(({ kind, label }) => (kind === "sl" ? label : []));
  expect(stops()).toEqual(["SL −2.00 USD", "SL BUY LIMIT −5.00 USD"]);
  inputs.pending.push(order({ ...near, ticket: 3 }));
  expect(stops()[1]).toBe("SL ×2 BUY LIMIT −10.00 USD");
});

test("an order that was filled in part and its position have levels of their own, though MT5 gives both one ticket", () => {
  // Both carry ticket 1, so the prefixes p and o have to keep their ids apart, and their levels
  // must not be summed. For the position 0.08 lot makes −80 and +160, each less 1 USD of swap; for
  // the order 0.12 lot makes −120 and +240.
  const levels = { price_open: 2000, sl: 1990, tp: 2020 };
  const positions = [position({ ...levels, volume: 0.08, countedSwap: -1 })];
  const lines = linesOf({ positions, pending: [order({ ...levels, ticket: 1, volume: 0.12 })] });
  expect(
    labelledLines(lines, [], {}).flatMap(({ kind, id, label }) => (/^[st]/.test(kind) ? [[id, label]] : [])),
  ).toEqual([
    ["p1:sl", "SL −81.00 USD"],
    ["p1:tp", "TP +159.00 USD"],
    ["o1:sl", "SL BUY LIMIT −120.00 USD"],
    ["o1:tp", "TP BUY LIMIT +240.00 USD"],
  ]);
});

test("only what the program may change can be dragged or given a level", () => {
  const lines = linesOf({
    positions: [position(), position({ ticket: 3, type: "SELL", own: false }), position({ symbol: "XAUUSDm" })],
    pending: [order({ type: "BUY_STOP_LIMIT" }), order({ ticket: 4, sl: 0 })],
  });
  // Each row holds the id, whether the line can be dragged, and the handles for levels not set
  // yet. A position's entry never moves, and neither does the price of a stop-limit order here,
  // though its stop does. Trades that aren't `own` get nothing, and the position on XAUUSDm gives
  // no line at all.
  expect(lines.map(({ id, drag, add = [] }) => [id, drag === true, ...add.map((handle) => handle.id)])).toEqual([
    ["p1", false, "p1:tp"],
    ["p1:sl", true],
    ["p3", false],
    ["p3:sl", false],
    ["o2:price", false, "o2:tp"],
    ["o2:sl", true],
    ["o4:price", true, "o4:sl", "o4:tp"],
  ]);
});

test("the stop that a grid's orders share tells what all of them lose there, and once", () => {
  const grid = { comment: "ZUV grid 5", sl: 1990 };
  const positions = [position({ ...grid, ticket: 1 }), position({ ticket: 9, sl: 1990 })];
  // From 2000, 1998 and 1996 down to 1990 the three lose 100 + 80 + 60 = 240 USD. Position 9 has
  // the same stop but not the grid's comment, so it stays out of the sum.
  const pending = [order({ ...grid, ticket: 2, price_open: 1998 }), order({ ...grid, ticket: 3, price_open: 1996 })];
  const lines = linesOf({ positions, pending, grids: groupGrids(positions, pending, 999_001) });
  const stops = (shown: readonly TradeLine[]) => shown.flatMap(({ kind, label }) => (kind === "sl" ? label : []));
  // tradeLines puts the sum on the stop of each member; labelledLines then leaves it standing
  // once.
  expect(stops(lines)).toEqual(["SL ×3 −240.00 USD", "SL −100.00 USD", "SL ×3 −240.00 USD", "SL ×3 −240.00 USD"]);
  expect(stops(labelledLines(lines, [], {}))).toEqual(["SL ×3 −240.00 USD", "SL −100.00 USD"]);
  // Only the one in the hand is moved.
  expect(lines[1].note?.(1995)).toBe("1,995.00, −50.00 USD");
});

// Only what is open by the time the price reaches 2020 counts. With one position filled at 2000,
// buy limits at 1990 lie the other way and are left out, but buy stops at 2010 fill on the way:
// 200 + 2 × 100 = 400. With nothing filled, the limits count for themselves, 2 × 300.
test.each<[ListedOrder["type"], number, number, string]>([
  ["BUY_LIMIT", 1990, 1, "TP +200.00 USD"],
  ["BUY_LIMIT", 1990, 2, "TP ×2 +400.00 USD"],
  ["BUY_LIMIT", 1990, 0, "TP ×2 BUY LIMIT +600.00 USD"],
  ["BUY_STOP", 2010, 1, "TP ×3 +400.00 USD"],
])(
  "the target of a grid of %s at %d with %d filled tells what the price brings on its way there",
  (type, price_open, filled, label) => {
    const grid = { comment: "ZUV grid 5", sl: 0, tp: 2020 };
    const positions = [1, 2].slice(0, filled).map((ticket) => position({ ...grid, ticket }));
    const pending = [3, 4].map((ticket) => order({ ...grid, ticket, type, price_open }));
    const lines = linesOf({ positions, pending, grids: groupGrids(positions, pending, 999_001) });
    expect(new Set(lines.flatMap((one) => (one.kind === "tp" ? one.label : [])))).toEqual(new Set([label]));
  },
);

test("positions of a side that end together tell what that comes to, and a drag moves one of them", () => {
  // Shares the stop at 1990 with the first position: 10.00 × 10 + 5.00 × 30 = 250 USD. The SELL at
  // the same price, the BUY with its stop at 1991 and the waiting orders stay apart, and a BUY
  // STOP isn't added to the BUY LIMITs either.
  const added = position({ ticket: 2, volume: 0.3, price_open: 1995, tp: 2010 });
  const positions = [position(), added, position({ ticket: 3, type: "SELL" }), position({ ticket: 4, sl: 1991 })];
  const pending = [order({ ticket: 5 }), order({ ticket: 6, tp: 2005 }), order({ ticket: 7, type: "BUY_STOP" })];
  const lines = linesOf({ positions, pending });
  const levels = labelledLines(lines, [], {}).filter(({ kind }) => kind === "sl" || kind === "tp");
  expect(levels.map(({ label }) => label)).toEqual([
    "SL ×2 −250.00 USD",
    "TP +450.00 USD",
    "SL +100.00 USD",
    "SL −90.00 USD",
    "SL ×2 BUY LIMIT −200.00 USD",
    "TP BUY LIMIT +50.00 USD",
    "SL BUY STOP −100.00 USD",
  ]);
  expect(lines.flatMap(({ common, tip }) => (common ? tip : []))).toEqual(
    [1, 2, 5, 6].map((ticket) => `ticket #${ticket}`),
  );
  // The label speaks for two positions, but the slip will change one, so its title has to say
  // "only".
  expect(moveRequest(levels[0], 1995, "main")?.title).toBe("Move SL of position #1 only");
});

test.each(["all", "compact"] as const)("a level that is being moved counts no more where it stood (%s)", (mode) => {
  const labels = (count: number) => {
    const positions = [1, 2, 3].slice(0, count).map((ticket) => position({ ticket }));
    const lines = linesOf({ positions });
    const shown = (all: TradeLine[], drag?: HandState["drag"]) =>
      arrangeLines(all, mode, { y: (price) => -4 * price, digits: 2 }, { drag }).draw.flatMap((line) =>
        line.kind === "sl" && !line.hold ? line.label : [],
      );
    const dragged = shown(lines, { id: "p1:sl", from: 1990, price: 1980, pressY: 9, moved: true });
    // A line that was dropped and awaits confirmation must leave the others with the same labels
    // as one still in the hand, or they would change on release.
    expect(shown(linesOf({ positions, held: { line: lines[1], price: 1980 } }))).toEqual(dragged);
    return dragged;
  };
  expect(labels(2)).toEqual(["SL −100.00 USD"]);
  expect(labels(3)).toEqual(["SL ×2 −200.00 USD", "SL ×2 −200.00 USD"]);
});

test("a trade that was taken out of its group tells its own stop, and the others count without it", () => {
  const lines = linesOf({ positions: [1, 2, 3].map((ticket) => position({ ticket })) });
  // Picking p1 splits the shared stop of three into its own 100 USD and 200 USD for the other two.
  const { draw } = arrangeLines(lines, "compact", { y: (price) => -4 * price, digits: 2 }, { picked: "p1" });
  const stops = labelledLines(draw, [], {}).flatMap(({ kind, label }) => (kind === "sl" ? label : []));
  expect(stops).toEqual(["SL −100.00 USD", "SL ×2 −200.00 USD"]);
});

test("close together in compact mode, stops keep their lines and share a label with their sum", () => {
  const stops = [1990, 1989.5, 1987, 1950];
  // At half a lot the first three lose 500 + 525 + 650 = 1,675 USD. They lie within 12 pixels and
  // share a label, while 1950 is 148 pixels further down and keeps its own.
  const positions = stops.map((sl, i) => position({ ticket: i + 1, sl, volume: i < 3 ? 0.5 : 0.1 }));
  // What waits may never be filled: its stop isn't in the sum.
  const pending = [order({ ticket: 9, sl: 1989 })];
  const { draw } = arrangeLines(
    linesOf({ positions, pending }),
    "compact",
    { y: (price) => -4 * price, digits: 2 },
    {},
  );
  const levels = (lines: readonly TradeLine[]) => lines.filter(({ kind }) => kind === "sl");
  expect(levels(draw).map(({ price }) => price)).toEqual([...stops, 1989]);
  const labels = levels(labelledLines(draw, [], {})).map(({ label }) => label);
  expect(labels).toEqual(["SL ×3 −1,675.00 USD", "SL −500.00 USD", "SL BUY LIMIT −110.00 USD"]);
});

test("two positions of a side have an average, in the unit of the others", () => {
  // The average is weighted by volume: (0.1 × 2000 + 0.3 × 2004) / 0.4 = 2003. The current price
  // of 2001.5 is 1.50 below that, hence −15.0 pips, which agrees with the summed profit of 15 − 75
  // = −60 USD.
  const positions = [position(), position({ ticket: 2, volume: 0.3, price_open: 2004, profit: -75 })];
  const label = "Average BUY · 2 positions · 0.40 lot · −60.00";
  expect(linesOf({ positions }).at(-1)).toMatchObject({ id: "avg:BUY", price: 2003, label });
  expect(linesOf({ positions, plUnit: "pips" }).at(-1)?.label).toMatch(/ · −15.0 pips$/);
});

test("a dropped line waits at its new price, and its slip changes that level alone", () => {
  const [entry, stop] = linesOf({});
  const [, held] = linesOf({ held: { line: stop, price: 1995 } });
  expect(held).toMatchObject({ price: 1995, hold: true, label: "SL 1,995.00, −50.00 USD, awaiting confirmation" });
  // The target doesn't exist yet: dropping the handle that the entry offers for it has to add a
  // line of its own.
  expect(linesOf({ held: { line: entry.add![0], price: 2010 } }).map(({ id }) => id)).toEqual(["p1", "p1:sl", "p1:tp"]);

  expect(moveRequest(stop, 1995, "main")).toEqual({
    title: "Move SL of position #1",
    before: { sl: 1990 },
    tool: "preview_modify_position",
    args: { account: "main", ticket: 1, sl: 1995 },
  });
  const [pending] = linesOf({ positions: [], pending: [order({})] });
  expect(moveRequest(pending, 1999, "main")).toMatchObject({ tool: "preview_modify_order", args: { price: 1999 } });
  // The entry of a position can't be moved, and a price of 0 would mean no level at all, so
  // neither gives a slip.
  expect([moveRequest(entry, 1995, "main"), moveRequest(stop, 0, "main")]).toEqual([undefined, undefined]);
});

test.each([
  ["p1:sl", ["Change SL / TP…", "Close position…", "copy"]],
  ["o1:price", ["Change SL / TP…", "Cancel order…", "copy"]],
  ["p3", ["copy", "View only: not the assistant's"]],
  ["avg:BUY", ["copy"]],
])("the menu of %s", (id, labels) => {
  // Position and order share ticket 1 on purpose: the menu of "o1:price" must offer to cancel the
  // order, not to close the position.
  const [positions, orders] = [[position(), position({ ticket: 3, own: false })], [order({ ticket: 1 })]];
  const line = linesOf({ positions, pending: orders }).find((one) => one.id === id)!;
  const run = vi.fn();
  const actions = { copy: { label: "copy", run }, editLevels: run, closePosition: run, cancelOrder: run };
  const menu = tradeLineMenu(line, { positions, orders, instantClose: false, ...actions });
  expect(menu.map(({ label }) => label)).toEqual(labels);
});

test("on a netting account an order's levels tell of the position that it leaves, each by itself", () => {
  // The order is reckoned together with this position of 0.2 lot from 2000. Another 0.1 bought at
  // 1997 makes 0.3 lot from 1999, and a stop at 1990 then costs 9.00 × 30 = 270 USD.
  const changes_position = { ticket: 1, type: "BUY" as const, volume: 0.2, price_open: 2000, sl: 0, tp: 0, swap: 0 };
  const labels = (fields: Partial<ListedOrder>) =>
    linesOf({ positions: [], pending: [order({ price_open: 1997, sl: 1990, changes_position, ...fields })] })[1].label;
  expect(labels({})).toBe("SL BUY LIMIT −270.00 USD");
  // Selling 0.3 closes the 0.2 and leaves 0.1 sold from 1997, which loses 100 USD at 2007. Selling
  // 0.1 leaves a BUY instead, for which a stop at 2007 lies on the wrong side, so no amount is
  // told.
  expect(labels({ type: "SELL_STOP", volume: 0.3, sl: 2007 })).toBe("SL SELL STOP −100.00 USD");
  expect(labels({ type: "SELL_STOP", sl: 2007 })).toBe("SL SELL STOP");
  // On its way down to 1997 the price meets this stop at 1998 first. The position is then gone,
  // and the order opens a SELL of its own that loses 100 USD at 2007.
  const stopped = { ...changes_position, sl: 1998 };
  expect(labels({ type: "SELL_STOP", sl: 2007, changes_position: stopped })).toBe("SL SELL STOP −100.00 USD");
  // Each is reckoned against the position as it stands now. Adding the two would count its 0.2 lot
  // twice, so even a grid's orders keep separate amounts here.
  const pending = [1, 2].map((ticket) =>
    order({ ticket, price_open: 1997, sl: 1990, changes_position, comment: "ZUV grid 5" }),
  );
  const lines = linesOf({ positions: [], pending, grids: groupGrids([], pending, 999_001) });
  expect(lines.filter(({ kind }) => kind === "sl").map(({ label }) => label)).toEqual([
    "SL BUY LIMIT −270.00 USD",
    "SL BUY LIMIT −270.00 USD",
  ]);
});
