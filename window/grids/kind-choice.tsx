/*
 * Shows every grid kind as one option of a segmented control and reports the one picked. The
 * control works with positions in GRID_KINDS, so a picked number is turned back into that list's
 * entry.
 */
import { t } from "../../shared/i18n/t.ts";
import { SegmentedChoice } from "../base/widgets/segmented-choice.tsx";
import { GRID_KINDS, type GridKind, gridKindKey, gridKindLabel } from "./grid-kinds.ts";
import "./grid-side.css";

export function GridKindChoice({ value, onChange }: { value: GridKind; onChange(kind: GridKind): void }) {
  // The kind is matched by its key, so an equal object that isn't the list's own still counts.
  return (
    <div className="grid-kinds" data-grid-side={value.side}>
      <SegmentedChoice
        label={t("Jenis grid")}
        value={GRID_KINDS.findIndex((kind) => gridKindKey(kind) === gridKindKey(value))}
        options={GRID_KINDS.map((kind, index) => ({
          value: index,
          label: (
            <>
              <small aria-hidden="true" className={kind.side === "BUY" ? "gain" : "loss"}>
                {kind.side === "BUY" ? "▲" : "▼"}
              </small>{" "}
              {gridKindLabel(kind)}
            </>
          ),
        }))}
        onChange={(index) => onChange(GRID_KINDS[index])}
      />
    </div>
  );
}
