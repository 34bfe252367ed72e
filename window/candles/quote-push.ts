import { useEffect, useState } from "react";
import { errorText } from "../../shared/error-text.ts";
import type { QuoteWatchResult } from "../../shared/status.ts";
import { windowApi } from "../base/api.ts";
import type { LiveQuote } from "./quote-store.ts";

interface QuotePush {
  /** The symbol's last tick. */
  quote?: LiveQuote;
  /** None until the main process has answered. */
  watch?: QuoteWatchResult;
}

const NONE: QuotePush = {};

/** Has the expert push every tick of a symbol, named as the broker does, for as long as it is enabled. */
export function useQuotePush(symbol: string | undefined, enabled: boolean): QuotePush {
  const [push, setPush] = useState(NONE);
  useEffect(() => {
    if (!symbol || !enabled) return;
    let watching = true;
    const answered = (watch: QuoteWatchResult) => watching && setPush((before) => ({ ...before, watch }));
    windowApi.quoteWatch(symbol).then(answered, (error) => answered({ mode: "poll", reason: errorText(error) }));
    const stop = windowApi.onQuote((quote) => quote.symbol === symbol && setPush((before) => ({ ...before, quote })));
    return () => {
      watching = false;
      stop();
      setPush(NONE);
      void windowApi.quoteWatch(null);
    };
  }, [symbol, enabled]);
  return push;
}
