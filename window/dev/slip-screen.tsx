import { useSlip } from "../slip/open-slip.ts";
import { Button } from "../widgets/button.tsx";

const KINDS: [string, string, Record<string, unknown>?][] = [
  ["Market", "preview_order"],
  ["Naked", "preview_order", { sl: null }],
  ["Stop limit", "preview_order", { type: "stop_limit" }],
  ["Modify", "preview_modify_position"],
  ["Close", "preview_close_position"],
  ["Cancel", "preview_cancel_order"],
  ["Auto stop", "preview_auto_stop"],
  ["Grid", "preview_grid"],
  ["Clear SL", "preview_bulk_action"],
  ["Close grid", "preview_grid_action"],
];

/** Opens a slip of each kind, as the screens do: picture.mjs slip x.png --click Grid. */
export function SlipScreen() {
  const openSlip = useSlip();
  return (
    <div style={{ display: "flex", gap: "var(--space-2)" }}>
      {KINDS.map(([name, tool, args]) => (
        <Button key={name} onClick={() => openSlip({ title: name, tool, args })}>
          {name}
        </Button>
      ))}
    </div>
  );
}
