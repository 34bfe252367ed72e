/*
 * Checks where a trade's line, label, close button and handles can be touched, as pixel numbers
 * worked out from prices. The lines go straight to lineRows, or first through the grouping,
 * crowding and label placing that a case needs. Since yOf makes one price unit one pixel, a
 * difference in price is a distance on the screen, and the higher price has the smaller y. Widths
 * come from simple formulas, so each expected number can be worked out by hand.
 */
import { expect, test } from "vitest";
import { arrangeLines } from "./arrange.ts";
import { crowdsAmong, labelledLines } from "./crowds.ts";
import { placeLabels } from "./place-labels.ts";
import { isActive, lineRows, type RowPlot, rowCrowds } from "./rows.ts";
import { entry, level, yOf } from "./testing.ts";
import { groupLabels } from "./touchable.ts";
import { TradeHand } from "./trade-hand.ts";
import type { TradeLine } from "./trade-line.ts";

/**
 * Visible heights run from 10 to 410, so prices from 90 to 490 are inside. Tests spread this
 * object to add placed labels or another width.
 */
const plot = (labels: RowPlot["labels"] = "right"): RowPlot => ({
  plotW: 800,
  y: yOf,
  holds: (y) => y >= 10 && y <= 410,
  labels,
  // "SL" gets 29.2 and the ten characters of "BUY 0,10 l" get 82.
  labelWidth: (label) => label.length * 6.6 + 16,
  canClose: true,
});
/**
 * The lines are passed both as given and as painted, so none counts as hidden or moved by a drag.
 */
const rowsOf = (lines: TradeLine[], labels?: RowPlot["labels"]) => lineRows(lines, lines, plot(labels));
/**
 * The levels in `add` become handles, unless a line with the same id is given as well.
 */
const bare = entry("p1", "BUY", 300, { label: "BUY 0,10 l", add: [level("p1", "sl", 300), level("p1", "tp", 300)] });

test("lines at one price share the width; short ones that of the widest label", () => {
  const lines = [level("p1", "sl", 300), { ...level("p2", "tp", 305), label: "x".repeat(20) }, level("p3", "sl", 200)];
  const parts = (rows: ReturnType<typeof rowsOf>) => rows.map(({ from, to }) => `${from}-${to}`);
  // Heights 200 and 195 are within the 7 pixels that share the width, 300 is not.
  expect(parts(rowsOf(lines))).toEqual(["0-400", "400-800", "0-800"]);
  const short = lines.map((line) => ({ ...line, short: line.owner !== "p1" }));
  // The label of 20 characters is 148 wide, with the edge 156, which makes two shares of 78 from
  // 644 on. The first line isn't short itself, but in compact mode sharing puts it at the end too.
  // The third would need only 37.2 for its "SL", so the smallest length, 80, applies.
  expect(parts(rowsOf(short, "compact"))).toEqual(["644-722", "722-800", "720-800"]);
});

test("what is under the pointer is the label that one reads, and a covered line keeps a place beside it", () => {
  const lines = [level("p1", "sl", 300), level("p2", "tp", 302), level("p3", "sl", 307)].map((line) => ({
    ...line,
    short: true,
  }));
  // The third line gets no label, but must still have a part by which it can be taken.
  const shown = lines.slice(0, 2).map((line) => ({ line, y: yOf(line.price) }));
  const placed = placeLabels(shown, { plotW: 800, plotH: 500, top: 0 }, "right", () => 100);
  const rows = lineRows(lines, lines, { ...plot("compact"), placed });
  expect(rows.map(({ label }) => label && [label.x, label.x + label.width])).toEqual([
    [692, 792],
    [580, 680],
    undefined,
  ]);
  // Three shares of 80 / 3 start at 720. The first lies under its own label and stays whole. The
  // second, from 747 to 773, is wholly under the first's label and falls back to the 16 pixels
  // before it. The third is covered by both labels, so it goes before the leftmost.
  expect(rows.map(({ from, to }) => [Math.round(from), Math.round(to)])).toEqual([
    [720, 747],
    [676, 692],
    [564, 580],
  ]);
});

