import { replaceEqualDeep } from "@tanstack/react-query";
import { type ChartDrawing, isAiSource, isUsersOwn } from "../../../shared/drawings.ts";
import { emit } from "../../base/state/events.ts";
import { noteLastingDeed } from "../../base/state/lasting-deed.ts";
import { type Readable, store } from "../../base/state/store.ts";
import type { UndoStamps } from "../../base/state/undo-stamp.ts";
import { type DrawingInput, type DrawingPatch, unsavedDrawing } from "../record.ts";
import { DrawingHistory, type DrawingUndoStep } from "./history.ts";
import { type DrawingsOf, DrawingWrites, LATE_LIST_MS } from "./writes.ts";

interface DrawingsState {
  /** In the stored order, new ones last. One that isn't stored yet has a negative id. */
  list: readonly ChartDrawing[];
  /** Why the last write was refused. */
  error: string | null;
  canUndo: boolean;
  canRedo: boolean;
}

let lastOwnId = 0;

/**
 * The drawings of one symbol on one account. Every change shows at once and can be undone. Locks are not looked at:
 * the screens decide what may be touched. An id stays good for its drawing, also once that was removed and brought back.
 */
export class ChartDrawings {
  readonly #state = store<DrawingsState>({ list: [], error: null, canUndo: false, canRedo: false });
  readonly state: Readable<DrawingsState> = this.#state;
  /** The broker's name; empty while that isn't known. */
  readonly symbol: string;
  readonly account: string | undefined;
  readonly #writes: DrawingWrites;
  readonly #history = new DrawingHistory();
  /** The highest id that was stored so far: one below it wasn't drawn since, but put back. */
  #newestId: number | undefined;
  #doubted: ReturnType<typeof setTimeout> | undefined;

  constructor(of: DrawingsOf) {
    this.symbol = of.symbol;
    this.account = of.account;
    this.#writes = new DrawingWrites(of);
  }

  get list(): readonly ChartDrawing[] {
    return this.state.get().list;
  }

