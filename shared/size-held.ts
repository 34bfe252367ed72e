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
  if (!watch) return undefined;
  const { percent = Infinity, lot = Infinity, money, isLeast, isTotal } = asked;
  const { sizing, exits } = watch;
  const namesRisk = percent < Infinity || money !== undefined;
  // Without a stop no risk is kept.
  if (exits === "manual" && namesRisk) return "larger";
  if (sizing.mode === "lot" ? sizing.lot > lot : sizing.percent > percent) return "larger";
  const isElse =
    sizing.mode === "lot" ? sizing.lot > LEAST_LOT && (namesRisk || isLeast) : lot < Infinity || isLeast || money;
  return isElse || isTotal ? "some" : undefined;
}
