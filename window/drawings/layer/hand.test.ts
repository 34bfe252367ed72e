/*
 * Plays pointer strokes and keys through a `DrawingHand` and compares the stored drawings, read
 * back as bars and prices. `desk` sets up the editor, hand and keys for a test, and its helpers
 * turn lists of pixels into gestures. On the linear scale a bar is 10 px wide and a price unit 5
 * px high, so x / 10 is the bar and 200 - y / 5 the price: (100, 400) is bar 10 at 120.
 */
import { beforeEach, describe, expect, test, vi } from "vitest";
import { fakeStorage } from "../../base/state/testing.ts";
import { DrawingEditor } from "../editor.ts";
import { keepTool, lockAll } from "../prefs.ts";
import type { DrawingTool } from "../record.ts";
import { bar, settled, sketch, testDrawings, testGeometry } from "../testing.ts";
import { DrawingHand } from "./hand.ts";
import { DrawingKeys } from "./keys.ts";
import { noteDraft } from "./note-draft.ts";

// `void` keeps the result from vitest, which would call a returned function as a cleanup.
beforeEach(() => void fakeStorage());

function desk(geo = testGeometry()) {
  const { drawings } = testDrawings();
  const editor = new DrawingEditor(drawings);
  const host = { onGrid: vi.fn() };
  // The list is read anew at each call, so a stroke can find the lines that earlier strokes
  // stored.
  const hand = new DrawingHand(editor, () => ({ geo, drawings: drawings.list, ...host }));
  const keys = new DrawingKeys(hand);
  // The first spot is the press, which the caller has made already. A way of one spot is thus a
  // click without any move.
  const pull = (way: number[][]) => {
    const spots = way.map(([x, y]) => ({ x, y }));
    for (const spot of spots.slice(1)) hand.move(spot);
    hand.release(spots[spots.length - 1]);
  };
  return {
    ...{ drawings, editor, hand, host, keys },
    /** Each stroke is a press, its moves and a release. */
    draw(tool: DrawingTool, ...strokes: number[][][]) {
      editor.pick(tool);
      for (const way of strokes) {
        hand.press({ x: way[0][0], y: way[0][1] }, tool);
        pull(way);
      }
    },
    // Takes the first drawing in the list whatever lies under the spot, so no hit test is
    // involved.
    drag(grip: number | null, ...way: number[][]) {
      hand.take(drawings.list[0], grip, { x: way[0][0], y: way[0][1] });
      pull(way);
    },
    press: (key: string, shiftKey = false) =>
      keys.down({ key, shiftKey, altKey: false, ctrlKey: false, metaKey: false }, geo),
    /** As bars and prices. */
    points: () => drawings.list.map(({ points }) => points.map(({ t, p }) => [(t - bar(0)) / 3600, p])),
  };
}

describe("making", () => {
  // The slipped click moves by (3, 4), exactly 5 px, which still counts as a click and arms the
  // draft. In the brush stroke, (101, 251) is only 1.4 px from the start and is skipped, while
  // (105, 251) is taken. Its bar of 10.5 shows that strokes don't snap to bars.
  test.each<[string, DrawingTool, number[][][], number[][]]>([
    [
      "a drag",
      "trend",
      [
        [
          [100, 400],
          [300, 100],
        ],
      ],
      [
        [10, 120],
        [30, 180],
      ],
    ],
    [
      "two clicks, of which one slipped by 5 px",
      "trend",
      [
        [
          [100, 400],
          [103, 404],
        ],
        [[300, 100]],
      ],
      [
        [10, 120],
        [30, 180],
      ],
    ],
    [
      "a drag and a click",
      "channel",
      [
        [
          [100, 400],
          [300, 100],
        ],
        [[200, 50]],
      ],
      [
        [10, 120],
        [30, 180],
        [20, 190],
      ],
    ],
    [
      "one click",
      "long",
      [[[100, 250]]],
      [
        [10, 150],
        [30, 142],
        [30, 166],
      ],
    ],
    [
      "one click",
      "short",
      [[[100, 250]]],
      [
        [10, 150],
        [30, 158],
        [30, 134],
      ],
    ],
    [
      "a stroke, a point every 3 px",
      "brush",
      [
        [
          [100, 250],
          [101, 251],
          [105, 251],
        ],
      ],
      [
        [10, 150],
        [10.5, 149.8],
      ],
    ],
  ])("by %s: %s", (_how, tool, strokes, points) => {
    // `points` is already the expected value here, so the desk's method of that name stays in
    // `at`.
    const { draw, editor, ...at } = desk();
    draw(tool, ...strokes);
    expect(at.points()).toEqual([points]);
    // Without the tool kept, a finished drawing puts the tool away and is itself selected.
    expect([editor.tool.get(), editor.selected.get()?.kind]).toEqual([null, tool]);
  });

  test("a ruler, a grid, a note's press and a stroke without length store nothing", () => {
    const { draw, hand, host, drawings } = desk();
    draw("ruler", [
      [100, 400],
      [300, 100],
    ]);
    draw("grid", [
      [100, 400],
      [300, 100],
    ]);
    draw("note", [[100, 400]]);
    // A press alone gives one point, and a stroke needs two, so the release discards the draft.
    draw("brush", [[100, 400]]);
    expect(hand.measurement.get()).toHaveLength(2);
    expect(host.onGrid).toHaveBeenCalledWith(120, 180);
    expect(noteDraft.get()).toMatchObject({ point: { t: bar(10), p: 120 }, x: 100, y: 400 });
    expect(drawings.list).toEqual([]);
  });

  // The press at 257 is 7 px from the line at 250, so it takes that line down to 300, which is
  // price 140. The press at 308 is 8 px from there, and so makes a second line at 138.4.
  test("with the tool kept, a press within 7 px takes the line that is there", () => {
    const { draw, points, editor } = desk();
    keepTool.set(true);
    draw(
      "hline",
      [[100, 250]],
      [
        [500, 257],
        [500, 300],
      ],
      [[500, 308]],
    );
    expect(points()).toEqual([[[10, 140]], [[50, 138.4]]]);
    expect(editor.tool.get()).toBe("hline");
  });

  // The pen begins at bar 50 and price 150. With Shift an arrow goes 10 bars or 8 in price;
  // without it, one bar. The second drawing starts where the pen was left.
  test("by keys", () => {
    const { editor, press, points } = desk();
    editor.pick("trend");
    for (const key of ["Enter", "ArrowRight", "ArrowUp", "Enter"]) press(key, true);
    editor.pick("marker");
    for (const key of ["Enter", "ArrowLeft", "Enter"]) press(key);
    expect(points()).toEqual([
      [
        [50, 150],
        [60, 158],
      ],
      [
        [60, 158],
        [59, 158],
      ],
    ]);
  });
});

