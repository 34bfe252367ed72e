import type { ReactNode } from "react";
import { formatNumber } from "../base/format.ts";
import { useLiveQuote } from "./quote-store.ts";

// A quote draws only this again, not the screen around it.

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
