import type { ChartDrawing } from "../../../shared/drawings.ts";
import { sentences } from "../../report/page/format.ts";

const named = (drawings: readonly ChartDrawing[]) => drawings.map(({ id }) => id).join(", ");

/** For an AI that deletes or replaces several of those that AIs drew: which of them stay, and why. */
export function keptText(kept: readonly ChartDrawing[], more = "") {
  if (kept.length === 0) return {};
  const changed = kept.filter((drawing) => drawing.user_changed_from !== undefined);
  const watched = kept.filter((drawing) => !changed.includes(drawing));
  const note = sentences(
    changed.length > 0 &&
      `The user has changed these by hand, so they are the user's: ${named(changed)}. Only if the user wants them gone too, delete them by their ids.`,
    watched.length > 0 &&
      `Alerts hang on these: ${named(watched)}. Only if the user wants those alerts gone too, delete them by their ids.`,
    more,
  );
  return { kept_ids: kept.map(({ id }) => id), note };
}
