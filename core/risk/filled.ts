import { errorText } from "../../shared/error-text.ts";
import type { TradeGuard } from "./guard.ts";

interface Filling {
  deal?: number;
  filled_volume?: number;
}

/** Notes in these replies how many lots their orders have filled by now: it may be less than was asked for. */
export async function noteFilled(
  { broker, opts }: Pick<TradeGuard, "broker" | "opts">,
  replies: readonly Filling[],
): Promise<void> {
  const note = async (reply: Filling) => {
    if (!reply.deal) return;
    try {
      const volume = await broker.getFilledVolume(reply.deal);
      if (volume) reply.filled_volume = volume;
    } catch (error) {
      // The order is through, whether or not its deal can be read.
      opts.log?.(`the volume of deal ${reply.deal} could not be read:`, errorText(error));
    }
  };
  await Promise.all(replies.map(note));
}
