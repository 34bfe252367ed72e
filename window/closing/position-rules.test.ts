/*
 * Pins down what the lists of positions and orders say and offer, from wording and permissions to
 * profits, sorting and stored views. One builder makes ownership limits, the other a complete gold
 * position whose fields a test overrides. Some cases demand the very same object back, not an
 * equal one. The last tests share a fake storage, so each writes its text before it reads.
 */
import { expect, test } from "vitest";
import { gold } from "../../core/analysis/sample-account.ts";
import { fakeStorage } from "../base/state/testing.ts";
import {
  nextToolboxSort,
  POSITION_SORTERS,
  type PositionSort,
  positionsView,
  toolboxSort,
} from "../orders/list-views.ts";
import { levelResultOf } from "../orders/panel/figures.ts";
import {
  canManage,
  closedAt,
  closeKindText,
  commonSymbolName,
  entriesText,
  foreignMode,
  isLimitOrder,
  type ListedPosition,
  type OwnershipLimits,
  priceDigits,
  receiptRowOf,
  swapText,
  withSwap,
} from "./position-rules.ts";

const limits = (foreign: boolean, ownership?: string): OwnershipLimits => ({
  server_limits: { magic: 77, manage_foreign_positions: foreign },
  ea_limits: { ownership },
});

/**
 * Profit and prices belong together: 0.6 up from 2350.4 made 6, so a move of 1 is worth 10. The
 * tests of closedAt count on that.
 */
const position = (fields: Partial<ListedPosition>): ListedPosition => ({
  ticket: 1,
  symbol: "XAUUSD",
  type: "BUY",
  volume: 0.1,
  price_open: 2350.4,
  price_current: 2351,
  sl: 0,
  tp: 0,
  profit: 6,
  swap: 0,
  magic: 0,
  comment: "",
  time: "2024-06-03T10:00:00.000Z",
  ...fields,
});

test("several positions are told by their sides, since a filter for the other one may leave the same figures", () => {
  // The second group starts with a sell, so XAUUSD leads the symbols, but the sides are sorted and
  // Buy still comes first.
  const [buy, sell] = [position({ symbol: "XAGUSD" }), position({ type: "SELL", volume: 0.02 })];
  expect([[buy, buy], [sell, buy, sell], [sell]].map(entriesText)).toEqual([
    "2 posisi, Buy 0,20 lot XAGUSD",
    "3 posisi, Buy 0,10 lot + Sell 0,04 lot XAUUSD, XAGUSD",
    "Sell 0,02 lot XAUUSD #1",
  ]);
});

// `own` decides wherever it is set, even as false against a matching 77. Entries of others need
// both the permission and the ownership "ticket".
test.each<[string, { magic: number; own?: boolean }, OwnershipLimits | undefined, boolean]>([
  ["the expert's word counts before the magic number", { magic: 77, own: false }, limits(false, "ticket"), false],
  ["an older expert has only the magic number", { magic: 77 }, limits(false), true],
  ["another's entry", { magic: 0 }, limits(false, "ticket"), false],
  ["another's entry that the limits allow", { magic: 0 }, limits(true, "ticket"), true],
  ["another's entry and an expert that can't tell", { magic: 0 }, limits(true), false],
  ["before the limits are known", { magic: 77 }, undefined, false],
  ["marked as ours before the limits are known", { magic: 77, own: true }, undefined, true],
])("may be managed: %s", (_, entry, known, expected) => expect(canManage(entry, known)).toBe(expected));

test("entries of others that the expert can't tell apart stay view only", () => {
  expect([limits(false, "ticket"), limits(true), limits(true, "ticket")].map(foreignMode)).toEqual(["no", "ea", "yes"]);
});

test("a stop limit order is no limit order", () => {
  // SELL_STOP_LIMIT ends in _LIMIT as well, so that ending alone would let it through.
  const types = ["BUY_LIMIT", "SELL_STOP", "SELL_STOP_LIMIT"] as const;
  expect(types.filter((type) => isLimitOrder({ type }))).toEqual(["BUY_LIMIT"]);
});

test("a symbol keeps the most decimals that its prices have shown", () => {
  const first = priceDigits(new Map(), [
    position({}),
    position({ sl: 2340.55 }),
    position({ symbol: "EURUSD", price_open: 1.08512 }),
  ]);
  expect([...first]).toEqual([
    ["XAUUSD", 2],
    ["EURUSD", 5],
  ]);
  // Whole prices show no decimals, fewer than the 2 already known, so no copy is made.
  expect(priceDigits(first, [position({ price_open: 2350, price_current: 2351 })])).toBe(first);
});

test("a result tells its swap where that is worth a cent", () => {
  const told = [undefined, 0.004, -14.6].map((swap) => swapText(swap, "USD"));
  expect(told).toEqual([undefined, undefined, "Termasuk swap: −14,60 USD"]);
});

