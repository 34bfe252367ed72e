/*
 * Shows a row of buttons, one for each entry of a table that pairs a label with a preview tool and
 * its arguments. A click hands the entry to the function from useSlip, with the label as the
 * slip's title. A new kind of slip needs only a new entry in the table.
 */
import { Button } from "../base/widgets/button.tsx";
import { type SlipOrder, useSlip } from "../slip/open-slip.ts";

const ticket = 51_204_388;
const order = { symbol: "XAUUSD", side: "BUY", sl: 2341.5 } as const;

/**
 * The key is button text, React key and slip title in one, so it must be unique. Naked repeats the
 * market order without its stop loss, while Stop limit and Grid spread the shared order and add to
 * it.
 */
const KINDS: Record<string, SlipOrder> = {
  Market: { tool: "preview_order", args: order },
  Naked: { tool: "preview_order", args: { symbol: "XAUUSD", side: "BUY" } },
  "Stop limit": { tool: "preview_order", args: { ...order, type: "stop_limit" } },
  Modify: { tool: "preview_modify_position", args: { ticket } },
  Close: { tool: "preview_close_position", args: { ticket } },
  Cancel: { tool: "preview_cancel_order", args: { ticket } },
  "Auto stop": { tool: "preview_auto_stop", args: { ticket } },
  Grid: { tool: "preview_grid", args: { ...order, kind: "limit", orders: 20, step: 2 } },
  "Clear SL": { tool: "preview_bulk_action", args: { action: "clear_sl" } },
  "Close grid": { tool: "preview_grid_action", args: { grid_id: 3_153_012, action: "close_all" } },
};

/** Opens a slip of each kind, as the screens do: picture.mjs slip x.png --click Grid. */
export function SlipScreen() {
  const openSlip = useSlip();
  return (
    <div style={{ display: "flex", gap: "var(--space-2)" }}>
      {Object.entries(KINDS).map(([name, kind]) => (
        <Button key={name} onClick={() => openSlip({ title: name, ...kind })}>
          {name}
        </Button>
      ))}
    </div>
  );
}
