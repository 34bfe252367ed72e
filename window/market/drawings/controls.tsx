/*
 * Connects the drawing tools to the market screen: the tool rail, the bar for the selected drawing
 * and the button for structure. The parts take the editor from the surrounding provider and throw
 * outside it. What they share runs through stores: the editor's selection decides whether the bar
 * shows, and the manager's anchor whether the studies manager is open.
 */
import { useEffect } from "react";
import { t } from "../../../shared/i18n/t.ts";
import { aiConfirm } from "../../base/widgets/ai-marks.ts";
import { StructureButton } from "../../drawings/structure-sets/button.tsx";
import { DrawingToolsRail } from "../../drawings/tools/rail.tsx";
import { RailButton } from "../../drawings/tools/rail-button.tsx";
import { DrawingSelectionBar } from "../../drawings/tools/selection-bar.tsx";
import { requestTerminalAsk } from "../../terminal/ask.ts";
import { DrawingAlertButton } from "../alerts/controls.tsx";
import { useMarket } from "../context.tsx";
import { deleteAllMenu } from "../menus/chart-menu.ts";
import { showMenu } from "../menus/open-menu.tsx";
import { useDrawingMenu } from "../menus/use-menus.ts";
import { setNote } from "../messages.ts";
import { useMarketStudies } from "../studies/context.tsx";
import { managerAnchor } from "../studies/open.ts";
import { RiskLot } from "../trading/risk-lot.tsx";
import { useDrawingEditor } from "./context.tsx";

const LAYERS = "M12 4l8.5 4.5L12 13 3.5 8.5zM3.5 12.3l8.5 4.5 8.5-4.5M3.5 16l8.5 4.5 8.5-4.5";

function ManageStudies() {
  const { list, removed } = useMarketStudies();
  // The anchor doubles as the open state: null means closed, and a click stores this button's
  // element or clears it again.
  const open = managerAnchor.use() !== null;
  const n = list.length;
  // The manager is anchored to this button, and closes with it.
  useEffect(() => () => managerAnchor.set(null), []);
  // Removed studies keep the button, since they can be put back from the manager. With none listed
  // and one removed it shows without a count.
  if (n === 0 && removed.length === 0) return null;
  return (
    <RailButton
      label={t("Kelola indikator ({n})", { n })}
      tip={t("Kelola indikator: sembunyikan, hapus, pasang lagi")}
      icon={LAYERS}
      aria-haspopup="dialog"
      aria-expanded={open}
      onClick={({ currentTarget }) => managerAnchor.set(open ? null : currentTarget)}
    >
      {n > 0 && <span className="dw-count" data-count={n} data-dim={list.some(({ hidden }) => hidden) || undefined} />}
    </RailButton>
  );
}

export function DrawingRail() {
  const editor = useDrawingEditor();
  return (
    <DrawingToolsRail
      editor={editor}
      onPicked={() => setNote(null)}
      onRemoveAll={(at) => showMenu(at, deleteAllMenu(editor), aiConfirm("drawing"))}
    >
      <ManageStudies />
    </DrawingToolsRail>
  );
}

export function SelectedDrawing() {
  const editor = useDrawingEditor();
  // The editor follows the symbol of the loaded candles, which can lag behind the market's. Until
  // the two agree, the bar leaves out the alert and the lot, which belong to the market's symbol.
  const { brokerSymbol } = useMarket();
  const selected = editor.selected.use();
  const openMenu = useDrawingMenu();
  return (
    selected && (
      <DrawingSelectionBar
        editor={editor}
        selected={selected}
        onActions={openMenu}
        extra={
          selected.symbol === brokerSymbol && (
            <>
              <DrawingAlertButton drawing={selected} />
              <RiskLot drawing={selected} />
            </>
          )
        }
      />
    )
  );
}

export function DrawStructure() {
  const { drawings } = useDrawingEditor();
  return (
    <StructureButton
      drawings={drawings}
      tf={useMarket().plan.id}
      wordClass="mk-word"
      onMsg={setNote}
      onAsk={requestTerminalAsk}
    />
  );
}
