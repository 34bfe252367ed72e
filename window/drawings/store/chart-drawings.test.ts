import { afterEach, expect, onTestFinished, test, vi } from "vitest";
import type { ChartDrawing } from "../../../shared/drawings.ts";
import { listen } from "../../base/state/events.ts";
import { lastingDeed } from "../../base/state/lasting-deed.ts";
import { drawingRestoreInput } from "../record.ts";
import { settled, sketch, testDrawings } from "../testing.ts";

const line = (price: number) => ({ kind: "hline" as const, points: [{ t: 1, p: price }] });
/**
 * Leaves out ids and dates and sorts by price, so that lists compare by content alone.
 */
const looks = (list: Iterable<ChartDrawing>) =>
  [...list].map(drawingRestoreInput).sort((a, b) => a.points[0].p - b.points[0].p);

// Also restores the clock when a test fails halfway.
afterEach(() => vi.useRealTimers());

test("an edit of a drawing that is still being stored shows at once, and is sent afterwards", async () => {
  const { drawings, main } = testDrawings();
  void drawings.add(line(1));
  // The add isn't awaited, so this is still the window's own negative id. It must go on finding
  // the drawing once that is stored as 1.
  const { id } = drawings.list[0];
  drawings.change(id, { color: 5 });
  expect(drawings.list).toMatchObject([{ id, color: 5 }]);
  await settled();
  expect([...main.stored.values()]).toMatchObject([{ id: 1, color: 5 }]);
  expect(drawings.find(id)).toMatchObject({ id: 1, color: 5 });
  drawings.undo();
  expect(drawings.list).toMatchObject([{ color: 0 }]);
});

test("what an AI has drawn since is newer than the user's last step, and only that", async () => {
  const { drawings, main } = testDrawings();
  const ofAi = { ...sketch("hline", [[0, 9]]), id: 9, source: "ai-chat" as const };
  const isNewer = () => (lastingDeed.get()?.stamp ?? 0) > drawings.peek().undo;
  // The first list sets the highest known id to 9 without noting a deed, as nothing was known
  // before it. Later, 9 coming back isn't above 9, but 10 is.
  drawings.take([ofAi]);
  await drawings.add(line(1));
  drawings.take([ofAi, ...main.stored.values()]);
  expect(isNewer()).toBe(false);
  // It was deleted, and is put back.
  drawings.take([...main.stored.values()]);
  drawings.take([ofAi, ...main.stored.values()]);
  expect(isNewer()).toBe(false);
  drawings.take([ofAi, ...main.stored.values(), { ...ofAi, id: 10 }]);
  expect(isNewer()).toBe(true);
});

test("what an AI did to the user's own drawings is undone first, and is no step once it was put back", async () => {
  const { drawings, main } = testDrawings();
  // Only the date is faked; real timers go on running.
  vi.useFakeTimers({ toFake: ["Date"] });
  for (const price of [1, 2]) await drawings.add(line(price));
  drawings.change(1, { locked: true });
  await settled();
  const own = structuredClone([...main.stored]);
  // Time passes before the change, so that the list isn't held back as older than the user's own
  // edits. The clones make it arrive as new records, as an answer would.
  const byAi = (change: () => void) => {
    vi.advanceTimersByTime(5000);
    change();
    drawings.take(structuredClone([...main.stored.values()]));
  };
  const move = (price: number) => () =>
    main.stored.set(1, { ...main.stored.get(1)!, ...line(price), updated_at: new Date().toISOString() });
  const { undo } = drawings.peek();
  byAi(move(5));
  byAi(move(6));
  byAi(() => void main.stored.delete(2));
  expect(drawings.peek().undo).toBeGreaterThan(undo);
  // Price 1 is what the first move started from, so both moves are forgotten, and the removal of 2
  // goes as that drawing is back. The undo stamp is then the user's own last step again.
  byAi(() => {
    main.stored = new Map(structuredClone(own));
  });
  expect(drawings.peek().undo).toBe(undo);

  byAi(move(5));
  drawings.undo();
  await settled();
  expect(main.stored.get(1)).toMatchObject({ ...line(1), locked: true });
  // The same list once more: the user's undo must not be recorded as a change by others, which
  // would end the redo.
  byAi(() => {});
  drawings.redo();
  await settled();
  expect(main.stored.get(1)).toMatchObject(line(5));
  drawings.undo();
  drawings.undo();
  await settled();
  expect(main.stored.get(1)).toMatchObject({ ...line(1), locked: false });
});

