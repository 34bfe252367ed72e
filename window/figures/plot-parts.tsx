import type { CSSProperties } from "react";
import "./plot.css";

/** A line across the plot with its value at the right. */
export function GridLine(props: { y: number; width: number; label: string; zero?: boolean }) {
  return (
    <>
      <line className={props.zero ? "plot-zero" : "plot-grid"} x2={props.width} y1={props.y} y2={props.y} />
      <text x={props.width + 8} y={props.y} dominantBaseline="central">
        {props.label}
      </text>
    </>
  );
}

interface Reading {
  title: string;
  values: Record<string, string>;
  place: CSSProperties;
}

/** The figures of the chosen mark. The empty frame stays: a screen reader announces only what changes in it. */
export function Readout({ of }: { of: Reading | undefined }) {
  return (
    <div aria-live="polite" aria-atomic="true">
      {of && (
        <div className="plot-readout no-print" style={of.place}>
          <b>{of.title}</b>
          <dl>
            {Object.entries(of.values).map(([name, value]) => (
              <div key={name}>
                <dt>{name}</dt>
                <dd>{value}</dd>
              </div>
            ))}
          </dl>
        </div>
      )}
    </div>
  );
}
