import { type Phrase, t } from "../../../shared/i18n/t.ts";
import type { ToolArgs } from "../../base/data/tools.ts";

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
