import { type Phrase, t } from "../../../shared/i18n/t.ts";
import type { ToolArgs } from "../../base/data/tools.ts";
import type { PriceAlert } from "../records.ts";

export type EaAlertKind = NonNullable<ToolArgs<"set_alert">["kind"]>;

/** What the expert can watch by itself. Only a price needs a symbol. */
export const EA_ALERT_KINDS: readonly { kind: EaAlertKind; label: Phrase; unit: "price" | "percent" | "money" }[] = [
  { kind: "price_above", label: "Harga naik ke atas", unit: "price" },
  { kind: "price_below", label: "Harga turun ke bawah", unit: "price" },
  { kind: "margin_level_below", label: "Margin level di bawah", unit: "percent" },
  { kind: "floating_below", label: "Floating di bawah", unit: "money" },
  { kind: "equity_below", label: "Equity di bawah", unit: "money" },
];

const findKind = (kind: string) => EA_ALERT_KINDS.find((one) => one.kind === kind);

export const isPriceKind = (kind: string): boolean => findKind(kind)?.unit === "price";

export function eaKindLabel(kind: string): string {
  const known = findKind(kind);
  return known ? t(known.label) : kind;
}

export interface Level {
  kind: "price_above" | "price_below";
  value: number;
}

/** What an alert waits for where its copy is such a one. */
export const SAYS: Record<string, readonly string[]> = {
  price_above: ["cross", "cross_up", "gt"],
  price_below: ["cross", "cross_down", "lt"],
};

/**
 * The expert knows a level above or below the bid alone, and rings at once for one that the price has reached. None while a
 * copy would say something else than the alert: one that waits for a rise can't be copied from above its level.
 */
export function copyKind(op: PriceAlert["op"], level: number, bid: number): Level["kind"] | undefined {
  if (level === bid) return undefined;
  const kind = level > bid ? "price_above" : "price_below";
  return SAYS[kind].includes(op) ? kind : undefined;
}
