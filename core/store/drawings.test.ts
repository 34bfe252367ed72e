import { beforeEach, expect, test, vi } from "vitest";
import type { DrawingPoint } from "../../shared/drawings.ts";
import { type DrawingInput, DrawingStore } from "./drawings.ts";

let account: string | undefined;
let drawings: DrawingStore;
const listener = vi.fn();
const points = (n: number): DrawingPoint[] => Array.from({ length: n }, (_, i) => ({ t: i * 60, p: 1.5 }));
const line: DrawingInput = { symbol: "XAUUSD", kind: "hline", points: points(1) };

beforeEach(() => {
  account = "A";
  listener.mockReset();
  drawings = new DrawingStore(":memory:", () => account, listener);
});

test.each<[Partial<DrawingInput>, string]>([
  [{ kind: "toString" }, 'unknown drawing kind "toString"'],
  [{ kind: "fib", points: points(3) }, "a fib drawing takes 2 point(s)"],
  [{ kind: "brush", points: points(501) }, "a brush drawing takes 2 to 500 point(s)"],
  [{ points: [{ t: 0, p: 0 }] }, "drawing points need a time (unix seconds) and a price above 0"],
  [{ points: [{ t: Number.NaN, p: 1 }] }, "drawing points need a time (unix seconds) and a price above 0"],
  [{ kind: "note", text: "  " }, "a note needs its text"],
  [{ color: 10 }, "color must be 0..9"],
  [{ width: 1.5 }, "width must be 1..4"],
  [{ tfs: ["H1", "hour"] }, "tfs must be timeframe names such as H1 or M15"],
  [{ z: 1_000_001 }, "z must be a whole number"],
  [{ symbol: " " }, "a drawing needs its symbol"],
])("refuses %j", (wrong, message) => {
  expect(() => drawings.add({ ...line, ...wrong })).toThrow(message);
  expect(listener).not.toHaveBeenCalled();
});

test("a drawing belongs to its account; a patch keeps what it doesn't name", () => {
  const drawing = drawings.add({ ...line, text: " entry ", tfs: ["H1", "H1"], color: 3, source: "ai-chat" });
  expect(drawing).toMatchObject({ account: "A", text: "entry", tfs: ["H1"], color: 3, width: 2, locked: false });
  expect(drawings.update(drawing.id, { locked: true, tfs: null })).toEqual({
    ...drawing,
    locked: true,
    tfs: null,
    updated_at: expect.any(String),
  });
  for (const other of ["B", undefined]) {
    account = other;
    expect(drawings.list()).toEqual([]);
    expect(drawings.get(drawing.id)).toBeUndefined();
    expect(drawings.remove(drawing.id)).toBe(false);
    expect(() => drawings.update(drawing.id, {})).toThrow(`no drawing ${drawing.id} on this account`);
  }
});

test("an AI's drawing keeps what its user's hand has changed, until they put that back", () => {
  const { id } = drawings.add({ ...line, text: "PDH", source: "ai-mcp" });
  const from = (...[patch, by]: [Parameters<DrawingStore["update"]>[1], "ai-mcp"?]) =>
    drawings.update(id, patch, by).user_changed_from;
  expect(from({ points: points(1), locked: true, hidden: true, tfs: ["H1"], z: 3 })).toBeUndefined();
  expect(from({ color: 5 }, "ai-mcp")).toBeUndefined();
  expect(from({ text: "mine" })).toEqual({ text: "PDH" });
  expect(from({ points: [{ t: 0, p: 9 }] })).toEqual({ text: "PDH", points: points(1) });
  expect(from({ text: "its", color: 1 }, "ai-mcp")).toEqual({ text: "PDH", points: points(1) });
  drawings.remove(id);
  expect(drawings.putBack(id).user_changed_from).toEqual({ text: "PDH", points: points(1) });
  expect(from({ text: "PDH", points: points(1) })).toBeUndefined();
});

