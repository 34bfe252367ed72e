/*
 * Checks what drawings look like as finished pictures: path strings, label texts and positions,
 * and grips. Most cases go from `sketch` through `pictureOf` on a made-up geometry, so the numbers
 * expected are pixels. On its normal scale a bar is 10 px wide and 1 of price is 5 px high, with
 * price 150 at y 250. The later tests turn to labels that must make room for one another in a set,
 * to the running VWAP sums and to the parsing and colours of Fibonacci levels.
 */
import { describe, expect, test } from "vitest";
import { type ChartDrawing, DRAWING_KINDS } from "../../../shared/drawings.ts";
import { madeUpDrawings } from "../../dev/drawing-data.ts";
import { pictureMaker, type Sketch, stackLabels } from "../layer/pictures.ts";
import { candleAt, sketch, testGeometry } from "../testing.ts";
import { fibLevelColor, parseFibLevels, typedFibLevels } from "./parts/fib-levels.ts";
import { vwapFrom } from "./parts/vwap-sums.ts";

/**
 * Prices climb from 110 to 189.2, at indexes 0 to 99, so a point at -1 or 101 has no candle.
 */
const candles = Array.from({ length: 100 }, (_, i) => candleAt(i, 110 + i * 0.8));
/**
 * Each call makes a new picture maker, so nothing built for one case is reused in the next.
 */
const pictureOf = (drawing: Sketch, geo = testGeometry("normal", candles)) => pictureMaker(geo, true)(drawing);
/**
 * Undefined stands for no picture at all, which is what the VWAP cases without a candle expect.
 */
const texts = (drawing: Sketch) => pictureOf(drawing)?.labels?.map(({ text }) => text);
/**
 * Takes the first path with the look "line", so guides and bands don't count.
 */
const lineOf = (drawing: Sketch) => pictureOf(drawing)?.paths.find(({ look }) => look === "line")?.d;
const SET = { set: "analisa:H1" };

test.each(["normal", "log", "inverted"] as const)("every kind has a picture on the %s scale", (scale) => {
  for (const drawing of madeUpDrawings("XAUUSD", candles, DRAWING_KINDS.length)) {
    const picture = pictureOf(drawing, testGeometry(scale, candles));
    expect(
      picture?.paths.some(({ d }) => d !== ""),
      drawing.kind,
    ).toBe(true);
    // JSON.stringify writes a bare NaN or Infinity as null, while inside a path string they keep
    // their names: hence all three words.
    expect(JSON.stringify(picture), drawing.kind).not.toMatch(/NaN|Infinity|null/);
  }
});

test("what was drawn late within one candle's time stands at that candle, and a line that leads on where it is read", () => {
  const late = [
    [4.6, 150],
    [4.8, 140],
  ];
  // Index 4.6 falls back to candle 4, at x 40.
  expect(lineOf(sketch("vline", [late[0]]))).toBe("M40 0L40 500");
  // Both points belong to candle 4, yet they end up 1 px to either side of x 40, so the line keeps
  // a slope.
  expect(lineOf(sketch("trend", late))).toBe("M39 250L41 300");
  // A ray keeps the exact place, 4.6 bars or x 46, because its direction depends on it.
  expect(lineOf(sketch("ray", late))).toMatch(/^M46 250L/);
});

// Worked numbers: the long gains 166 − 150 = 16, or 10.67% of the entry, and risks 8, hence R:R 2.
// With its stop at 162 the risk is −12, so the ratio is NaN and shows as a dash. The extension
// adds 1.618 times the first move of 20 to 130, which gives 162.36. In the pattern XA is 40 and AD
// is 30, hence 0.750.
test.each<[string, Sketch, string[] | undefined]>([
  [
    "a zone without text",
    sketch("zone", [
      [1, 150],
      [9, 140],
    ]),
    ["140,00 – 150,00"],
  ],
  [
    "a position",
    sketch("long", [
      [1, 150],
      [9, 142],
      [9, 166],
    ]),
    ["TP 166,00 · +16,00 (10,67%)", "SL 142,00 · −8,00 (5,33%)", "Long 150,00 · R:R 2,00"],
  ],
  [
    "a short position",
    sketch("short", [
      [1, 150],
      [9, 158],
      [9, 134],
    ]),
    ["TP 134,00 · +16,00 (10,67%)", "SL 158,00 · −8,00 (5,33%)", "Short 150,00 · R:R 2,00"],
  ],
  [
    "a position whose stop lies where it gains",
    sketch("long", [
      [1, 150],
      [9, 162],
      [9, 166],
    ]),
    ["TP 166,00 · +16,00 (10,67%)", "SL 162,00 · +12,00 (8,00%)", "Long 150,00 · R:R –"],
  ],
  [
    "a retracement",
    sketch(
      "fib",
      [
        [1, 120],
        [9, 160],
      ],
      { text: "0 0.5 1" },
    ),
    ["0 (160,00)", "0,500 (140,00)", "1 (120,00)"],
  ],
  [
    "an extension",
    sketch(
      "fibext",
      [
        [1, 120],
        [5, 140],
        [9, 130],
      ],
      { text: "1 1.618" },
    ),
    ["1 (150,00)", "1,618 (162,36)"],
  ],
  [
    "a pattern's ratios",
    sketch("xabcd", [
      [1, 110],
      [2, 150],
      [3, 130],
      [4, 140],
      [5, 120],
    ]),
    [..."XABCD", "0,500", "0,500", "2,000", "AD/XA 0,750"],
  ],
  ["a long note", sketch("note", [[1, 150]], { text: "x".repeat(50) }), [`${"x".repeat(39)}…`]],
  [
    "a measurement",
    {
      ...sketch("trend", [
        [0, 100],
        [14, 101],
      ]),
      kind: "ruler",
    },
    ["+1,00 (+1,00%) · 14 candle"],
  ],
  ["a VWAP anchored after the last candle", sketch("avwap", [[101, 150]]), undefined],
  ["a VWAP anchored before the first", sketch("avwap", [[-1, 150]]), undefined],
])("the labels of %s", (_what, drawing, labels) => expect(texts(drawing)).toEqual(labels));

