import { refuse } from "../../shared/refusals/refusals.ts";
import { theCall } from "../call/call.ts";
import type { Runtime } from "../runtime.ts";

/** The window shows the active account: which one it shows in place of this, if it does. */
export const shownInstead = ({ active }: Pick<Runtime, "active">, account: string | null | undefined) =>
  account && account !== active ? active : undefined;

/** What is to be done or read in the window for an account that it doesn't show is refused. */
export function requireOnScreen(rt: Pick<Runtime, "active" | "book">): void {
  const wanted = theCall().account?.key;
  const shown = shownInstead(rt, wanted);
  if (!wanted || !shown) return;
  throw refuse("account_not_shown", { wanted: rt.book.nameOf(wanted), shown: rt.book.nameOf(shown) });
}
