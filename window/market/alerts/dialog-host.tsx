/*
 * Turns a pending alert request into an open alert dialog on the market chart. A request in
 * alertRequest mounts a component that renders nothing and works out a draft from the chart's
 * symbol, drawings, studies and price. As soon as it has one, it clears the request and hands the
 * draft up to the host's state. From then on the draft alone keeps the dialog on screen, until
 * closing it empties that state.
 */
import { useEffect, useState } from "react";
import { AlertDialog } from "../../alerts/dialog/dialog.tsx";
import { type AlertDialogDraft, draftOfAlert } from "../../alerts/dialog/draft.ts";
import { alertAccountMatches, alertDrawnLines, isOfChart } from "../../alerts/records.ts";
import { useApp } from "../../base/app-context.ts";
import { useAccountKey } from "../../base/state/account-key.ts";
import { noteLastingDeed } from "../../base/state/lasting-deed.ts";
import { useLiveQuote } from "../../candles/quote-store.ts";
import { useMarket, useMarketCandles } from "../context.tsx";
import { useDrawingEditor } from "../drawings/context.tsx";
import { setNote } from "../messages.ts";
import { useMarketStudies } from "../studies/context.tsx";
import { chartKindOf, priceScaleOf } from "../symbol-prefs.ts";
import { lineChoices, sourceChoices } from "./choices.ts";
import { type AlertRequest, alertRequest } from "./open.ts";

function useBid(): number | undefined {
  const { symbol, facts } = useMarket();
  const quote = useLiveQuote(symbol);
  // The bid is held back until the symbol's facts are there, even if a quote has already come.
  return facts && quote?.bid;
}

/** None until the chart knows enough of its symbol. */
function useDraft({ price, edit, symbol: asked }: AlertRequest): AlertDialogDraft | undefined {
  const market = useMarket();
  const { symbol, plan, facts } = market;
  const drawings = useDrawingEditor().drawings.state.usePart(({ list }) => list);
  const studies = useMarketStudies().list;
  const kind = chartKindOf(symbol).use();
  const { mode: scale } = priceScaleOf(symbol).use();
  const account = useAccountKey();
  const bid = useBid();
  const { data: shown, stale } = useMarketCandles().candles;
  // The hooks above must all run first, so this return can't move up. An alert of another chart is
  // edited from its own record, without this chart's sources, lines or price.
  if (edit && !isOfChart(edit, market)) return draftOfAlert(edit);
  const lines = lineChoices(drawings, { kind, scale }, edit && alertDrawnLines(edit));
  // Studies are offered for a new alert, or for an edited one on the chart's own timeframe; on
  // another timeframe the list is empty.
  const sources = !edit || edit.tf === plan.id ? sourceChoices(studies, plan.id, kind) : [];
  if (edit) {
    // If the alert is another account's, this chart doesn't know whether its lines still exist.
    const known = facts && alertAccountMatches(edit, account) ? lines : undefined;
    // An alert on a line opens with the current bid as its price, or 0 without one; any other
    // keeps the price it was set at.
    return { ...draftOfAlert(edit), sources, lines: known, price: edit.line ? (bid ?? 0) : edit.price };
  }
  // While MT5 is away, the chart still shows where the price was.
  const level = price ?? bid ?? (stale ? undefined : shown?.candles.at(-1)?.close);
  // The chart may not show the requested symbol yet. The request then stays pending, and a later
  // render tries again.
  if (asked !== symbol || !facts || level === undefined) return undefined;
  // isAtPrice tells a price that was asked for from one filled in here: a request with 1.25 gives
  // true, one that falls back to the bid gives false.
  return { symbol, tf: plan.id, digits: facts.digits, price: level, isAtPrice: price !== undefined, sources, lines };
}

function Opening({ request, onReady }: { request: AlertRequest; onReady(draft: AlertDialogDraft): void }) {
  const draft = useDraft(request);
  useEffect(() => {
    if (!draft) return;
    // If the request stayed, closing the dialog would open it again at once.
    alertRequest.set(null);
    onReady(draft);
  }, [draft, onReady]);
  return null;
}

function Opened({ draft, onClose }: { draft: AlertDialogDraft; onClose(): void }) {
  const { go } = useApp();
  const { symbol } = useMarket();
  const bid = useBid();
  return (
    <AlertDialog
      draft={draft}
      bid={draft.symbol === symbol ? bid : undefined}
      onSaved={(text) => {
        noteLastingDeed("alert");
        setNote(text);
      }}
      onClose={onClose}
      onSettings={() => go("pengaturan/notif")}
    />
  );
}

/** Its parts hear the live price only while a dialog is asked for or open. */
export function AlertDialogHost() {
  const request = alertRequest.use();
  const [draft, setDraft] = useState<AlertDialogDraft>();
  // The draft goes before the request, so one that comes while a dialog is open waits until that
  // is closed.
  if (draft) return <Opened draft={draft} onClose={() => setDraft(undefined)} />;
  return request && <Opening request={request} onReady={setDraft} />;
}
