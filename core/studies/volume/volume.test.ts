/*
 * Checks the volume profile on its own with small hand-made bars, then the two studies through
 * `calcBuiltin`. The profile cases come first because the tests of `vp` take `volumeProfile` as
 * their reference. Expected values for `vwapb` are worked out by hand and compared after rounding
 * to eight decimals. Several tests count on `candlesOf` starting at midnight UTC on a Monday,
 * which puts day, week and month borders at known bars.
 */
import { describe, expect, test } from "vitest";
import { Bars } from "../bars.ts";
import { calcBuiltin } from "../catalogue.ts";
import { candlesOf, realistic, rounded, told } from "../testing.ts";
import { type VolumeProfileData, volumeProfile } from "./volume-profile.ts";

/**
 * Stands for a bar without a value in the expected lists.
 */
const _ = null;

describe("volumeProfile", () => {
  /** Low, high and tick volume. */
  const barsOf = (rows: number[][]) => new Bars(candlesOf(rows.map(([low, high, vol]) => [low, high, low, high, vol])));
  // Over four rows of height 1 the first bar gives 10 to each and the second 30 to row 1. The
  // third has no range and sits on the upper edge, so its 6 go to the last row: 10, 40, 10, 16.
  const traded = [
    [0, 4, 40],
    [1, 2, 30],
    [4, 4, 6],
  ];

  // The total of `traded` is 76. A share of 0.5 asks for 38, which row 1 holds alone; 0.6 asks for
  // 45.6, and the tie between its neighbours goes up; 0.7 asks for 53.2 and takes the 16 as well;
  // 0.9 asks for 68.4 and needs the bottom row too.
  test.each<[string, number[][], number, Partial<VolumeProfileData>]>([
    ["half", traded, 0.5, { rows: [10, 40, 10, 16], poc: 1.5, val: 1, vah: 2 }],
    ["the upper of two equal neighbours", traded, 0.6, { val: 1, vah: 3 }],
    ["the fuller neighbour", traded, 0.7, { val: 1, vah: 4 }],
    ["nearly all", traded, 0.9, { val: 0, vah: 4 }],
    [
      "everything at the top",
      [
        [0, 1, 0],
        [3, 4, 9],
      ],
      0.95,
      { rows: [0, 0, 0, 9], poc: 3.5, val: 3, vah: 4 },
    ],
    [
      "no flight through a gap",
      [
        [0, 0, 4],
        [3, 3, 5],
        [8, 8, 1],
      ],
      0.9,
      { rows: [4, 0, 0, 5, 0, 0, 0, 1], val: 0, vah: 6 },
    ],
  ])("%s", (_name, rows, share, expected) => {
    // A case that lists no rows is computed with four, the number that `traded` is laid out for.
    const count = expected.rows?.length ?? 4;
    expect(volumeProfile(barsOf(rows), 0, rows.length - 1, count, share)).toMatchObject(expected);
  });

  test("none without movement or volume", () => {
    // Volume without a range: the row height would be 0 and the division by it meaningless.
    expect(
      volumeProfile(
        barsOf([
          [5, 5, 9],
          [5, 5, 9],
        ]),
        0,
        1,
        6,
        0.7,
      ),
    ).toBeNull();
    // A range without volume: there is no fullest row to start the value area from.
    expect(
      volumeProfile(
        barsOf([
          [1, 5, 0],
          [2, 3, 0],
        ]),
        0,
        1,
        6,
        0.7,
      ),
    ).toBeNull();
  });
});