test("a measurement is written over it, and near the plot's top, where the legend stands, under it", () => {
  const heightOf = (top: number) => {
    const measured = sketch("trend", [
      [10, top],
      [14, 180],
    ]);
    return pictureOf({ ...measured, kind: "ruler" })?.labels?.[0].y;
  };
  // Price 185 lies at y 75, and the text goes 13 px above it. Price 195 lies at y 25, too near the
  // top, so the text goes 21 px under the lower end, which is at y 100.
  expect([heightOf(185), heightOf(195)]).toEqual([75 - 13, 100 + 21]);
});

// Ends at -30, 1030 and 530 are cuts 30 px outside a plot of 1000 by 500. In the last case both
// points lie below the plot, but level -5 comes to 40 + 5 · 20 = 140, which is y 300.
test.each<[string, Sketch, string | undefined]>([
  [
    "a ray from far before the plot",
    sketch("ray", [
      [-9000, 150],
      [-8000, 150],
    ]),
    "M-30 250L1030 250",
  ],
  [
    "a ray that points away",
    sketch("ray", [
      [-8000, 150],
      [-9000, 150],
    ]),
    undefined,
  ],
  [
    "an upright extended line",
    sketch("extended", [
      [5, 150],
      [5, 160],
    ]),
    "M50 530L50 -30",
  ],
  [
    "a trend line across the plot",
    sketch("trend", [
      [-50_000, 150],
      [50_000, 150],
    ]),
    "M-30 250L1030 250",
  ],
  [
    "a channel through its third point",
    sketch("channel", [
      [0, 120],
      [20, 140],
      [10, 150],
    ]),
    "M0 400L200 300M0 300L200 200",
  ],
  [
    "a retracement whose level alone is in view",
    sketch(
      "fib",
      [
        [0, 20],
        [9, 40],
      ],
      { text: "-5 0" },
    ),
    "M0 300H90",
  ],
])("the line of %s", (_what, drawing, d) => expect(lineOf(drawing)).toBe(d));

// The second case starts at x 940 and would end at 1140: its grips stop at 1000 − 32 = 968, and
// its texts, too long for the room left, end at 940 − 6 = 934.
test.each([
  ["in the middle", 20, [200, 400, 400], 206],
  ["from the newest bar on", 94, [940, 968, 968], 934],
])("a position %s keeps its grips and its texts in view", (_where, first, grips, textX) => {
  const points = [150, 142, 166].map((price, i) => [i === 0 ? first : first + 20, price]);
  const picture = pictureOf(sketch("long", points))!;
  expect(picture.grips!.map(({ x }) => x)).toEqual(grips);
  expect(picture.labels!.map(({ x }) => x)).toEqual([textX, textX, textX]);
});

test("what is out of sight isn't even placed, and a record is built once", () => {
  // Asking this geometry for an index fails the test, so a null picture proves that the drawing
  // was dropped before its points were placed.
  const blind = { ...testGeometry(), indexOfTime: () => expect.unreachable() };
  for (const points of [
    [
      [-90, 150],
      [-50, 150],
    ],
    [
      [200, 150],
      [300, 150],
    ],
    [
      [1, 20],
      [9, 30],
    ],
  ]) {
    expect(pictureOf(sketch("rect", points), blind)).toBeNull();
  }
  const [make, drawing] = [pictureMaker(testGeometry(), true), sketch("hline", [[-900, 150]])];
  // `toBe` compares identity: the second call must hand back the very same object.
  expect(make(drawing)).toBe(make(drawing));
});

test("of labels that fall on one another only the first stays", () => {
  const ladder = (top: number) =>
    texts(
      sketch("fib", [
        [10, 150],
        [20, top],
      ]),
    );
  // From 150 to 150.5 is only 2.5 px, so all seven levels crowd together and just level 0, at the
  // second point, keeps its label.
  expect([ladder(190)?.length, ladder(150.5)]).toEqual([7, ["0 (150,50)"]]);
});

