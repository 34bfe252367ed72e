import { replaceEqualDeep } from "@tanstack/react-query";
import type { ChartDrawing } from "../../../shared/drawings.ts";
import { errorText } from "../../../shared/error-text.ts";
import { actorNow, asActor } from "../../base/data/actor.ts";
import type { CallTool } from "../../base/data/tools.ts";
import { type DrawingPatch, drawingRestoreInput } from "../record.ts";

/** For so long after a change, an answer may come that was read before it. */
const LATE_ANSWER_MS = 3000;
/** The same where the answer lacks a drawing, or has one too many: shorter, as somebody else may have done that. */
export const LATE_LIST_MS = 1000;

type Write =
  /** A drawing that was stored before comes back under its id. */
  | { does: "add"; drawing: ChartDrawing }
  | { does: "change"; id: number; patch: DrawingPatch }
  | { does: "remove"; id: number };

export interface DrawingsOf {
  symbol: string;
  account: string | undefined;
  call: CallTool;
  /** No write is left to send. */
  rested(): void;
}

/**
 * One symbol's drawings as they are stored, and the writes that are on their way there.
 *
 * What is shown is always the stored list with the waiting writes laid over it, and writes go out one after the other.
 * So an edit of a drawing that is still being stored waits for its id, and a refused write leaves the screen by itself.
 */
export class DrawingWrites {
  #stored: readonly ChartDrawing[] = [];
  readonly #waiting: Write[] = [];
  #sending: Promise<unknown> = Promise.resolve();
  /** By the window's own id. */
  readonly #storedIds = new Map<number, number>();
  readonly #ownIds = new Map<number, number>();
  /** When this window last added a drawing; and when it last changed or removed one. */
  readonly #addedAt = new Map<number, number>();
  readonly #changedAt = new Map<number, number>();
  readonly #of: DrawingsOf;

  constructor(of: DrawingsOf) {
    this.#of = of;
  }

  get list(): readonly ChartDrawing[] {
    return this.#waiting.reduce((list, write) => this.#laidOver(list, write), this.#stored);
  }

  /** The id under which a drawing was stored; until then, the window's own. */
  storedId(id: number): number {
    return this.#storedIds.get(id) ?? id;
  }

  /** The other way round: the one id of a drawing that stays the same while it is being stored. */
  ownId(id: number): number {
    return this.#ownIds.get(id) ?? id;
  }

  /**
   * Takes the stored list. Drawings that didn't change stay the same records. What this window changed a moment ago is
   * kept even if the answer doesn't have it yet: else a new drawing would vanish while the user moves it. Answers
   * whether it kept or left out a drawing against the answer.
   */
  take(answer: readonly ChartDrawing[]): boolean {
    const within = (ms: number, times: Map<number, number>) => (drawing: ChartDrawing) =>
      Date.now() - (times.get(drawing.id) ?? 0) <= ms;
    const justChanged = within(LATE_ANSWER_MS, this.#changedAt);
    const justAdded = within(LATE_LIST_MS, this.#addedAt);
    const justRemoved = within(LATE_LIST_MS, this.#changedAt);
    const held = new Map(this.#stored.map((drawing) => [drawing.id, drawing]));
    const told = new Set(answer.map(({ id }) => id));
    const added = this.#stored.filter((drawing) => !told.has(drawing.id) && justAdded(drawing));
    const there = answer.filter((drawing) => held.has(drawing.id) || !justRemoved(drawing));
    const renewed = there.map((drawing) => {
      const ours = held.get(drawing.id);
      const isOlder = ours && justChanged(drawing) && drawing.updated_at < ours.updated_at;
      return isOlder ? ours : replaceEqualDeep(ours, drawing);
    });
    this.#stored = [...renewed, ...added];
    return added.length > 0 || there.length < answer.length;
  }

  /** Answers why the write was refused: null when it wasn't, undefined when its drawing was never stored. */
  send(write: Write): Promise<string | null | undefined> {
    this.#waiting.push(write);
    const actor = actorNow();
    const sent = this.#sending.then(async () => {
      const refusal = await asActor(actor, () => this.#carryOut(write)).catch(errorText);
      this.#waiting.shift();
      if (this.#waiting.length === 0) this.#of.rested();
      return refusal;
    });
    this.#sending = sent;
    return sent;
  }

  async #carryOut(write: Write): Promise<string | null | undefined> {
    const { symbol, account, call } = this.#of;
    if (write.does === "add") {
      const known = this.storedId(write.drawing.id);
      const input = known > 0 ? { id: known, put_back: true } : { symbol, ...drawingRestoreInput(write.drawing) };
      const answer = await call("save_chart_drawing", { account, ...input });
      if (!answer.ok) return answer.error;
      if (known < 0) {
        this.#storedIds.set(known, answer.data.id);
        this.#ownIds.set(answer.data.id, known);
      }
      this.#addedAt.set(answer.data.id, Date.now());
      const others = this.#stored.filter(({ id }) => id !== answer.data.id);
      this.#stored = [...others, replaceEqualDeep(write.drawing, answer.data)];
      return null;
    }
    const id = this.storedId(write.id);
    if (id < 0) return undefined;
    if (write.does === "remove") {
      const answer = await call("delete_chart_drawing", { account, id });
      if (!answer.ok) return answer.error;
      this.#changedAt.set(id, Date.now());
      this.#stored = this.#stored.filter((drawing) => drawing.id !== id);
      return null;
    }
    const answer = await call("save_chart_drawing", { account, id, ...write.patch });
    if (!answer.ok) return answer.error;
    this.#changedAt.set(id, Date.now());
    this.#stored = this.#stored.map((old) => (old.id === id ? replaceEqualDeep(old, answer.data) : old));
    return null;
  }

  #laidOver(list: readonly ChartDrawing[], write: Write): readonly ChartDrawing[] {
    const id = this.storedId(write.does === "add" ? write.drawing.id : write.id);
    const isIt = (drawing: ChartDrawing) => this.storedId(drawing.id) === id;
    if (write.does === "add") return list.some(isIt) ? list : [...list, write.drawing];
    if (write.does === "remove") return list.filter((drawing) => !isIt(drawing));
    return list.map((drawing) => (isIt(drawing) ? { ...drawing, ...write.patch } : drawing));
  }
}
