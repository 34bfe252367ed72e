/*
 * Lays out one labelled line of the schedule editor and defines what its parts are given: the
 * whole value, and a change that takes only the fields that differ.
 */
import type { ReactNode } from "react";
import type { EditableSchedule } from "./editable.ts";

export interface PartProps {
  value: EditableSchedule;
  change(fields: Partial<EditableSchedule>): void;
}

/** The controls carry their own names: a row may hold several. */
export function Row({ label, hint, children }: { label?: string; hint?: string; children: ReactNode }) {
  return (
    <div className="schedule-row">
      <span className="schedule-label">{label}</span>
      <div className="schedule-controls">
        {children}
        {hint && <p className="schedule-hint">{hint}</p>}
      </div>
    </div>
  );
}
