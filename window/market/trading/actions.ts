import type { Side } from "../../../core/bridge/records.ts";
import { t } from "../../../shared/i18n/t.ts";
import { useApp } from "../../base/app-context.ts";
import { formatNumber, lotText } from "../../base/format.ts";
import { useAccountKey } from "../../base/state/account-key.ts";
import { store } from "../../base/state/store.ts";
import { notTaken } from "../../base/state/untaken-presses.ts";
import { sideName } from "../../base/type-name.ts";
import type { LevelName, Levels, TypedLevels } from "../../orders/typed-levels.ts";
import { useSlip } from "../../slip/open-slip.ts";
import { useMarket } from "../context.tsx";
import { sayOfLot } from "../messages.ts";
import { screenStore } from "../screen-store.ts";
import { type QuickLot, useQuickLot } from "./quick-lot.ts";
import { playOrderSound } from "./senders.ts";

/** A position ("p") or a pending order ("o"). */
export interface TradeRef {
  kind: "p" | "o";
  ticket: number;
}

/** With a price, that of the order can be changed too. */
export interface LevelsTarget extends TradeRef, Levels {
  /** Decimals of prices; without them, the chart's. */
  digits?: number;
  focus?: LevelName;
}

export interface EditedLevels extends LevelsTarget {
  account: string | undefined;
  digits: number;
  typed: TypedLevels;
}

/** What the levels dialog is open for. It is still open after a look at another screen, whoever opened that one. */
export const editedLevels = store<EditedLevels | null>(null);

/**
 * An order that has filled since the dialog was opened is a position now, of the same ticket. What was typed for its stops
 * still counts; its price can't be moved any more. The rest of one that has filled in part goes on waiting under that ticket.
 */
export function onceFilled(
  target: EditedLevels,
  positions: readonly { ticket: number }[],
  orders: readonly { ticket: number }[],
): EditedLevels {
  const isIn = (entries: readonly { ticket: number }[]) => entries.some(({ ticket }) => ticket === target.ticket);
  if (target.kind === "p" || !isIn(positions) || isIn(orders)) return target;
  const { price: _, ...typed } = target.typed;
  return { ...target, kind: "p", price: undefined, typed };
}

/** The position that the close dialog asks about. `isStray`: its button had only just come under the pointer. */
export const askedClose = screenStore<{ ticket: number; isStray: boolean } | null>(null);

/** Says why no order can have this lot, and leads to its field. */
export function refusesLot({ lotErr, overCap, toLotLimit, lotRef }: QuickLot): boolean {
  if (!lotErr) return false;
  notTaken(lotErr);
  sayOfLot({ text: lotErr, bad: true, action: overCap ? { label: t("UBAH BATAS"), run: toLotLimit } : undefined });
  lotRef.current?.focus();
  return true;
}

export function useMarketLot(): QuickLot {
  const { symbol, facts, limits } = useMarket();
  return useQuickLot(symbol, facts, limits);
}

/** What menus and lists can do with the chart's symbol and account; each goes through the slip. */
export function useTradeActions() {
  const { symbol, digits } = useMarket();
  const { mode } = useApp();
  const account = useAccountKey();
  const openSlip = useSlip();
  const quickLot = useMarketLot();
  const { lot } = quickLot;

  function orderAtPrice(side: Side, type: "limit" | "stop", price: number): void {
    if (refusesLot(quickLot)) return;
    const figures = { side: sideName(side), type, lot: lotText(lot), price: formatNumber(price, digits) };
    openSlip({
      title: t("{side} {type} {lot} lot di {price}", figures),
      tool: "preview_order",
      args: { account, symbol, side, type, volume: lot, price },
      digits,
      onDone: mode === "LIVE" ? playOrderSound : undefined,
    });
  }

  const editLevels = (target: LevelsTarget) => editedLevels.set({ digits, ...target, account, typed: {} });

  function cancelOrder(ticket: number, orderDigits = digits): void {
    const title = t("Batalkan order #{ticket}", { ticket });
    openSlip({ title, tool: "preview_cancel_order", args: { account, ticket }, digits: orderDigits });
  }

  return { lot, orderAtPrice, cancelOrder, editLevels };
}
