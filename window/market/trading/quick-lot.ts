import { createRef, useEffect } from "react";
import { z } from "zod";
import { useAccountKey } from "../../base/state/account-key.ts";
import { store } from "../../base/state/store.ts";
import { storedBy } from "../../base/state/stored.ts";
import { toLimit } from "../../slip/to-limit.ts";
import { leastLotText, lotProblem, mendedLot, typedNumber, type VolumeRules } from "./lot-rules.ts";

/** Kept for each account: the same lot is 100 times as much on an account in dollars as on a cent account. */
const keptLot = storedBy(
  (account: string | undefined, symbol: string) => `zuv.lot.${account ?? "-"}.${symbol}`,
  z.string(),
  "",
);

/** What stands in the field, also while it is no lot. The toolbar, the menus and the settings all show the same. */
const typed = store<{ kept: ReturnType<typeof keptLot>; text: string } | undefined>(undefined);
const lotRef = createRef<HTMLInputElement>();

interface LotLimits {
  server_limits: { max_lot_per_order: number };
}

/** The lot of the Sell and Buy buttons. `rules` must be this symbol's, or none. */
export function useQuickLot(symbol: string, rules: VolumeRules | undefined, limits: LotLimits | undefined) {
  const account = useAccountKey();
  const kept = keptLot(account, symbol);
  const keptText = kept.use();
  const lotText = typed.usePart((now) => (now?.kept === kept ? now.text : undefined)) ?? keptText;
  const lotShown = lotText || leastLotText(rules);
  const lot = typedNumber(lotShown);
  const problem = lotProblem(lot, rules, limits?.server_limits.max_lot_per_order);
  const setLotText = (text: string) => typed.set({ kept, text });

  const passes = lotText !== "" && rules !== undefined && !problem;
  useEffect(() => {
    if (typed.get()?.kept !== kept) typed.set(undefined);
    else if (passes) kept.set(lotText);
  }, [kept, lotText, passes]);

  /** Changes a typed lot that isn't allowed to the nearest one that is, and answers what it did. */
  function fixLot(): string | undefined {
    if (!rules || lotText === "") return undefined;
    const { text, said } = mendedLot(lotText, rules);
    setLotText(text);
    return said;
  }
  const overCap = problem?.overCap === true;
  const toLotLimit = () => void toLimit("max_lot_per_order", account);
  return { lotText, setLotText, lotShown, lot, lotErr: problem?.text, overCap, toLotLimit, lotRef, fixLot };
}

export type QuickLot = ReturnType<typeof useQuickLot>;