describe("moving", () => {
  const POSITION = [
    [10, 150],
    [30, 140],
    [30, 170],
  ];

  // Moving by (34, -50) is 3.4 bars, rounded to 3, and 10 up in price. A move of (2, 3) is 3.6 px
  // and stays under the slack of 4. The way to y 2000 would push prices below zero, so the hand
  // keeps the last points that could be stored, those of y 250.
  test.each<[string, number | null, number[][], number[][]]>([
    [
      "as a whole",
      null,
      [
        [200, 200],
        [234, 150],
      ],
      [
        [13, 160],
        [33, 150],
        [33, 180],
      ],
    ],
    [
      "by its stop, which takes the target's time along",
      1,
      [
        [300, 300],
        [400, 350],
      ],
      [
        [10, 150],
        [40, 130],
        [40, 170],
      ],
    ],
    [
      "by less than 4 px",
      null,
      [
        [200, 200],
        [202, 203],
      ],
      POSITION,
    ],
    [
      "no further than prices go",
      null,
      [
        [200, 200],
        [200, 250],
        [200, 2000],
      ],
      [
        [10, 140],
        [30, 130],
        [30, 160],
      ],
    ],
  ])("%s", async (_how, grip, way, after) => {
    const { drawings, drag, points } = desk();
    void drawings.add({ kind: "long", points: sketch("long", POSITION).points });
    drag(grip, ...way);
    await settled();
    expect(points()).toEqual([after]);
    drawings.undo();
    // Compared by identity: a row that expects `POSITION` itself made no change, so the undo takes
    // back the adding instead.
    expect(points()).toEqual(after === POSITION ? [] : [POSITION]);
  });

  // On this scale 500 px down halves a price, so 100 and 200 become 50 and 100. Taking off an
  // equal amount would have changed their ratio.
  test("on a logarithmic scale a drawing keeps its shape", () => {
    const { draw, drag, points } = desk(testGeometry("log"));
    draw("trend", [
      [100, 500],
      [200, 0],
    ]);
    drag(null, [150, 250], [150, 750]);
    expect(points()).toEqual([
      [
        [10, 50],
        [20, 100],
      ],
    ]);
  });

  test("a held key is one step; under a lock a drawing is selected, and no more", () => {
    const { draw, drag, press, keys, points, drawings, editor } = desk();
    draw("vline", [[100, 250]]);
    // The new line is already selected, so the arrows move it: two bars on and one pixel down,
    // which is 0.2 in price.
    for (const key of ["ArrowRight", "ArrowRight", "ArrowDown"]) press(key);
    // Letting go stores the three presses as a single change, which is why one undo brings back
    // bar 10.
    keys.up();
    expect(points()).toEqual([[[12, 149.8]]]);
    drawings.undo();

    lockAll.set(true);
    editor.select(null);
    drag(null, [100, 250], [300, 250]);
    // The drag has selected the line again, yet the key is refused, as `false` tells, and the line
    // stays at bar 10.
    expect(press("ArrowRight")).toBe(false);
    expect([points(), editor.selected.get()?.kind]).toEqual([[[[10, 150]]], "vline"]);
  });
});
