import { refuse } from "../../shared/refusals/refusals.ts";
import { theCall } from "../call/call.ts";
import type { Runtime } from "../runtime.ts";

type Core = Pick<Runtime, "active" | "book">;

/** The window shows the active account: names both when the present work is for another one. */
export function otherOnScreen({ active, book }: Core): { wanted: string; shown: string } | undefined {
  const wanted = theCall().account?.key;
  if (!wanted || active === undefined || wanted === active) return undefined;
  return { wanted: book.nameOf(wanted), shown: book.nameOf(active) };
}

/** For what is to be done or read on the screen. */
export function requireOnScreen(core: Core): void {
  const other = otherOnScreen(core);
  if (other) throw refuse("account_not_shown", other);
}