describe("in a set", () => {
  test("close lines keep each their own name, in whatever order they were drawn, and one between two has none", () => {
    const built = (drawing: ChartDrawing) => ({ drawing, picture: pictureOf(drawing)! });
    // Gives each label's distance from its own line, in the order the prices came: -5 is above the
    // line, 13 under it, and undefined means that the name was dropped.
    const places = (...prices: number[]) => {
      const lines = prices.map((price) => built(sketch("hline", [[0, price]], { ...SET, text: "PDH" })));
      // The plot has 5 px for each 1 of price.
      return stackLabels(lines).map(({ picture: { labels, level } }) => labels![0] && labels![0].y - level!.y);
    };
    // 150 and 152 are 10 px apart, so the lower line's name moves under it; 120 is far enough away
    // to stay as it was.
    expect(places(150, 152, 120)).toEqual([13, -5, -5]);
    expect(places(152, 150)).toEqual([-5, 13]);
    expect(places(150, 154, 152)).toEqual([13, -5, undefined]);
    // The name under the second line would lie on that of the third.
    expect(places(154, 152, 148)).toEqual([-5, 13, 13]);
  });

  test("of two thin zones the upper one's label stays the upper one", () => {
    const zones = [150, 151].map((top) =>
      sketch(
        "zone",
        [
          [0, top],
          [9, top - 0.5],
        ],
        { ...SET, text: "OB" },
      ),
    );
    const built = zones.map((drawing) => ({ drawing, picture: pictureOf(drawing)! }));
    // The results keep the order of the input, so the zone with its top at 150 comes first. Y
    // grows downwards, which makes the difference positive.
    const [lower, upper] = stackLabels(built).map(({ picture }) => picture.labels![0].y);
    expect(lower - upper).toBeGreaterThanOrEqual(12);
  });

  test("a line beyond the plot points there; a swing's name keeps off its candle on either scale", () => {
    const [high, low] = [sketch("hline", [[0, 300]], SET), sketch("note", [[5, 150]], { ...SET, text: "HL" })];
    const both = [testGeometry(), testGeometry("inverted")];
    // Price 300 is off the scale, and which edge it lies beyond flips with the scale.
    expect(both.map((geo) => pictureOf(high, geo)?.level?.beyond)).toEqual(["above", "below"]);
    // Both scales put 150 at y 250. A low's name goes 13 px below on the normal scale and 6 px
    // above on the inverted one.
    expect(both.map((geo) => pictureOf(low, geo)?.labels?.[0].y)).toEqual([263, 244]);
  });
});

test("an anchored VWAP is continued from the candle that changed", () => {
  let reads = 0;
  const oldest = {
    ...candleAt(0),
    // Counts its reads, and would return another volume if the first candle were summed again.
    get tick_volume() {
      return ++reads;
    },
  };
  const list = [oldest, candleAt(1, 100, 3), candleAt(2, 200, 0)];
  // (100 · 3 + 200 · 1) / 4 = 125: the sum starts at candle 1, and a volume of zero weighs as 1.
  expect(vwapFrom(list, 1)(2)).toBe(125);
  // The last candle is replaced and one is added: (100 · 3 + 200 · 3 + 300 · 6) / 12 = 225.
  expect(vwapFrom([...list.slice(0, 2), candleAt(2, 200, 3), candleAt(3, 300, 6)], 1)(3)).toBe(225);
  expect(reads).toBe(1);
});

// The count of 2 to 12 is taken before duplicates go, so "0.5 0.5" passes with one level and
// thirteen zeros fail. Each level must lie from -5 to 10.
test.each([
  ["0 0.382;0.5  1", [0, 0.382, 0.5, 1]],
  ["0,5 1", [0.5, 1]],
  [" 0, 0.5, 1 ", [0, 0.5, 1]],
  ["1 0.5 0.5", [0.5, 1]],
  ["0.5 0.5", [0.5]],
  ["1", null],
  ["0 20", null],
  ["-6 1", null],
  ["0 one", null],
  ["0 ".repeat(13), null],
])("the levels %j", (text, levels) => expect(parseFibLevels(text)).toEqual(levels));

test("levels open for typing as the chart shows them, and are read again", () => {
  expect(typedFibLevels([0, 0.236, 1])).toBe("0 0,236 1");
  expect(parseFibLevels("0 0,236 1")).toEqual([0, 0.236, 1]);
});

test("a usual level has its colour, another one goes by its place", () => {
  // 0.3 is in no slot, so its place decides: 1 + 2 % 8 = 3, and place 8 wraps round to 1.
  expect([fibLevelColor(0.618, 0), fibLevelColor(2, 0), fibLevelColor(0.3, 2), fibLevelColor(0.3, 8)]).toEqual([
    4, 1, 3, 1,
  ]);
});
