/*
 * Renders figures as a definition list, one term and value per row. The term is also the React
 * key, so terms must differ within a list.
 */
import type { SlipFigure } from "./figures.ts";

const TONES = { up: "gain", down: "loss" };

function SlipRow({ term, value, tone }: SlipFigure) {
  return (
    <div className="slip-row">
      <dt>{term}</dt>
      <dd className={tone && TONES[tone]}>{value}</dd>
    </div>
  );
}

export function SlipRows({ rows }: { rows: readonly SlipFigure[] }) {
  return (
    <dl className="slip-rows copyable">
      {rows.map((row) => (
        <SlipRow key={row.term} {...row} />
      ))}
    </dl>
  );
}