test("a user's own drawing tells which AI has changed it, until that is undone or written anew", () => {
  const plan = drawings.add({ ...line, kind: "long", points: points(3), text: "Monday" });
  const after = (...[patch, by]: [Parameters<DrawingStore["update"]>[1], string?]) =>
    drawings.update(plan.id, patch, by).ai_changed;
  const [wide, moved] = [9, 8].map((p) => [...points(2), { t: 120, p }]);
  expect(after({ color: 5, hidden: true }, "mcp:Claude")).toBeUndefined();
  expect(after({ points: wide, text: "now" }, "mcp:Claude")).toEqual({
    by: "mcp:Claude",
    from: { points: points(3), text: "Monday" },
  });
  expect(after({ color: 1 }, "chat")?.by).toBe("mcp:Claude");
  expect(after({ points: moved, text: "Tuesday" })).toEqual({ by: "mcp:Claude", from: { points: points(3) } });
  expect(after({ points: points(3) })).toBeUndefined();

  const ais = drawings.add({ ...line, source: "ai-mcp" });
  expect(drawings.update(ais.id, { text: "its" }, "chat").ai_changed).toBeUndefined();
});

test("a removed drawing has two ways back, and is there once after both, as it was", () => {
  const { id } = drawings.add({ ...line, source: "ai-mcp" });
  const before = drawings.snapshot();
  const ways = [() => drawings.putBack(id), () => drawings.restore(before, "A", [])];
  for (const inOrder of [ways, ways.toReversed()]) {
    drawings.remove(id);
    for (const back of inOrder) {
      back();
      expect(drawings.snapshot()).toEqual(before);
    }
  }
  drawings.remove(id);
  account = "B";
  expect(() => drawings.putBack(id)).toThrow(`no drawing ${id} on this account`);
});

test("a symbol holds 200 drawings; a set that doesn't fit leaves the old one", () => {
  const items = (n: number) => Array.from({ length: n }, () => line);
  drawings.replaceSet("XAUUSD", "analisa:H1", items(20));
  for (let i = 0; i < 170; i++) drawings.add(line);
  expect(() => drawings.replaceSet("XAUUSD", "analisa:H1", items(31))).toThrow(
    "too many drawings on XAUUSD (max 200); delete some first",
  );
  expect(() => drawings.replaceSet("XAUUSD", "analisa:H1", [line, { ...line, color: 99 }])).toThrow("color");
  listener.mockReset();
  const { drawings: placed, replaced } = drawings.replaceSet("XAUUSD", "analisa:H1", items(30), "ai-mcp");
  expect([placed.length, replaced, drawings.list().length]).toEqual([30, 20, 200]);
  expect(listener.mock.calls.map(([{ action, ids }]) => [action, ids.length])).toEqual([
    ["remove", 20],
    ["add", 30],
  ]);
  expect(() => drawings.add(line)).toThrow("too many drawings on XAUUSD (max 200); delete some first");
  drawings.add({ ...line, symbol: "EURUSD" });
});

test("sets are hidden and removed by layer; a listener's failure undoes nothing", () => {
  listener.mockImplementation(() => {
    throw new Error("window closed");
  });
  const item = (layer: string) => ({ ...line, layer, locked: true });
  drawings.replaceSet("XAUUSD", "s", [item("zones"), item("zones"), item("fib")]);
  expect(drawings.showSet("XAUUSD", "s", true, "zones")).toBe(2);
  expect(drawings.showSet("XAUUSD", "s", true)).toBe(1);
  expect(drawings.removeSet("XAUUSD", "s", "fib")).toBe(1);
  expect(drawings.list().map(({ layer, hidden }) => [layer, hidden])).toEqual([
    ["zones", true],
    ["zones", true],
  ]);
});

test("removing by filter keeps the user's, the locked and those of every timeframe", () => {
  const onH1 = { tfs: ["H1", "H4"], source: "ai-chat" as const };
  const gone = drawings.add({ ...line, ...onH1 });
  const kept = [
    { ...onH1, locked: true },
    { ...onH1, source: "user" as const },
    { source: "ai-chat" as const },
    { ...onH1, symbol: "EURUSD" },
  ].map((other) => drawings.add({ ...line, ...other }).id);
  const filter = { symbol: "XAUUSD", sources: ["ai-chat", "ai-mcp"] as const, timeframe: "H1" };
  expect(drawings.removeWhere(filter)).toMatchObject({ removed: [gone], kept_locked: 1 });
  expect(drawings.list().map(({ id }) => id)).toEqual(kept);
});