  find(id: number): ChartDrawing | undefined {
    const stored = this.#writes.storedId(id);
    return this.list.find((drawing) => this.#writes.storedId(drawing.id) === stored);
  }

  /** Unlike its id, this stays the same when the drawing has been stored. */
  keyOf(id: number): number {
    return this.#writes.ownId(id);
  }

  /** The stored list, as the main process has it. */
  take(stored: readonly ChartDrawing[]): void {
    clearTimeout(this.#doubted);
    const before = this.#writes.list;
    // If newer changes were kept over the list, take it again later: it may be right, and no other may come.
    if (this.#writes.take(stored)) this.#doubted = setTimeout(() => this.take(stored), LATE_LIST_MS);
    const { list } = this.#writes;
    this.#noteOthers(before, list);
    const newest = this.#newestId ?? Number.POSITIVE_INFINITY;
    if (list.some(({ id, source }) => isAiSource(source) && id > newest && !this.find(id))) noteLastingDeed("drawing");
    this.#newestId = Math.max(this.#newestId ?? 0, ...list.map(({ id }) => id));
    this.#show();
  }

  /** The drawing is the list's last at once. Answers it as it was stored, or null when it was refused. */
  readonly add = async (input: DrawingInput): Promise<ChartDrawing | null> => {
    if (!this.symbol) return null;
    const drawing = unsavedDrawing(--lastOwnId, this.symbol, input);
    this.#history.record({ did: "add", drawings: [drawing] });
    if (await this.#send({ does: "add", drawing })) return this.find(drawing.id) ?? null;
    this.#forget((step) => idsOf(step).every((id) => id === drawing.id));
    return null;
  };

  readonly change = (id: number, patch: DrawingPatch): void => {
    const drawing = this.find(id) ?? (patch.text ? this.#bringBack(id) : undefined);
    if (!drawing) return;
    const before = Object.fromEntries(Object.entries(drawing).filter(([field]) => field in patch));
    const step: DrawingUndoStep = { did: "change", id: drawing.id, before, after: patch };
    this.#history.record(step);
    void this.#change(drawing, patch).then((ok) => ok || this.#forget((one) => one === step));
  };

  /** One of the user's that others have deleted while they were typing its text. */
  #bringBack(id: number): ChartDrawing | undefined {
    const stored = this.#writes.storedId(id);
    let drawing: ChartDrawing | undefined;
    this.#history.forget((step) => {
      if (!step.byOthers || step.did !== "remove") return false;
      const found = step.drawings.find((one) => this.#writes.storedId(one.id) === stored);
      drawing ??= found;
      return found !== undefined && step.drawings.length === 1;
    });
    if (drawing) void this.#send({ does: "add", drawing });
    return drawing;
  }

  /** In one step of the history. */
  readonly removeMany = (ids: readonly number[]): void => {
    const drawings = ids.flatMap((id) => this.find(id) ?? []);
    if (drawings.length === 0) return;
    const step: DrawingUndoStep = { did: "remove", drawings };
    this.#history.record(step);
    void this.#remove(drawings).then((any) => any || this.#forget((one) => one === step));
  };

  readonly remove = (id: number): void => this.removeMany([id]);
  readonly removeAll = (): void => this.removeMany(this.list.map(({ id }) => id));

  readonly undo = (): void => this.#apply(this.#history.back(), true);
  readonly redo = (): void => this.#apply(this.#history.forth(), false);
  readonly peek = (): UndoStamps => this.#history.peek();

  readonly dropRedo = (): void => {
    this.#history.dropRedo();
    this.#show();
  };

  /**
   * What others did to the user's own drawings is undone like a step of theirs: else an undo would go past it, to something
   * that is as they want it. Once it was put back in another way, there is nothing left to undo.
   */
  #noteOthers(before: readonly ChartDrawing[], after: readonly ChartDrawing[]): void {
    const storedId = ({ id }: ChartDrawing) => this.#writes.storedId(id);
    const now = new Map(after.map((drawing) => [storedId(drawing), drawing]));
    const known = new Set(before.map(storedId));
    const isThere = (drawing: ChartDrawing) => now.has(storedId(drawing));
    this.#history.forget((step) => {
      if (!step.byOthers || step.did !== "remove") return false;
      return step.drawings.every(isThere) && step.drawings.some((drawing) => !known.has(storedId(drawing)));
    });
    const users = before.filter((drawing) => isUsersOwn(drawing) && drawing.set === null);
    const removed = users.filter((drawing) => !isThere(drawing));
    if (removed.length > 0) this.#history.record({ did: "remove", drawings: removed, byOthers: true });
    for (const old of users) {
      const drawing = now.get(storedId(old)) ?? old;
      const fields = PATCHED.filter((field) => !isDeepEqual(old[field], drawing[field]));
      if (fields.length === 0 || this.#isPutBack(drawing)) continue;
      const [was, is] = [old, drawing].map((one) => Object.fromEntries(fields.map((field) => [field, one[field]])));
      this.#history.record({ did: "change", id: old.id, before: was, after: is, byOthers: true });
    }
  }

  /** Whether a drawing is again as it was before others changed it. Their steps since then are forgotten. */
  #isPutBack(drawing: ChartDrawing): boolean {
    let isBack = false;
    this.#history.forget((step) => {
      if (!step.byOthers || step.did !== "change" || step.id !== drawing.id) return false;
      isBack ||= looksSo(drawing, step.before);
      return isBack;
    });
    return isBack;
  }

  #apply(step: DrawingUndoStep | undefined, backwards: boolean): void {
    if (!step) return;
    if (step.did === "change") {
      const drawing = this.find(step.id);
      const patch = backwards ? step.before : step.after;
      // What an AI changed and its user has put back since must not come again by a redo.
      if (drawing && looksSo(drawing, patch)) this.#history.forget((one) => one === step);
      else if (drawing) void this.#change(drawing, patch);
    } else if ((step.did === "add") === backwards) {
      // Keep the drawings as they are now: an AI may have changed one since, and a redo must bring that back.
      step.drawings = step.drawings.flatMap(({ id }) => this.find(id) ?? []);
      void this.#remove(step.drawings);
    } else {
      // One is still there if its deletion was refused, and again if it was an AI's and put back. A redo then leaves it.
      step.drawings = step.drawings.filter((drawing) => {
        const isGone = !this.find(drawing.id);
        if (isGone) void this.#send({ does: "add", drawing });
        return isGone;
      });
    }
    this.#show();
  }

  async #change(drawing: ChartDrawing, patch: DrawingPatch): Promise<boolean> {
    const done = await this.#send({ does: "change", id: drawing.id, patch });
    if (done && patch.points) emit("zuv:drawing-moved", { drawing, to: patch.points });
    return done;
  }

  /** Answers whether any was removed. If one was refused, its error stays, even when others were removed after it. */
  async #remove(drawings: readonly ChartDrawing[]): Promise<boolean> {
    const sent = drawings.map(async ({ id }) => {
      const refusal = await this.#writes.send({ does: "remove", id });
      if (refusal !== null) this.#show();
      return refusal;
    });
    this.#show();
    const refusals = await Promise.all(sent);
    this.#show(refusals.findLast(Boolean) ?? (refusals.includes(null) ? null : undefined));
    return refusals.includes(null);
  }

  async #send(write: Parameters<DrawingWrites["send"]>[0]): Promise<boolean> {
    const sent = this.#writes.send(write);
    this.#show();
    const refusal = await sent;
    this.#show(refusal);
    return refusal === null;
  }

  #forget(isVoid: (step: DrawingUndoStep) => boolean): void {
    this.#history.forget(isVoid);
    this.#show();
  }

  #show(error = this.state.get().error): void {
    const { undo, redo } = this.peek();
    const { list } = this.#writes;
    const same = list.length === this.list.length && list.every((drawing, i) => drawing === this.list[i]);
    this.#state.set({ list: same ? this.list : list, error, canUndo: undo > 0, canRedo: redo > 0 });
  }
}

const PATCHED = ["points", "text", "color", "width", "style", "locked", "hidden", "tfs", "z"] as const;

const isDeepEqual = (a: unknown, b: unknown): boolean => replaceEqualDeep(a, b) === a;

const looksSo = (drawing: ChartDrawing, patch: DrawingPatch): boolean =>
  replaceEqualDeep(drawing, { ...drawing, ...patch }) === drawing;

const idsOf = (step: DrawingUndoStep): number[] =>
  step.did === "change" ? [step.id] : step.drawings.map(({ id }) => id);
