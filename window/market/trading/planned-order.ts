import { z } from "zod";
import { callTool } from "../../base/data/call-tool.ts";
import type { OrderDraft } from "../../base/order-draft.ts";
import { currentAccountKey } from "../../base/state/account-key.ts";
import { stored } from "../../base/state/stored.ts";
import { sayBad } from "../messages.ts";
import { type PlannedPosition, positionDrawingToOrder } from "./position-draft.ts";

/** What the stop of a planned position may cost, in USD. */
const keptRisk = stored("zuv.posRisk", z.number().positive(), 10);
/** The same of each drawing that has shown it: another plan's doesn't replace it. */
const ownRisks = stored("zuv.posRisks", z.record(z.string(), z.number().positive()), {});
const MOST_KEPT = 200;

export const riskOf = (drawing: number): number => ownRisks.get()[drawing] ?? keptRisk.get();

/** What the next plan begins with. */
export const offerRisk = keptRisk.set;

/** One that isn't stored yet has a number that the next start gives to others. */
export function keepRisk(drawing: number, risk: number): void {
  if (drawing < 0 || ownRisks.get()[drawing] === risk) return;
  // In the order of their numbers, so that the newest drawings stay.
  const all: Record<string, number> = { ...ownRisks.get(), [drawing]: risk };
  ownRisks.set(Object.fromEntries(Object.entries(all).slice(-MOST_KEPT)));
}

export const lotQuestion = (symbol: string, { side, entry, stop }: PlannedPosition, risk: number) => ({
  symbol,
  side,
  risk_usd: risk,
  sl_price: stop,
  entry_price: entry,
});

/**
 * Fills the order form from a long or short drawing, with the lot at which its stop costs `risk`, and with none where no lot
 * does. The lot is another one for another account.
 */
export async function draftPlanned(
  draftOrder: (draft: OrderDraft) => void,
  symbol: string,
  plan: PlannedPosition,
  risk: number,
): Promise<void> {
  const account = currentAccountKey();
  const info = await callTool("get_symbol_info", { symbol });
  if (!info.ok) return sayBad(info.error);
  const order = positionDrawingToOrder(plan, info.data);
  const question = lotQuestion(symbol, plan, risk);
  const sized = await callTool("calc_lot_size", { ...question, entry_price: order.price });
  if (currentAccountKey() !== account) return;
  const volume = sized.ok ? sized.data.lots : 0;
  const why = sized.ok ? sized.data.why : undefined;
  const insteadOf = order.type === "market" ? { price: plan.entry, risk: volume && risk, why } : undefined;
  const noLot = insteadOf || volume ? undefined : why;
  draftOrder({ symbol, ...order, volume, noLot, insteadOf, changer: plan.changer });
}
