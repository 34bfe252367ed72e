import type { Side } from "../../core/bridge/records.ts";

/** "BUY_LIMIT" is "Buy Limit": the terminal's own words, in every language. */
export const typeName = (type: string): string =>
  type
    .split("_")
    .map((word) => word[0].toUpperCase() + word.slice(1).toLowerCase())
    .join(" ");

export const sideName = (side: Side): string => (side === "BUY" ? "Buy" : "Sell");