test.each([300, 318])(
  "short stops close together, the other's at %i, are all named, and taken where they are drawn",
  (price) => {
    // Nine pixels apart is more than the 7 that share a width, so each stop keeps its full 80
    // pixels.
    const lines = [level("p1", "sl", 309), level("o2", "sl", price)].map((line) => ({ ...line, short: true }));
    const shown = lines.map((line) => ({ line, y: yOf(line.price) }));
    const placed = placeLabels(shown, { plotW: 325, plotH: 500, top: 0 }, "compact", () => 140);
    const rows = lineRows(lines, lines, { ...plot("compact"), plotW: 325, placed });
    // If a label covered the other's line, only 8 pixels would be left beside it, and the part
    // would move to before the label.
    expect(rows.map(({ label, from, to }) => [label?.x, from, to])).toEqual([
      [177, 245, 325],
      [177, 245, 325],
    ]);
  },
);

test.each<[RowPlot["labels"], number[]]>([
  ["right", [8, 32, 68]],
  ["left", [772, 736, 700]],
  ["compact", [682, 646, 610]],
])("with labels %s the buttons stand at %j", (labels, places) => {
  // A close button of 20, two handles of 32 and two gaps of 4 take 92. They start at 8, or end at
  // 792, or in compact mode at 702, which is 800 less the label's 82 and two edges of 8. In the
  // last two cases the order is mirrored, with the close button rightmost.
  const { buttons } = rowsOf([bare], labels)[0];
  expect([buttons?.closeX, ...(buttons?.handles.map(({ x }) => x) ?? [])]).toEqual(places);
});

test("only own positions can be closed, and a level that is being placed has no handle", () => {
  // The first isn't own, and the order's id "o3:price" isn't that of a position. The stop of p1 is
  // among the lines, which leaves only the target as a handle.
  const lines = [entry("p2", "BUY", 200, { own: false }), entry("o3", "BUY LIMIT", 150), bare, level("p1", "sl", 250)];
  const handles = rowsOf(lines).map(({ buttons }) => buttons?.handles.map(({ line }) => line.id));
  expect(handles).toEqual([undefined, undefined, ["p1:tp"], undefined]);
});

test("a line outside the plot has a row only while it is in the hand", () => {
  // Price 50 is at height 450, past the plot's end at 410.
  const lines = [level("p1", "sl", 50)];
  expect(rowsOf(lines)).toEqual([]);
  expect(lineRows(lines, lines, plot(), "p1:sl")).toHaveLength(1);
});

test("in a crowd only the chosen one has buttons and a name, wherever the pointer passes", () => {
  const lines = [
    { ...bare, profit: -20 },
    entry("p2", "SELL", 317, { label: "SELL 0,10 l", profit: 4.5 }),
    entry("p3", "BUY", 310),
    entry("p4", "BUY", 335, { label: "alone" }),
  ];
  const crowds = crowdsAmong({ draw: lines, groups: [] }, plot());
  const [crowd, ...more] = rowCrowds(crowds, rowsOf(lines), plot());
  // The crowd is ordered by height, 183, 190, 200, not as given, and its y is the middle of the
  // first and last. The entry at 165 is 18 pixels from the next and stays out. The x of 110 is the
  // edge of 8, the buttons' room of 96 and 6 more.
  expect([crowd.rows.map(({ line }) => line.id), crowd.x, crowd.y, more]).toEqual([["p2", "p3", "p1"], 110, 191.5, []]);
  const active = (selected?: string) => crowd.rows.map((row) => isActive(row, crowd, { hovered: "p2", selected }));
  expect(active()).toEqual([false, false, false]);
  expect(active("p1")).toEqual([false, false, true]);

  const named = (selected?: string) => labelledLines(lines, crowds, { selected }).map((l) => l.label);
  // The two buys of 0.1 add up to 0,20, and −20 with 4.5 makes −15,50; p3 has no profit to add.
  expect(named()).toEqual(["3 entry berdekatan · BUY 0,20 / SELL 0,10 · −15,50", "alone"]);
  expect(named("p1")).toEqual(["BUY 0,10 l", "alone"]);
});

test("a crowd tells the lots of all that it counts: those that wait apart from what is open", () => {
  const orders = [entry("o2", "BUY LIMIT", 305), entry("o3", "BUY LIMIT", 310)];
  const named = (lines: TradeLine[]) => crowdsAmong({ draw: lines, groups: [] }, plot()).map(({ line }) => line.label);
  expect(named([entry("p1", "BUY", 300, { volume: 0.05 }), ...orders])).toEqual([
    "3 entry berdekatan · 0,05 lot terbuka, 0,20 lot menunggu",
  ]);
  expect(named(orders)).toEqual(["2 entry berdekatan · 0,20 lot"]);
});

