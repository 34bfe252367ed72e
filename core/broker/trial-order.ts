import type { AccountInfo, Position, Side, SymbolInfo, TradeReply } from "../bridge/records.ts";
import type { Broker } from "./broker.ts";
import { isOfLine } from "./line.ts";

/** Has the expert validate an order at the market. It passes no guard, so it must always be a dry run: nothing is sent. */
export const trialOrder = (broker: Broker, symbol: string, side: Side, volume: number): Promise<TradeReply> =>
  broker.trade({ action: "open", symbol, side, type: "market", volume, deviation: 0, comment: "margin-check" }, true);

/**
 * What a further lot of a symbol takes of the margin; null where nobody tells. No figure of the account has it: an index may
 * take ten times as much of the same value as a currency pair, and a hedge less than its sides.
 */
export async function marginOfLot(
  broker: Broker,
  { symbol, volume_min: least }: SymbolInfo,
  { positions, account }: { positions: readonly Position[]; account: AccountInfo },
  /** As large as what may fill: the larger the trial, the less its cents are off. */
  { side, volume }: { side: Side; volume: number },
): Promise<number | null> {
  for (const lots of new Set([volume, least])) {
    const check = await trialOrder(broker, symbol, side, lots).then(
      (reply) => reply.check,
      (error) => {
        if (isOfLine(error)) throw error;
        // Too large for now, or one more than the expert allows.
        return undefined;
      },
    );
    // Where margin is in use, 0 is no answer.
    if (check && (check.margin > 0 || account.margin === 0)) return check.margin / lots;
  }
  const isAlone = positions.every((one) => one.symbol === symbol && one.type === positions[0].type);
  const held = positions.reduce((sum, one) => sum + one.volume, 0);
  return isAlone && held > 0 ? account.margin / held : null;
}
