/*
 * Names the four kinds of grid, a side paired with limit or stop orders, and gives the words for
 * each: label, rule and slip title.
 */
import { type Phrase, t } from "../../shared/i18n/t.ts";
import type { GridFormState } from "../base/order-draft.ts";
import { sideName, typeName } from "../base/type-name.ts";

export type GridKind = Pick<GridFormState, "side" | "kind">;

/**
 * `satisfies` checks the pairs while `as const` keeps their literal values.
 */
export const GRID_KINDS = [
  { side: "BUY", kind: "limit" },
  { side: "SELL", kind: "limit" },
  { side: "BUY", kind: "stop" },
  { side: "SELL", kind: "stop" },
] as const satisfies readonly GridKind[];

/**
 * The literal type of the result, such as `buy_limit`, is what lets it index `RULES`: were a rule
 * missing there, `gridKindRule` would no longer compile.
 */
export const gridKindKey = ({ side, kind }: GridKind) => `${side === "BUY" ? "buy" : "sell"}_${kind}` as const;
export const gridKindLabel = ({ side, kind }: GridKind) => `${sideName(side)} ${typeName(kind)}`;

const RULES = {
  buy_limit: "Order disusun di bawah harga, makin jauh makin rendah: beli bertahap saat harga turun.",
  sell_limit: "Order disusun di atas harga, makin jauh makin tinggi: jual bertahap saat harga naik.",
  buy_stop: "Order disusun di atas harga: menambah beli saat harga terus menembus ke atas.",
  sell_stop: "Order disusun di bawah harga: menambah jual saat harga terus menembus ke bawah.",
} as const satisfies Record<string, Phrase>;

export const gridKindRule = (kind: GridKind): string => t(RULES[gridKindKey(kind)]);

export const gridSlipTitle = (plan: GridFormState, symbol: string): string =>
  t("Grid {kind}, {n} order, {symbol}", { kind: gridKindLabel(plan), n: plan.orders, symbol });
