import { askedSize } from "./asked-size.ts";
import type { WatchConfig } from "./watch.ts";

/**
 * Why automatic orders wait for their user because of words on size: no figure can be read out of them, the chosen size may be
 * larger, or only an order itself will tell.
 */
export type SizeHeld = "unread" | "larger" | "some";

/** No symbol's smallest lot is less, so nobody can choose a smaller one. */
const LEAST_LOT = 0.01;

/** `watch`: none for the team, which sizes by what it is asked. */
export function sizeHeld(said: string, watch?: Pick<WatchConfig, "sizing" | "exits">): SizeHeld | undefined {
  const asked = askedSize(said);
  if (!asked) return undefined;
  if (asked.isVague) return "unread";
  const { percent = Infinity, lot = Infinity, money, asksAbove, isLeast, isTotal } = asked;
  if (!watch) return asksAbove ? "some" : undefined;
  const { sizing, exits } = watch;
  const namesRisk = percent < Infinity || money !== undefined;
  // Without a stop no risk is kept.
  if (exits === "manual" && namesRisk) return "larger";
  // Who wants to be asked above a loss is asked by what each order loses.
  if (sizing.mode === "lot" ? sizing.lot > lot : sizing.percent > percent) {
    return sizing.mode === "risk" && asksAbove ? "some" : "larger";
  }
  const isElse =
    sizing.mode === "lot"
      ? (asksAbove && namesRisk) || (sizing.lot > LEAST_LOT && (namesRisk || isLeast))
      : lot < Infinity || isLeast || money;
  return isElse || isTotal ? "some" : undefined;
}