test("a text that was typed while an AI deleted its drawing brings that back; one that the user deleted stays gone", async () => {
  const { drawings, main } = testDrawings();
  vi.useFakeTimers({ toFake: ["Date"] });
  for (const price of [1, 2]) await drawings.add(line(price));
  vi.advanceTimersByTime(5000);
  drawings.remove(1);
  await settled();
  // The user removed 1 themselves, and only a removal by others can be reversed by typing, so this
  // does nothing.
  drawings.change(1, { text: "Mine" });
  expect(drawings.list).toMatchObject([{ id: 2 }]);
  const gone = main.stored.get(2)!;
  drawings.take([]);
  expect(drawings.list).toEqual([]);
  drawings.change(2, { text: "Typed" });
  await settled();
  expect(drawings.list).toMatchObject([{ id: 2, text: "Typed" }]);
  drawings.undo();
  expect(drawings.list).toMatchObject([{ id: 2, text: gone.text }]);
  // Bringing 2 back took the AI's removal out of the history, so the next step to undo is the
  // user's removal of 1.
  drawings.undo();
  await settled();
  expect(looks(drawings.list)).toMatchObject([line(1), line(2)]);
});

test("what is refused leaves the screen and the history, and says why until something succeeds", async () => {
  const { drawings, main } = testDrawings();
  await drawings.add(line(1));
  const [before, stamps] = [drawings.list, drawings.peek()];
  main.refuses = () => true;
  const added = drawings.add(line(2));
  // This step belongs to a drawing whose add is refused, so it must leave the history together
  // with that add.
  drawings.change(drawings.list[1].id, { color: 1 });
  drawings.change(1, { color: 5 });
  drawings.remove(1);
  expect(drawings.list).toMatchObject([{ color: 1 }]);
  await settled();
  expect(await added).toBeNull();
  expect(drawings.state.get()).toMatchObject({ list: before, error: "refused" });
  expect(drawings.peek().undo).toBe(stamps.undo);

  main.refuses = () => false;
  drawings.change(1, { width: 3 });
  await settled();
  expect(drawings.state.get().error).toBeNull();
});

test("of a deletion that is refused in part, undo brings back only what went", async () => {
  const { drawings, main } = testDrawings();
  for (const price of [1, 2]) await drawings.add(line(price));
  main.refuses = ({ id }) => id === 1;
  drawings.removeAll();
  await settled();
  expect(drawings.state.get()).toMatchObject({ list: [{ id: 1 }], error: "refused" });
  // The step named both drawings. As 1 is still there, undo adds only 2 and narrows the step to
  // it.
  drawings.undo();
  await settled();
  expect(looks(main.stored.values())).toMatchObject([line(1), line(2)]);
});

test("a removal is one step; what it brings back keeps its author and set, and older steps follow it", async () => {
  const { drawings, main } = testDrawings();
  const ofSet = {
    source: "ai-chat" as const,
    set: "analisa:H1",
    layer: "zones",
    dim: true,
    tfs: ["H1"],
    z: 3,
    hidden: true,
  };
  await drawings.add({ ...line(1), ...ofSet });
  await drawings.add(line(2));
  drawings.change(1, { color: 4 });
  drawings.removeAll();
  drawings.undo();
  await settled();
  expect([...main.stored.values()]).toMatchObject([{ id: 1, color: 4, ...ofSet }, { id: 2 }]);
  // The colour step still names id 1, which must reach the drawing after its removal and return.
  drawings.undo();
  await settled();
  expect(main.stored.get(1)?.color).toBe(0);
  drawings.redo();
  drawings.redo();
  await settled();
  expect(main.stored.size).toBe(0);
});

test("what an AI changed and its user has put back isn't done again by a redo, and their own steps are", async () => {
  const { drawings, main } = testDrawings();
  for (const price of [1, 2]) await drawings.add(line(price));
  const own = structuredClone([...main.stored]);
  drawings.change(1, { points: line(5).points });
  drawings.removeAll();
  await settled();
  main.stored = new Map(own);
  vi.useFakeTimers({ now: Date.now() + 5000 });
  drawings.take([...main.stored.values()]);
  vi.useRealTimers();
  // Both drawings are there already, so undoing the removal adds nothing and empties that step.
  // Drawing 1 is at price 1 again, so the move to 5 is forgotten. Undoing the two adds then clears
  // the store.
  while (drawings.state.get().canUndo) drawings.undo();
  await settled();
  expect(main.stored.size).toBe(0);
  // Redoes the two adds and then the emptied removal, which takes nothing away; the move to 5
  // doesn't return.
  while (drawings.state.get().canRedo) drawings.redo();
  await settled();
  expect(looks(main.stored.values())).toMatchObject([line(1), line(2)]);
});

test("after an undo, what its user puts back in another way is there once, and can be deleted", async () => {
  const { drawings, main } = testDrawings();
  for (const price of [1, 2]) await drawings.add(line(price));
  const before = [...main.stored];
  drawings.removeAll();
  drawings.undo();
  await settled();
  main.stored = new Map([...main.stored, ...before]);
  drawings.take([...main.stored.values()]);
  expect(drawings.list).toHaveLength(2);
  drawings.removeAll();
  await settled();
  expect([drawings.list.length, main.stored.size]).toEqual([0, 0]);
});

