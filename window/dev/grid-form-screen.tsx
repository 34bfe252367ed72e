/*
 * Hosts the grid form with a symbol picker and the picked symbol's info. Changing the symbol
 * changes the tool's arguments, and the form's preview goes to openSlip with preview_grid as its
 * tool. The scenario narrows what the form is told it may do.
 */
import { useState } from "react";
import { useApp } from "../app-context.ts";
import { useTool } from "../data/use-tool.ts";
import { GridForm } from "../grids/grid-form.tsx";
import { useSlip } from "../slip/open-slip.ts";
import { scene } from "./fake-api.ts";

/** The grid form as a screen hosts it: picture.mjs grid-form [--scenario oldea,few]. */
export function GridFormScreen() {
  const { currency, mode } = useApp();
  const openSlip = useSlip();
  const [symbol, setSymbol] = useState("XAUUSD");
  // A stale answer is withheld from the form as a quote, but its digits still go to the slip.
  const { data, stale } = useTool("get_symbol_info", { symbol }, 1000);
  return (
    <div style={{ display: "grid", gap: "var(--space-4)" }}>
      <select
        aria-label="Symbol"
        style={{ width: 160 }}
        value={symbol}
        onChange={({ target }) => setSymbol(target.value)}
      >
        <option>XAUUSD</option>
        <option>EURUSD</option>
      </select>
      <GridForm
        {...{ symbol, currency }}
        quote={stale ? undefined : data}
        basketOk={!scene("oldea")}
        entriesLeft={scene("few") ? 3 : 17}
        maxLot={0.5}
        live={mode === "LIVE"}
        onPreview={(args, title) => openSlip({ title, tool: "preview_grid", args, digits: data?.digits })}
      />
    </div>
  );
}
