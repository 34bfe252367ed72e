import type { DrawingPoint } from "../../../shared/drawings.ts";
import { store } from "../../base/state/store.ts";
import type { DrawingEditor } from "../editor.ts";

/** A note that is being written, and the pointer's place in the chart. */
export interface NoteDraft {
  /** Kept here, since the chart under the form may change its symbol while the user writes. */
  editor: DrawingEditor;
  point: DrawingPoint;
  x: number;
  y: number;
}

export const noteDraft = store<NoteDraft | null>(null);
