/*
 * Puts the dialog for closing positions, the bulk menu and two settings panels on one screen, fed
 * with the listed positions and pending orders. A button stores what is asked in ask, which mounts
 * the dialog; cancel and confirm both just clear it, so the confirm handler here closes no
 * position. The progress is a fixed picture chosen by the scenario, not a run that moves on.
 */
import { useState } from "react";
import { useApp } from "../base/app-context.ts";
import { useTool } from "../base/data/use-tool.ts";
import { Button } from "../base/widgets/button.tsx";
import type { CloseAsk } from "../closing/close-ask.ts";
import { CloseAllDialog } from "../closing/close-dialog.tsx";
import { commonSymbolName } from "../closing/position-rules.ts";
import { useListedPositions } from "../closing/use-listed-positions.ts";
import { BulkManageMenu } from "../orders/bulk-menu.tsx";
import { InstantCloseSettings } from "../settings/quick-close.tsx";
import { QuickOrderSettings } from "../settings/quick-orders.tsx";
import { scene } from "./fake-api.ts";

/** Closing many positions and its settings: picture.mjs closing x.png --click All [--scenario running,together]. */
export function ClosingScreen() {
  const { currency, active } = useApp();
  const { positions = [] } = useListedPositions();
  const { data: pending } = useTool("get_pending_orders", undefined, 0);
  const [ask, setAsk] = useState<CloseAsk>();
  // The buttons copy these into ask at the click, while the dialog's list prop keeps following
  // positions, so the two can differ once a position comes or goes.
  const tickets = positions.map(({ ticket }) => ticket);
  const together = scene("together");
  // A still picture of 2 out of 5 done. Either word brings it, and together is also passed on as a
  // flag. Its presence alone makes the dialog busy.
  const progress = scene("running") || together ? { done: 2, total: 5, sum: 31.4, together } : undefined;
  return (
    <div style={{ display: "grid", gap: "var(--space-4)" }}>
      <div style={{ display: "flex", gap: "var(--space-2)", justifyContent: "end" }}>
        <Button onClick={() => setAsk({ kind: "all", tickets })}>Winners</Button>
        <Button onClick={() => setAsk({ kind: "close", tickets, locked: 2 })}>All</Button>
        <BulkManageMenu
          account={active?.key ?? ""}
          entries={positions}
          orders={pending?.orders ?? []}
          can={() => true}
          scopeName={commonSymbolName(positions, (symbol) => symbol)}
          digits={2}
          onChanged={() => {}}
        />
      </div>
      <QuickOrderSettings />
      <InstantCloseSettings />
      {ask && (
        <CloseAllDialog
          ask={ask}
          list={positions}
          symbol={commonSymbolName(positions, (symbol) => symbol)}
          digits={2}
          currency={currency}
          busy={progress !== undefined}
          progress={progress}
          onCancel={() => setAsk(undefined)}
          onConfirm={() => setAsk(undefined)}
        />
      )}
    </div>
  );
}
