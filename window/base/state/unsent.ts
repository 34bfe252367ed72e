import { useEffect, useState } from "react";
import { z } from "zod";
import { currentAccountKey } from "./account-key.ts";
import { type Stored, storedBy } from "./stored.ts";

type Account = string | undefined;

/** What was typed into a form, for each account on which something was begun. Its name is its own. */
export class Unsent<Typed> {
  readonly left: (account: Account) => Stored<Typed | undefined>;

  /**
   * It outlasts a page that loads anew, and no more: an order is meant for the prices of its day, and what is read there
   * was written by this very program. With a schema it is kept for good, for a form that sends no order itself.
   */
  constructor(name: string, kept?: z.ZodType<Typed>) {
    // Apart from the forms of no account at all, whose name is empty.
    const key = (account: Account) => `zuv.unsent.${name}.${account ?? "-"}` as const;
    this.left = kept
      ? storedBy(key, kept.optional(), undefined)
      : storedBy(key, z.custom<Typed | undefined>(), undefined, { session: true });
  }

  /** It was sent: the next look at the form begins anew. */
  readonly forget = (account: Account): void => void this.left(account).clear();

  /**
   * For the slip of what was typed: once that is on its way, the next look at the form begins anew, also after the page was
   * loaded anew. What wasn't sent after all comes back, unless something else was begun.
   */
  readonly slip = (account: Account) => {
    const left = this.left(account);
    const typed = left.get();
    let isSent = false;
    return {
      onSends: () => void left.clear(),
      onDone(executed: boolean) {
        isSent = executed;
      },
      onClose() {
        if (!isSent && left.get() === undefined) left.set(typed);
      },
    };
  };
}

/**
 * As `useState`, but what is typed outlasts a look at another screen or account, whoever opened that one, and a page that
 * loads anew. For another account the component is made anew. What was begun while none was known goes on with the first
 * that comes.
 */
export function useUnsent<Typed>(form: Unsent<Typed>, first: () => Typed, of: Account = currentAccountKey()) {
  const [account] = useState(of);
  const state = useState(() => form.left(account).get() ?? form.left(undefined).get() ?? first());
  const [typed] = state;
  useEffect(() => {
    const early = form.left(undefined);
    if (account !== undefined && early.get() === typed) early.clear();
    const left = form.left(account);
    if (left.get() !== typed) left.set(typed);
  }, [form, account, typed]);
  return state;
}
