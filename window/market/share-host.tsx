/*
 * Shows the share dialog while shareCapture holds a capture, and closes it by clearing that store.
 * The symbol and timeframe are kept from the dialog's first render, while the price follows the
 * live quote as long as it fits them.
 */
import { useState } from "react";
import type { ChartShot } from "../../shared/analyses.ts";
import type { IpcResult } from "../../shared/result.ts";
import { useApp } from "../base/app-context.ts";
import { useLiveQuote } from "../candles/quote-store.ts";
import { askedAnalysis } from "../shared-analyses/service.ts";
import { ShareAnalysisDialog } from "../shared-analyses/share-dialog.tsx";
import { useMarket } from "./context.tsx";
import { shareCapture } from "./pictures.ts";
import "./share-host.css";

function OpenShare({ capture }: { capture: IpcResult<ChartShot> }) {
  const { active, go } = useApp();
  const { symbol, brokerSymbol, plan, digits, facts } = useMarket();
  const bid = useLiveQuote(symbol)?.bid;
  // An AI may move the chart behind the sheet, which goes on being about its picture.
  const [pictured] = useState({ symbol: brokerSymbol ?? symbol, timeframe: plan.id, digits, price: undefined });
  // The bid and digits are those of the active chart. Once its facts are for another symbol, the
  // dialog gets the first digits and no price.
  const isShown = facts?.symbol === pictured.symbol;
  return (
    <ShareAnalysisDialog
      account={active?.key ?? ""}
      chart={isShown ? { ...pictured, digits, price: bid } : pictured}
      capture={capture}
      onClose={() => shareCapture.set(undefined)}
      onOpenInList={(id) => {
        askedAnalysis.set(id);
        go("analisa");
      }}
    />
  );
}

export function ShareHost() {
  const capture = shareCapture.use();
  return capture && <OpenShare capture={capture} />;
}
