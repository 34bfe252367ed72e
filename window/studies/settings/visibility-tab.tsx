/*
 * Lets the user choose the timeframes on which a study is shown. A `tfs` of null means all of them
 * and disables the single boxes; unticking "all" writes out the offered ones as a list, from which
 * single ones can then be taken.
 */
import { t } from "../../../shared/i18n/t.ts";
import { STANDARD_TIMEFRAMES } from "../../base/chart/timeframes.ts";
import { shownOn } from "../instance.ts";
import type { TabProps } from "./tab-props.ts";

export function VisibilityTab({ study, tf, onPatch }: TabProps & { tf: string }) {
  const { tfs } = study;
  // The chart's own timeframe is always offered: else the study would vanish from an M45 chart, and not come back.
  const offered = [...new Set([...STANDARD_TIMEFRAMES, tf, ...(tfs ?? [])])];
  // Works on a list, as the boxes are disabled while `tfs` is null. Unticking the last one leaves
  // an empty list, which is not the same as null.
  const tick = (id: string, on: boolean) =>
    onPatch({ tfs: on ? [...(tfs ?? []), id] : tfs?.filter((other) => other !== id) });
  return (
    <div className="study-visibility">
      <label>
        <input
          type="checkbox"
          checked={tfs === null}
          onChange={({ target }) => onPatch({ tfs: target.checked ? null : offered })}
        />
        {t("Semua timeframe")}
      </label>
      {offered.map((id) => (
        <label key={id}>
          <input
            type="checkbox"
            disabled={tfs === null}
            checked={shownOn(study, id)}
            onChange={({ target }) => tick(id, target.checked)}
          />
          {id}
        </label>
      ))}
    </div>
  );
}
