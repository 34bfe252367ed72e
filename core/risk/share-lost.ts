import { because } from "../../shared/refusals/refusals.ts";
import type { Reason } from "../../shared/refusals/wording.ts";
import { round } from "../analysis/round.ts";
import { atStop } from "./loss.ts";
import type { Holding, Standing } from "./stop-out.ts";
import { fixed } from "./volume.ts";
import { SLACK } from "./worst-for-risk.ts";

/**
 * The most of the equity, in percent, that an order which its user doesn't read beforehand may lose at its stop. Whoever asks for
 * more has most likely mixed up percent and money, or dollars and cents.
 */
export const MOST_PERCENT = 10;

/** Of lots that were given as such. Those that were worked out from a risk may lose a little more once the price has moved. */
export function shareLostWarnings(
  { account: { equity, currency }, info }: Pick<Standing, "account" | "info">,
  { from, sl, volume }: Pick<Holding, "from" | "sl" | "volume">,
): Reason[] {
  const loss = sl ? atStop(info, currency, from, sl, volume).loss : 0;
  const percent = (loss / equity) * 100;
  if (!(percent > MOST_PERCENT * (1 + SLACK))) return [];
  return [because("large_share_at_stop", { loss: fixed(loss, 2), currency, percent: round(percent, 1) })];
}