test("what a position has made counts its swap, once", () => {
  const answered = position({ profit: 5, swap: -30 });
  // 5 - 30 is -25, and the swap field becomes 0. That zero makes a second withSwap return its
  // input instead of taking off another 30.
  const listed = withSwap(answered);
  expect([listed.profit, closeKindText(listed)]).toEqual([-25, "TUTUP"]);
  expect([withSwap(answered), withSwap(listed)]).toEqual([listed, listed]);
  expect(withSwap(answered)).toBe(listed);
  const atTarget = levelResultOf(answered, 2360.4, undefined, "USD")!;
  expect(levelResultOf(listed, 2360.4, undefined, "USD")).toBe(atTarget - 30);
  expect(levelResultOf(listed, 2360.4, gold(), "USD")).toBe(levelResultOf(answered, 2360.4, gold(), "USD")! - 30);
});

test("the receipt tells the price of the close, or the last one", () => {
  const row = (price?: number) => receiptRowOf(position({}), () => ({ name: "Gold", digits: 2 }), price);
  expect(row(2352.5)).toMatchObject({ name: "Gold", digits: 2, side: "BUY", open: 2350.4, close: 2352.5 });
  expect([row().close, row(0).close]).toEqual([2351, 2351]);
  expect([0.01, 0, -1].map((profit) => closeKindText({ profit }))).toEqual(["TAKE CUAN", "TUTUP", "TUTUP"]);
});

test("a price that fell between the press and the close is no profit", () => {
  // The price ended 2 below the open where the list had seen 0.6 above it: 6 * -2 / 0.6 is -20.
  expect(closedAt(2348.4, position({}))).toMatchObject({ profit: -20, price_current: 2348.4 });
  // Swap doesn't grow with the price: the -3 is taken out before scaling and put back after it.
  expect(closedAt(2348.4, withSwap(position({ swap: -3 }))).profit).toBe(-23);
  // The last price equals the open, so there is no move to scale by, and the position comes back
  // as it was.
  const flat = position({ price_current: 2350.4, profit: 0 });
  expect([closedAt(undefined, flat), closedAt(2348.4, flat)]).toEqual([flat, flat]);
});

test("positions of several symbols have no common name", () => {
  const name = (...symbols: string[]) =>
    commonSymbolName(
      symbols.map((symbol) => ({ symbol })),
      (s) => s.toLowerCase(),
    );
  expect([name("A", "A"), name("A", "B"), name()]).toEqual(["a", "Semua simbol", "Semua simbol"]);
});

test.each<[PositionSort, number[]]>([
  ["plDesc", [3, 1, 2]],
  ["plAsc", [2, 1, 3]],
  ["sym", [3, 2, 1]],
  ["openDesc", [1, 2, 3]],
  ["openAsc", [3, 2, 1]],
  ["newest", [3, 2, 1]],
  ["oldest", [1, 2, 3]],
  ["lot", [3, 2, 1]],
])("sorted by %s", (sort, tickets) => {
  // Tickets 2 and 3 tie on symbol and lot, and all three share one time. Sorting is stable, so a
  // sorter that returned 0 would leave 2 before 3; the expected order needs a tie-break.
  const rows = [
    position({ ticket: 1, symbol: "XAUUSD", profit: 5, price_open: 3, volume: 0.1 }),
    position({ ticket: 2, symbol: "EURUSD", profit: -5, price_open: 2, volume: 0.2 }),
    position({ ticket: 3, symbol: "EURUSD", profit: 9, price_open: 1, volume: 0.2 }),
  ];
  expect(rows.sort(POSITION_SORTERS[sort]).map(({ ticket }) => ticket)).toEqual(tickets);
});

const storage = fakeStorage();
const FRESH_VIEW = {
  kind: "pos",
  f: "all",
  of: "all",
  sort: "plDesc",
  osort: "near",
  buy: false,
  sell: false,
  own: false,
  all: true,
  sym: "",
};

// Fields are judged one by one: in the second text only "win" is usable. "toString" is there
// because every plain object inherits that name, so a careless lookup would accept it.
test.each<[string, object]>([
  ['{"sort":"lot"}', { sort: "lot" }],
  ['{"sort":"lots","buy":"yes","osort":"toString","f":"win","sym":7}', { f: "win" }],
  ["null", {}],
  ["[1]", {}],
  ["{", {}],
])("a stored view %s keeps what can be used", (text, taken) => {
  storage.set("zuv.pos.view.main", text);
  expect(positionsView("main").get()).toEqual({ ...FRESH_VIEW, ...taken });
});

test("a column sort is taken whole or not at all, and a heading steps through it", () => {
  const read = (text: string) => {
    storage.set("zuv.toolbox.sort", text);
    return toolboxSort.get();
  };
  expect(read('{"col":"pl","dir":-1}')).toEqual({ col: "pl", dir: -1 });
  expect(['{"col":"pl","dir":2}', '{"col":"profit","dir":1}', "null", "{"].map(read)).toEqual(Array(4).fill(undefined));
  // Another column starts at 1 whatever direction the last one had; the same heading then turns it
  // to -1, and once more clears it.
  const up = nextToolboxSort({ col: "sym", dir: -1 }, "pl");
  const down = nextToolboxSort(up, "pl");
  expect([up, down, nextToolboxSort(down, "pl")]).toEqual([{ col: "pl", dir: 1 }, { col: "pl", dir: -1 }, undefined]);
});