test("in compact mode a group beside a single entry is one crowd with it, and two groups are none", () => {
  const average: TradeLine = { id: "avg:BUY", kind: "avg", type: "BUY", price: 301, label: "average" };
  const buys = [entry("p1", "BUY", 300), entry("p2", "BUY", 302)];
  const named = (lines: TradeLine[], selected?: string) => {
    const arranged = arrangeLines(lines, "compact", { y: yOf, digits: 0 }, { selected });
    const crowds = crowdsAmong(arranged, plot());
    const shown = labelledLines(arranged.draw, crowds, { selected }).map((line) => ({ line, y: yOf(line.price) }));
    const placed = placeLabels(shown, { plotW: 800, plotH: 500, top: 0 }, "compact", () => 100);
    // Only the name before the first separator matters here.
    return placed.map(({ line }) => line.label.split(" · ")[0]);
  };
  // The count is of entries, not of painted lines: two buys in the group and the sell.
  const one = [...buys, entry("p3", "SELL", 299), average];
  expect(named(one)).toEqual(["3 entry berdekatan"]);
  expect(named(one, "p3")).toEqual(["SELL"]);
  // A group's line and label may stand far from some of its entries.
  const ladder = [300, 285, 270, 255].map((price, n) => entry(`o${n}`, "BUY LIMIT", price));
  expect(named([entry("p1", "BUY", 310), ...ladder])).toEqual(["BUY", "BUY LIMIT ×4"]);
  expect(named([...buys, entry("p3", "SELL", 299), entry("p4", "SELL", 298)])).toEqual(["BUY ×2", "SELL ×2"]);
  // The average of entries further away would stand beside the close button as well.
  expect(named([entry("p1", "BUY", 250), entry("p2", "BUY", 352), entry("p3", "SELL", 299), average])).toEqual([
    ...["BUY", "BUY", "SELL"],
  ]);
});

test("an order at another's stop is named beside it and taken there, and its buttons stand before both", () => {
  const lines = [
    entry("o1", "SELL STOP", 300, { add: [level("o1", "tp", 300)] }),
    level("p2", "sl", 300),
    entry("p3", "BUY", 301, { own: false }),
  ];
  const shown = labelledLines(lines, [], {}).map((line) => ({ line: { ...line, short: true }, y: yOf(line.price) }));
  const placed = placeLabels(shown, { plotW: 800, plotH: 500, top: 0 }, "right", () => 100);
  expect(placed.map(({ line }) => line.id)).toEqual(["p2:sl", "p3", "o1:price"]);
  const rows = lineRows(lines, lines, { ...plot("compact"), placed });
  expect(rows.map(({ label }) => label?.x)).toEqual([468, 692, 580]);
  // This is 24 before the leftmost label at 468, although that label belongs to the order itself.
  expect(rows[0].buttons?.to).toBe(444);
});

test("a trade that is taken out of its group is also the chosen one of those beside it", () => {
  const lines = [entry("p1", "BUY", 300), entry("p2", "SELL", 301)];
  const hand = new TradeHand();
  hand.pick("p1");
  expect(
    labelledLines(lines, crowdsAmong({ draw: lines, groups: [] }, plot()), hand.state.get()).map(({ label }) => label),
  ).toEqual(["BUY"]);
});

test("beside an entry, a level or another group, a group is opened under its line, where its label stands", () => {
  const group = (type: string, price: number): TradeLine => ({ id: type, kind: "group", type, price, label: type });
  // Gives the distance from each group's line to the middle of its label, negative when above.
  // Lines of other kinds give no result.
  const places = (...lines: TradeLine[]) =>
    groupLabels(
      lines,
      placeLabels(
        lines.map((line) => ({ line, y: yOf(line.price) })),
        { plotW: 1000, plotH: 500, top: 0 },
        "right",
        ({ length }) => length,
      ),
      yOf,
    ).map(({ line, y }) => y - yOf(line.price));
  expect(places(entry("p1", "SELL", 300), group("BUY", 301))).toEqual([14]);
  expect(places({ ...level("p1", "sl", 300), short: true }, group("BUY", 301))).toEqual([14]);
  expect(places(group("BUY", 300), group("SELL", 301), group("BUY LIMIT", 200))).toEqual([-9, 14, -9]);
  // An average's label stands for the group's.
  const average: TradeLine = { id: "avg:BUY", kind: "avg", type: "BUY", price: 300, label: "average" };
  expect(places(entry("p1", "SELL", 300), average, group("BUY", 300))).toEqual([14]);
});
