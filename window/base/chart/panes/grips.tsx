/*
 * Lays a strip to drag on the top edge of each pane that is neither folded nor maximised, and
 * reports the height dragged to through `onPaneHeight`.
 */
import { t } from "../../../../shared/i18n/t.ts";
import type { ChartView } from "../view/chart-view.ts";
import { PANE_MIN_H, type PaneBox } from "../view/layout.ts";
import { within } from "../view/numbers.ts";
import { useHeld } from "../view/use-held.ts";

const PANE_MAX_H = 420;

type OnPaneHeight = (uid: string, height: number) => void;

function Grip({ pane, width, onPaneHeight }: { pane: PaneBox; width: number; onPaneHeight: OnPaneHeight }) {
  // Dragging up makes `clientY` smaller and the pane taller: from 300 to 260, a pane of 120 asks
  // for 160, before the limits apply.
  const held = useHeld(({ clientY: from }) => ({ clientY }) => {
    onPaneHeight(pane.uid, within(Math.round(pane.height + from - clientY), PANE_MIN_H, PANE_MAX_H));
  });
  // The strip straddles the edge: for a pane that starts at 500 it covers 497 to 504.
  return (
    <rect className="chart-grip" y={pane.top - 3} width={width} height={7} {...held}>
      <title>{t("Tarik untuk mengubah tinggi pane")}</title>
    </rect>
  );
}

export function PaneGrips({ view, onPaneHeight }: { view: ChartView; onPaneHeight: OnPaneHeight }) {
  const { panes, width } = view.scene.usePart((scene) => scene.layout);
  return panes.map(
    (pane) =>
      !pane.folded && !pane.maxed && <Grip key={pane.uid} pane={pane} width={width} onPaneHeight={onPaneHeight} />,
  );
}
