import { refuse } from "../../shared/refusals/refusals.ts";
import { theCall } from "../call/call.ts";
import type { Runtime } from "../runtime.ts";

/** The window shows the active account: what is to be done or read there for another one is refused. */
export function requireOnScreen({ active, book }: Pick<Runtime, "active" | "book">): void {
  const wanted = theCall().account?.key;
  if (!wanted || active === undefined || wanted === active) return;
  throw refuse("account_not_shown", { wanted: book.nameOf(wanted), shown: book.nameOf(active) });
}
