import { z } from "zod";
import { resolveSymbol } from "../../core/broker/symbol-names.ts";
import { unreadBeside } from "../../core/risk/unread.ts";
import type { Runtime } from "../../core/runtime.ts";
import { because } from "../../shared/refusals/refusals.ts";
import { AI_ACTOR, type ASKED_ORDER } from "../../shared/ui-control.ts";
import { asOfNow } from "../ai/ask-user.ts";
import { asClicker } from "./by-click.ts";

const order = z.object({
  account: z.string(),
  symbol: z.string(),
  side: z.enum(["BUY", "SELL"]),
  lots: z.number(),
});

/** What the user must know of a market order that an AI's press would send at once, before they say yes to that press. */
export function clickedOrder(rt: Runtime, asked: unknown, told: unknown): Promise<z.output<typeof ASKED_ORDER>> {
  const { account, symbol: name, side, lots } = order.parse(asked);
  const read = async () => {
    const { broker, guard } = rt.account();
    const symbol = await resolveSymbol(broker, name);
    const { why, all, price } = await unreadBeside(guard, { symbol, side, type: "market" });
    return { price, lots, beside: [...all], words: asOfNow([because("order_costs", { price, lots }), ...why]) };
  };
  return asClicker(AI_ACTOR.parse(told), () => rt.withAccount(account, read));
}
