import type { ReactNode } from "react";
import { formatNumber } from "../format.ts";
import { useLiveQuote } from "./quote-store.ts";

// A quote draws only these again, not the screen around them.

interface QuoteCellProps {
  symbol: string;
  field: "bid" | "ask" | "spread";
  digits?: number;
  on?: boolean;
}

/** One figure of a live quote. */
export function QuoteCell({ symbol, field, digits, on = true }: QuoteCellProps): ReactNode {
  const figure = useLiveQuote(on ? symbol : "")?.[field];
  return field === "spread" && figure !== undefined ? figure : formatNumber(figure, digits);
}

export function LiveBid({ symbol, children }: { symbol: string; children(bid: number | undefined): ReactNode }) {
  return children(useLiveQuote(symbol)?.bid);
}
