import { replaceEqualDeep } from "@tanstack/react-query";
import { type ChartDrawing, type DrawingPoint, isFreehandKind } from "../../../shared/drawings.ts";
import type { ChartGeometry } from "../../base/chart/geometry.ts";
import { store } from "../../base/state/store.ts";
import type { DrawingEditor } from "../editor.ts";
import { KINDS, pointCount } from "../kinds/index.ts";
import type { Spot } from "../kinds/parts/picture.ts";
import { glyph, isLocked, keepTool } from "../prefs.ts";
import type { DrawingTool } from "../record.ts";
import { dragged, freePoint, shifted, snapped, storable, withPoint } from "./moves.ts";
import { noteDraft } from "./note-draft.ts";
import { spotsOf } from "./pictures.ts";

/** A press that travels no further than this is a click. */
export const CLICK_PX = 5;
const MOVE_SLACK_PX = 4;
const STROKE_STEP_PX = 3;
const STROKE_POINTS = 400;

/** A drawing that is being made. */
export interface DrawingDraft {
  kind: DrawingTool;
  points: DrawingPoint[];
  /** Under the pointer. */
  next: DrawingPoint;
  /** Where the press was; for a stroke, where its last point was taken. */
  from: Spot;
  /** It waits for the next click. */
  armed: boolean;
}

/** A drawing that is being moved. */
interface DrawingDrag {
  /** As it was at the press. */
  drawing: ChartDrawing;
  /** The point that is held; null is the whole drawing. */
  grip: number | null;
  /** Null while keys move it. */
  from: Spot | null;
  /** Null until it has moved. */
  points: DrawingPoint[] | null;
}

/** The chart as it is at this moment. */
export interface Stage {
  geo: ChartGeometry;
  /** Those that are drawn, the topmost last. */
  drawings: readonly ChartDrawing[];
  onGrid(first: number, last: number): void;
}

const distance = (a: Spot, b: Spot) => Math.hypot(a.x - b.x, a.y - b.y);

/** Makes and moves drawings from presses, moves and releases. Nothing is stored before a gesture has ended. */
export class DrawingHand {
  readonly draft = store<DrawingDraft | null>(null);
  readonly drag = store<DrawingDrag | null>(null);
  /** The last finished ruler. */
  readonly measurement = store<DrawingPoint[] | null>(null);
  readonly editor: DrawingEditor;
  readonly #stage: () => Stage;

  constructor(editor: DrawingEditor, stage: () => Stage) {
    this.editor = editor;
    this.#stage = stage;
  }

  /** A press on the plot with a tool in hand. */
  press(at: Spot, tool: DrawingTool): void {
    const { geo, drawings } = this.#stage();
    const draft = this.draft.get();
    const point = isFreehandKind(tool) ? freePoint(geo, at) : snapped(geo, at);
    if (!storable([point])) return;

    const { grabs, placed } = KINDS[tool];
    const under = drawings.findLast(({ kind, points }) => kind === tool && grabs?.(spotsOf(points, kind, geo)[0], at));
    if (draft?.armed) this.#place(draft, point);
    else if (under) this.take(under, null, at);
    else if (tool === "note") noteDraft.set({ editor: this.editor, point, ...at });
    else if (placed || pointCount(tool) === 1) this.#finish(tool, placed?.(point, geo) ?? [point]);
    else this.draft.set({ kind: tool, points: [point], next: point, from: at, armed: false });
  }

  /** A press on a drawing, or on one of its grips. */
  take(drawing: ChartDrawing, grip: number | null, at: Spot): void {
    this.editor.select(drawing.id);
    if (!isLocked(drawing)) this.drag.set({ drawing, grip, from: at, points: null });
  }

  move(at: Spot): void {
    const { geo } = this.#stage();
    const [drag, draft] = [this.drag.get(), this.draft.get()];
    if (drag?.from) {
      if (!drag.points && distance(drag.from, at) < MOVE_SLACK_PX) return;
      this.#moveTo(drag, dragged(drag.drawing, drag.grip, geo, drag.from, at));
    } else if (draft) {
      const stroke = isFreehandKind(draft.kind);
      const next = stroke ? freePoint(geo, at) : snapped(geo, at);
      if (!storable([next])) return;
      const grows = stroke && distance(draft.from, at) >= STROKE_STEP_PX && draft.points.length < STROKE_POINTS;
      this.draft.set({ ...draft, next, ...(grows && { points: [...draft.points, next], from: at }) });
    }
  }

  release(at: Spot): void {
    this.drop();
    const draft = this.draft.get();
    if (!draft || draft.armed) return;
    if (isFreehandKind(draft.kind)) {
      if (draft.points.length >= 2) this.#finish(draft.kind, draft.points);
      else this.draft.set(null);
    } else if (distance(draft.from, at) > CLICK_PX) {
      const point = snapped(this.#stage().geo, at);
      this.#place(draft, storable([point]) ? point : draft.next);
    } else this.draft.set({ ...draft, armed: true });
  }

  /** A key moves the drawing on, or one of its points. However long it is held, that is one change, made at `drop`. */
  nudge(drawing: ChartDrawing, grip: number | null, bars: number, dy: number): void {
    const { geo } = this.#stage();
    const drag = this.drag.get() ?? { drawing, grip, from: null, points: null };
    const points = drag.points ?? drawing.points;
    // Zoomed far in, a pixel is less than the price's least step: then a key moves by that.
    const step = Math.max(10 ** -geo.digits, geo.tickSize ?? 0);
    const point = Math.abs(geo.y(points[0].p + step) - geo.y(points[0].p));
    const shape = { kind: drawing.kind, points };
    const moved = shifted(shape, geo, bars, dy * Math.max(1, point));
    if (!drag.from) this.#moveTo(drag, grip === null ? moved : withPoint(shape, grip, moved[grip]));
  }

  /** Ends a move where it is. */
  drop(): void {
    const drag = this.drag.get();
    if (drag?.points && replaceEqualDeep(drag.drawing.points, drag.points) !== drag.drawing.points) {
      this.editor.drawings.change(drag.drawing.id, { points: drag.points });
    }
    this.drag.set(null);
  }

  /** Gives up what is under way, without a trace. */
  abandon(): void {
    this.draft.set(null);
    this.drag.set(null);
  }

  #moveTo(drag: DrawingDrag, points: DrawingPoint[]): void {
    if (storable(points)) this.drag.set({ ...drag, points });
  }

  #place(draft: DrawingDraft, point: DrawingPoint): void {
    const [last, next] = spotsOf([draft.points[draft.points.length - 1], point], draft.kind, this.#stage().geo);
    // The second click of a double click: two points in one place would make a drawing that nobody sees.
    const points = distance(last, next) <= CLICK_PX ? draft.points : [...draft.points, point];
    if (points.length === pointCount(draft.kind)) this.#finish(draft.kind, points);
    else this.draft.set({ ...draft, points, next: point, armed: true });
  }

  #finish(kind: DrawingTool, points: DrawingPoint[]): void {
    this.draft.set(null);
    if (kind === "ruler") this.measurement.set(points);
    else if (kind === "grid") this.#stage().onGrid(points[0].p, points[1].p);
    else void this.editor.create({ kind, points, ...(kind === "icon" && { text: glyph.get() }) });
    if (!keepTool.get()) this.editor.pick(null);
  }
}