test("a drawing tells where it was moved to, also by an undo, and not if that was refused", async () => {
  const { drawings, main } = testDrawings();
  // Each entry is the price before and the price after. The colour change adds none, as its patch
  // has no points.
  const moves: number[][] = [];
  onTestFinished(
    listen("zuv:drawing-moved", ({ drawing, to }) => moves.push([...drawing.points, ...to].map(({ p }) => p))),
  );
  await drawings.add(line(1));
  drawings.change(1, { color: 4 });
  drawings.change(1, { points: line(2).points });
  drawings.undo();
  await settled();
  main.refuses = () => true;
  drawings.redo();
  await settled();
  expect(moves).toEqual([
    [1, 2],
    [2, 1],
  ]);
});

test("a hundred steps are kept, and a new one ends what could be redone", async () => {
  const { drawings } = testDrawings();
  await drawings.add(line(1));
  // With the add these are 101 steps. The oldest, the add, drops out, so undoing all leaves the
  // drawing at z 0 instead of removing it.
  for (let z = 1; z <= 100; z++) drawings.change(1, { z });
  while (drawings.state.get().canUndo) drawings.undo();
  expect(drawings.list).toMatchObject([{ z: 0 }]);
  expect(drawings.peek().redo).toBeGreaterThan(drawings.peek().newest);
  drawings.change(1, { z: 7 });
  expect(drawings.state.get().canRedo).toBe(false);
});

test("a late answer doesn't take a fresh change back, and unchanged drawings stay the same records", async () => {
  vi.useFakeTimers({ toFake: ["Date"] });
  const { drawings, main } = testDrawings();
  const old = [await drawings.add(line(1)), await drawings.add(line(2))].flatMap((one) => one ?? []);
  vi.advanceTimersByTime(10);
  drawings.change(1, { color: 5 });
  await settled();
  const { list } = drawings;
  vi.advanceTimersByTime(2000);
  // This list is from before the colour change and comes 2 seconds after it, so it is passed over,
  // and even the array stays the same. At 3.5 seconds, below, the same content is believed.
  drawings.take(structuredClone(old));
  expect(drawings.list).toBe(list);
  drawings.take([
    { ...main.stored.get(1)!, color: 7 },
    { ...sketch("hline", [[0, 9]]), id: 9 },
  ]);
  expect(drawings.list).toMatchObject([{ color: 7 }, { id: 9 }]);
  vi.advanceTimersByTime(1500);
  drawings.take(old);
  expect(drawings.list[0].color).toBe(0);
});

test("a late answer neither takes a new drawing away nor brings a deleted one back, unless no other comes", async () => {
  const { drawings } = testDrawings();
  await drawings.add(line(1));
  const before = drawings.list;
  const added = await drawings.add(line(2));
  drawings.remove(1);
  await settled();
  // `setTimeout` is faked too, since `take` uses it to try a doubted list again.
  vi.useFakeTimers({ toFake: ["Date", "setTimeout", "clearTimeout"] });
  drawings.take(before);
  expect(drawings.list).toEqual([added]);
  vi.advanceTimersByTime(4000);
  expect(drawings.list).toEqual(before);
});

test("however fast edits, undos and redos come, the store ends as the screen showed, and all can be undone", async () => {
  for (let seed = 1; seed <= 40; seed++) {
    // A seeded generator, so a failing seed can be run again. The products stay far below 2^53 and
    // are therefore exact.
    let state = seed * 7919;
    const random = () => {
      state = (state * 48_271) % 2_147_483_647;
      return state / 2_147_483_647;
    };
    const { drawings, main } = testDrawings();
    // Gives 0 when the list is empty, an id that no drawing has, so the act does nothing.
    const any = () => drawings.list[Math.floor(random() * drawings.list.length)]?.id ?? 0;
    const acts = [
      (k: number) => void drawings.add(line(k + 1)),
      (k: number) => drawings.change(any(), { z: k }),
      () => drawings.removeMany([any(), any()]),
      drawings.undo,
      drawings.redo,
    ];
    for (let k = 0; k < 60; k++) {
      acts[Math.floor(random() * acts.length)](k);
      // Waits 0 to 7 microtasks, so that acts fall between different stages of the writes before
      // them.
      for (let turns = random() * 8; turns > 1; turns--) await null;
    }
    const shown = looks(drawings.list);
    await settled();
    expect(looks(main.stored.values()), `seed ${seed}`).toEqual(shown);
    expect(looks(drawings.list)).toEqual(shown);
    // Sixty acts stay under the hundred steps that are kept, so undoing them all must lead back to
    // the empty start.
    while (drawings.state.get().canUndo) drawings.undo();
    await settled();
    expect(main.stored.size, `seed ${seed}`).toBe(0);
  }
});
