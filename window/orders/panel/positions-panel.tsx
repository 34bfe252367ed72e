import { createPortal } from "react-dom";
import { ONE_PRESS } from "../../base/state/stray-presses.ts";
import { aiConfirm } from "../../base/widgets/ai-marks.ts";
import { closeOffer } from "../../closing/close-ask.ts";
import { CloseAllDialog } from "../../closing/close-dialog.tsx";
import { commonSymbolName } from "../../closing/position-rules.ts";
import { CardList } from "./card-list.tsx";
import type { PositionsPanelProps } from "./props.ts";
import { ToolboxTable } from "./toolbox-table.tsx";
import { type Panel, usePanel } from "./use-panel.ts";
import "./positions-panel.css";

/** The account's positions and pending orders beside the chart: narrowed, sorted, changed and closed. */
export function PositionsPanel(props: PositionsPanelProps) {
  const panel = usePanel(props);
  return (
    <div
      className="positions-panel"
      data-form={props.table ? "table" : "cards"}
      {...aiConfirm("position")}
      {...ONE_PRESS}
    >
      {props.table ? <ToolboxTable panel={panel} /> : <CardList panel={panel} />}
      <CloseQuestion panel={panel} />
    </div>
  );
}

function CloseQuestion({ panel }: { panel: Panel }) {
  const { desk, all, nameOf, digitsOf, currency } = panel;
  const { ask, busy, progress } = desk.state.use();
  if (!ask) return null;
  const { offered } = closeOffer(ask, all);
  // Outside the box, which would bound it, but inside what the lock covers.
  return createPortal(
    <CloseAllDialog
      {...{ ask, currency, nameOf }}
      // One can be closed while others are on their way.
      busy={busy && ask.kind !== "one"}
      progress={ask.kind === "one" ? undefined : progress}
      list={all}
      symbol={commonSymbolName(offered, nameOf)}
      digits={digitsOf(offered[0]?.symbol ?? "")}
      onStop={desk.stop}
      onCancel={desk.cancel}
      onPutAway={desk.putAway}
      onOver={desk.lapse}
      onConfirm={(confirmed) => void desk.run(confirmed)}
    />,
    document.getElementById("content") ?? document.body,
  );
}
