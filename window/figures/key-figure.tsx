import type { ReactNode } from "react";
import "./figures.css";

/** One of the few figures at the head of a screen; they stand in a `<dl className="key-figures">`. */
export function KeyFigure({ label, note, children }: { label: string; note?: ReactNode; children: ReactNode }) {
  return (
    <div>
      <dt>{label}</dt>
      <dd className="key-figure-value copyable">{children}</dd>
      {note && <dd>{note}</dd>}
    </div>
  );
}
