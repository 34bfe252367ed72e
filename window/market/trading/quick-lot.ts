import { createRef, useEffect } from "react";
import { z } from "zod";
import { actorNow } from "../../base/data/actor.ts";
import { useAccountKey } from "../../base/state/account-key.ts";
import { store } from "../../base/state/store.ts";
import { storedBy } from "../../base/state/stored.ts";
import { typedLot, type VolumeRules } from "../../base/typed-lot.ts";
import { toLimit } from "../../slip/to-limit.ts";
import { listedName, useListedName } from "../../symbols/listed-name.ts";
import { lotHasChanged } from "../messages.ts";
import { leastLotText, lotProblem, mendedLot } from "./lot-rules.ts";

/** Kept for each account: the same lot is 100 times as much on an account in dollars as on a cent account. */
const lotUnder = storedBy(
  (account: string | undefined, symbol: string) => `zuv.lot.${account ?? "-"}.${symbol}`,
  z.string(),
  "",
);

/** One for each symbol, whichever of its names the chart was opened by. */
const keptLot = (account: string | undefined, symbol: string) => lotUnder(account, listedName(account, symbol));

/** Whether an AI has set the lot, and the user has neither met it nor set another. */
const lotOfAi = storedBy(
  (account: string | undefined, symbol: string) => `zuv.lot-ai.${account ?? "-"}.${symbol}`,
  z.boolean(),
  false,
);

const setByAi = (account: string | undefined, symbol: string) => lotOfAi(account, listedName(account, symbol));

/** Whether the lot is an AI's that the user hasn't met yet, however long ago it was set. */
export const isLotOfAi = (account: string, symbol: string): boolean => setByAi(account, symbol).get();

export function meetLotOfAi(account: string, symbol: string): void {
  setByAi(account, symbol).clear();
}

interface TypedLot {
  kept: ReturnType<typeof keptLot>;
  text: string;
  /** While it is being typed: the lot that stood there before. */
  before?: string;
}

/** What stands in the field, also while it is no lot. The toolbar, the menus and the settings all show the same. */
const typed = store<TypedLot | undefined>(undefined);

/** The field's text as an AI's change finds it, and the way back to that. */
export function quickLotField(account: string | undefined, symbol: string) {
  const kept = keptLot(account, symbol);
  const now = typed.get();
  return {
    text: now?.kept === kept ? now.text : kept.get(),
    putBack(text: string) {
      lotHasChanged();
      typed.set(undefined);
      kept.set(text);
      setByAi(account, symbol).clear();
    },
  };
}

const lotRef = createRef<HTMLInputElement>();

interface LotLimits {
  server_limits: { max_lot_per_order: number };
}

/** The lot of the Sell and Buy buttons. `rules` must be this symbol's, or none. */
export function useQuickLot(symbol: string, rules: VolumeRules | undefined, limits: LotLimits | undefined) {
  const account = useAccountKey();
  const kept = lotUnder(account, useListedName(account, symbol));
  const keptText = kept.use();
  const lotText = typed.usePart((now) => (now?.kept === kept ? now.text : undefined)) ?? keptText;
  const lotShown = lotText || leastLotText(rules);
  const lot = typedLot(lotShown, rules);
  const problem = lotProblem(lot, rules, limits?.server_limits.max_lot_per_order);
  const showText = (text: string, before?: string) => typed.set({ kept, text, before });
  const setLotText = (text: string, before?: string) => {
    lotHasChanged();
    showText(text, before);
    setByAi(account, symbol).set(actorNow() !== undefined);
  };
  const lotBefore = () => typed.get()?.before ?? kept.get();
  const typeLot = (text: string) => setLotText(text, lotBefore());

  // An emptied field is kept, too: the lot that stood in it before must not come back.
  const keeps = lotText === "" || (rules !== undefined && !problem);
  useEffect(() => {
    const now = typed.get();
    if (now?.kept !== kept) typed.set(undefined);
    else if (keeps) kept.set(lotText);
    // The 1 on the way to a 10 that isn't allowed was never meant.
    else if (now.before !== undefined) kept.set(now.before);
  }, [kept, lotText, keeps]);

  /** Answers whether there was anything to undo. */
  function undoTyping(): boolean {
    const before = lotBefore();
    if (before === lotText) return false;
    quickLotField(account, symbol).putBack(before);
    return true;
  }

  /** If it `mends`, a typed lot that isn't allowed becomes the nearest one that is, and the answer says so. */
  function endTyping(mends: boolean): string | undefined {
    showText(lotText);
    if (!mends || !rules || lotText === "" || Number.isNaN(lot)) return undefined;
    const { text, said } = mendedLot(lot, rules);
    showText(text);
    return said;
  }
  const overCap = problem?.overCap === true;
  const toLotLimit = () => void toLimit("max_lot_per_order", account);
  const typing = { typeLot, undoTyping, endTyping };
  return { lotText, setLotText, lotShown, lot, lotErr: problem?.text, overCap, toLotLimit, lotRef, ...typing };
}

export type QuickLot = ReturnType<typeof useQuickLot>;
