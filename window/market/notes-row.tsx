/*
 * Shows the messages above which a trader should not act unaware: news close by, a symbol that
 * isn't allowed, candles that were kept after a failed load, missing quotes and unsaved drawings.
 * NotesRow reads them from the market context, the news calendar, the drawing store and the
 * settings, and leaves out those that don't apply.
 */
import { t } from "../../shared/i18n/t.ts";
import { AI_ALLOW } from "../base/widgets/ai-marks.ts";
import { ErrorText } from "../base/widgets/error-text.tsx";
import { NewsBanner } from "../news/banner.tsx";
import { highImpactSoon, useNewsCalendar } from "../news/news.ts";
import { SymbolNotAllowedNote } from "../symbols/allow-symbol.tsx";
import { useMarket, useMarketCandles } from "./context.tsx";
import { useDrawingEditor } from "./drawings/context.tsx";
import { shownSettings } from "./settings/draft.ts";

/**
 * Speaks up when a load failed and older candles are still on the chart. If those have another
 * timeframe than the one asked for, the sentence names the timeframe, otherwise the symbol. An
 * error like "no answer" gets a point at its end, while "Failed!" stays as it is.
 */
function KeptCandlesNote() {
  const { symbol, plan } = useMarket();
  const { candles, candlesKept } = useMarketCandles();
  if (!candlesKept || !candles.error) return null;
  // The error stands between two sentences, so it must end like one.
  const error = candles.error.replace(/[^.!?]$/, "$&.");
  return (
    <p className="warn" role="status">
      {candles.data && candles.data.timeframe !== plan.base
        ? t("{tf} tidak bisa dimuat: {error} Chart masih menampilkan timeframe sebelumnya.", { tf: plan.label, error })
        : t("{symbol} tidak bisa dimuat: {error} Chart masih menampilkan data sebelumnya.", { symbol, error })}
    </p>
  );
}

/** What the trader should know before acting on the chart. With nothing to say it takes no room. */
export function NotesRow() {
  const { symbol, facts, quoteError, tickHint } = useMarket();
  const news = useNewsCalendar(symbol);
  const unsaved = useDrawingEditor().drawings.state.usePart(({ error }) => error);
  // The warning about a symbol that isn't allowed depends on this setting, and waits for the
  // facts, which hold the broker's name for it.
  const canOrder = shownSettings.usePart(({ stButtons }) => stButtons);
  return (
    <div className="mk-notes" {...AI_ALLOW}>
      <NewsBanner events={highImpactSoon(news.data?.events)} />
      {canOrder && facts && <SymbolNotAllowedNote symbol={symbol} brokerSymbol={facts.symbol} />}
      <KeptCandlesNote />
      {quoteError && <ErrorText>{quoteError}</ErrorText>}
      {tickHint && <p className="muted">{tickHint}</p>}
      {unsaved && (
        <ErrorText>
          {t("Gambar tidak tersimpan:")} {unsaved}
        </ErrorText>
      )}
    </div>
  );
}