describe("vp", () => {
  test("one profile of the newest closed bars", () => {
    const candles = realistic(1001);
    const { plots, events, draw } = calcBuiltin("vp", candles)!;
    // Of 1001 candles the last is still forming, so the 150 bars from 850 to 999 make the profile.
    // The plots have 151 levels because the forming bar repeats them.
    const { poc, vah, val, rows } = volumeProfile(new Bars(candles), 850, 999, 24, 0.7)!;
    for (const [key, level] of Object.entries({ poc, vah, val }))
      expect(plots[key]).toEqual([...new Array(850).fill(null), ...new Array(151).fill(level)]);
    expect(events).toBeUndefined();
    expect(draw!.hlines!.map(({ v, i1, text }) => [v, i1, text])).toEqual([
      [poc, 850, "POC"],
      [vah, 850, "VAH"],
      [val, 850, "VAL"],
    ]);
    const drawn = draw!.profile!.rows;
    expect(drawn.map(({ vol }) => vol)).toEqual(rows);
    expect(drawn.filter(({ tone }) => tone === 1).map(({ vol }) => vol)).toEqual([Math.max(...rows)]);
    // Tone 4 marks the rows outside the value area and tone 1 the fullest row. As rows run from
    // the lowest up, the first and last of the rest must meet `val` and `vah`.
    const area = drawn.filter(({ tone }) => tone !== 4);
    expect([area[0].lo, area[area.length - 1].hi]).toEqual([val, vah]);
  });

  test("every day shows the levels of the day before", () => {
    // Ten full days of 24 hourly bars, and one forming bar on the eleventh.
    const candles = realistic(241);
    const { plots, draw } = calcBuiltin("vp", candles, { mode: "day" })!;
    const days = Array.from({ length: 10 }, (_, day) => {
      return volumeProfile(new Bars(candles), day * 24, day * 24 + 23, 24, 0.7)!;
    });
    // A day's first bar is a gap that keeps the steps from being joined. The first day has no
    // predecessor, so `days[-1]` leaves it empty throughout.
    const shown = days.flatMap((_day, at) => [_, ...new Array(23).fill(days[at - 1]?.vah ?? _)]);
    expect(plots.vah.slice(0, 240)).toEqual(shown);
    expect(draw!.profiles!.map(({ i1, i2 }) => [i1, i2])).toEqual(
      [5, 6, 7, 8, 9].map((day) => [day * 24, day * 24 + 23]),
    );
    expect(draw!.hlines!.map(({ v }) => v)).toEqual(days.slice(5).map(({ poc }) => poc));
    expect(draw!.hlines!.map(({ text }) => text)).toEqual([_, _, _, _, "POC"].map((text) => text ?? undefined));
  });

  test("tells closes that leave the value area of the week before", () => {
    // Two bars a day: a week between 100 and 106 with most of it at 103, then a bar on each side.
    const week = [[100, 106, 100, 103, 60], ...new Array(13).fill([103.2, 103.8, 103.2, 103.8, 100])];
    const candles = candlesOf([...week, 103.5, 103, 105, 103.5, 101, 101], 720);
    const result = calcBuiltin("vp", candles, { mode: "week", rows: 6 })!;
    // The wide bar puts 10 into each of six rows, and the 13 narrow ones add 1300 to the row from
    // 103 to 104. That row alone exceeds 70% of 1360, so its edges are the value area and its
    // middle is 103.5.
    expect([result.plots.val[15], result.plots.poc[15], result.plots.vah[15]]).toEqual([103, 103.5, 104]);
    // Bar 17 closes exactly on the point of control, which is no crossing yet; bar 18 at 101
    // completes it. Bar 19 stays below and adds no event.
    expect(told(result)).toBe("16 above_vah 16 poc_up 18 below_val 18 poc_down");
  });
});

describe("vwapb", () => {
  /** Tick volumes 1, 1 and 2. */
  const rows = [10, 20, 30].map((price, i) => [price, price, price, price, [1, 1, 2][i]]);
  // The mean is (10 + 20 + 2 * 30) / 4 = 22.5, and the variance (156.25 + 6.25 + 2 * 56.25) / 4 =
  // 68.75.
  const sd = Math.sqrt(68.75);

  test.each<[Record<string, unknown>, number[][], Record<string, (number | null)[]>, string]>([
    [
      {},
      rows,
      {
        vwap: [10, 15, 22.5],
        u1: [10, 20, 22.5 + sd],
        l1: [10, 10, 22.5 - sd],
        u2: [10, 25, 22.5 + 2 * sd],
        l2: [10, 5, 22.5 - 2 * sd],
        u3: [_, _, _],
      },
      "1 cross_up",
    ],
    [{ bands: 0 }, rows, { vwap: [10, 15, 22.5], u1: [_, _, _], l1: [_, _, _] }, "1 cross_up"],
    [{ mult: 0.1 }, rows, { u2: [10, 16, 22.5 + sd / 5] }, "1 cross_up 1 above_band2"],
    [{ mult: 0.1, bands: 1 }, rows, { u1: [10, 15.5, 22.5 + sd / 10], u2: [_, _, _] }, "1 cross_up"],
    // A narrow day in a high price; a bar without ticks weighs 1.
    [{}, [1e6, 1e6 + 0.01].map((price) => [price, price, price, price, 0]), { u1: [1e6, 1e6 + 0.01] }, "1 cross_up"],
  ])("%j of %j", (inputs, bars, plots, events) => {
    const result = calcBuiltin("vwapb", candlesOf(bars), inputs)!;
    // Matches just the plots that a case names. At bar 1 the mean is 15 and the deviation 5, so
    // `mult` 0.1 puts `u2` at 15 + 2 * 0.1 * 5 = 16.
    expect(rounded(result.plots)).toMatchObject(rounded(plots));
    expect(told(result)).toBe(events);
  });

  // Two bars a day from Monday, 1 January 2024 on.
  test.each([
    ["day", Array.from({ length: 34 }, (_, day) => 2 * day + 2)],
    ["week", [14, 28, 42, 56]],
    ["month", [62]],
  ])("a gap where a new %s begins", (anchor, gaps) => {
    // 70 bars make 35 days: weeks begin 14 bars apart, and February after 31 * 2 = 62.
    const candles = candlesOf(
      Array.from({ length: 70 }, (_, i) => 100 + i),
      720,
    );
    const { vwap } = calcBuiltin("vwapb", candles, { anchor })!.plots;
    expect(vwap.flatMap((value, i) => (value === null ? i : []))).toEqual(gaps);
    // The bar in the gap shows no value but still counts: with equal volumes the next one averages
    // 100 + i and 101 + i.
    for (const i of gaps) if (i < 69) expect(vwap[i + 1]).toBeCloseTo(100.5 + i, 9);
  });
});
