import type { ChartDrawing } from "../../shared/drawings.ts";
import { type Readable, readable, store } from "../base/state/store.ts";
import { hideDraw, keepTool } from "./prefs.ts";
import type { DrawingInput, DrawingTool } from "./record.ts";
import type { ChartDrawings } from "./store/chart-drawings.ts";

/** The tool in hand and the selected drawing, on one symbol's drawings. While drawings are hidden there is neither. */
export class DrawingEditor {
  readonly drawings: ChartDrawings;
  readonly #tool = store<DrawingTool | null>(null);
  readonly #selected = store<number | null>(null);
  readonly tool: Readable<DrawingTool | null> = this.#tool;
  /** Something is being drawn, moved or measured. */
  readonly inHand = store(false);
  /** Follows the drawing through every change, and is null once that is gone. */
  readonly selected: Readable<ChartDrawing | null>;

  constructor(drawings: ChartDrawings) {
    this.drawings = drawings;
    this.selected = readable(
      () => {
        const id = this.#selected.get();
        return (id !== null && drawings.find(id)) || null;
      },
      (listener) => {
        const stops = [this.#selected.subscribe(listener), drawings.state.subscribe(listener)];
        return () => {
          for (const stop of stops) stop();
        };
      },
    );
  }

  readonly pick = (tool: DrawingTool | null): void => {
    if (tool) this.#selected.set(null);
    this.#tool.set(tool);
  };

  readonly select = (id: number | null): void => this.#selected.set(id);

  /** Brings a drawing before the user: shown, selected, and no tool in the way. */
  readonly reveal = (id: number): void => {
    hideDraw.set(false);
    this.pick(null);
    this.select(id);
  };

  readonly hide = (hidden: boolean): void => {
    hideDraw.set(hidden);
    if (!hidden) return;
    this.pick(null);
    this.select(null);
  };

  /** Adds a drawing where the user sees it. It is selected, unless the tool is kept for the next one. */
  readonly create = (input: DrawingInput, select = !keepTool.get()): Promise<ChartDrawing | null> => {
    hideDraw.set(false);
    const stored = this.drawings.add(input);
    if (select) this.select(this.drawings.list.at(-1)?.id ?? null);
    return stored;
  };

  readonly delete = (ids: readonly number[]): void => {
    this.select(null);
    this.drawings.removeMany(ids);
  };
}
