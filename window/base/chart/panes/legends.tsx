/*
 * Builds a chart's legends in HTML: one list with the main legend, the studies of the price plot
 * and the paused ones, then a row for each pane, then the tables. `Legends` takes the layout and
 * the studies from the view's scene, and the bar from `useLegendBar`. That one bar goes to every
 * study's row, so their values belong to the same moment. Presses go out through `onStudy` and
 * `onPausedStudy`.
 */
import { t } from "../../../../shared/i18n/t.ts";
import { aiAllow } from "../../widgets/ai-marks.ts";
import { Tip } from "../../widgets/tip.tsx";
import type { CandleChartProps } from "../props.ts";
import { MainLegend, useLegendBar } from "../scales/main-legend.tsx";
import type { PausedStudy, StudyView } from "../study-view.ts";
import type { ChartView } from "../view/chart-view.ts";
import { RowButton, StudyLegendRow } from "./legend-row.tsx";
import "./legends.css";

type LegendsProps = { view: ChartView } & Pick<CandleChartProps, "onStudy" | "pausedStudies" | "onPausedStudy">;

/**
 * One shared array, since a fresh `[]` would be a different value each time the scene's part is
 * read.
 */
const NONE: readonly StudyView[] = [];

/**
 * A paused study shows its reason in place of values. The badge reports "why" and the other button
 * "remove"; without a handler, both do nothing.
 */
function PausedRow({ study, onPausedStudy }: { study: PausedStudy } & Pick<LegendsProps, "onPausedStudy">) {
  const { uid, name, why } = study;
  return (
    <div className="study-row">
      <span className="study-row-name" data-dim>
        {name}
      </span>
      <Tip text={why} named>
        <button
          type="button"
          className="study-row-paused"
          aria-label={`${name}: ${why}`}
          onClick={() => onPausedStudy?.(uid, "why")}
        >
          {t("Dijeda")}
        </button>
      </Tip>
      <RowButton text={t("Hapus")} of={name} icon="t-no" onClick={() => onPausedStudy?.(uid, "remove")} />
    </div>
  );
}

function ScriptTable({ study: { name, hidden, error, extra } }: { study: StudyView }) {
  // The length is checked too, so that an empty list of rows leaves no empty table behind.
  if (hidden || error || !extra?.table?.length) return null;
  return (
    <table aria-label={t("Tabel {name}", { name })}>
      <tbody>
        {extra.table.map((cells, row) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: a row is known by its place alone
          <tr key={row}>
            {cells.map((cell, column) => (
              // biome-ignore lint/suspicious/noArrayIndexKey: and so is a cell
              <td key={column}>{cell}</td>
            ))}
          </tr>
        ))}
      </tbody>
    </table>
  );
}

/** The main legend with the studies of the price plot under it, each pane's row, and the scripts' tables. */
export function Legends({ view, onStudy, pausedStudies = [], onPausedStudy }: LegendsProps) {
  const { scene } = view;
  const { plotW, plotBottom, panes } = scene.usePart((now) => now.layout);
  const studies = scene.usePart((now) => now.props.studies ?? NONE);
  const at = useLegendBar(view);
  // Only an explicit `false` counts: a missing look, legend or setting leaves the attribute off.
  // The rows render their values either way.
  const noValues = scene.usePart((now) => now.props.look?.legend?.studyValues === false);
  // Matched to `panes` by place, so the layout has to hold one pane for each of these studies, in
  // the same order. With A on the price plot and B and C in panes, this is B, C, and the pane at
  // index 1 gets C. A pane too many would leave its row without a study.
  const inPanes = studies.filter((study) => study.pane);

  // `first` and `last` below come from a pane's place in the list. A single pane is both, so
  // neither of its move buttons can be pressed.
  return (
    <div
      className="chart-legends"
      style={{ width: plotW }}
      data-no-values={noValues || undefined}
      {...aiAllow("chart")}
    >
      <div className="chart-legend-list" style={{ maxHeight: plotBottom }}>
        <MainLegend view={view} />
        {studies.map((s) => !s.pane && <StudyLegendRow key={s.uid} s={s} at={at} onStudy={onStudy} />)}
        {pausedStudies.map((study) => (
          <PausedRow key={study.uid} study={study} onPausedStudy={onPausedStudy} />
        ))}
      </div>
      {panes.map(({ uid, top, maxed }, k) => (
        <StudyLegendRow
          key={uid}
          s={inPanes[k]}
          at={at}
          top={top + 3}
          first={k === 0}
          last={k === panes.length - 1}
          maxed={maxed}
          onStudy={onStudy}
        />
      ))}
      <div className="chart-tables">
        {studies.map((study) => study.extra && <ScriptTable key={study.uid} study={study} />)}
      </div>
    </div>
  );
}
