import { useEffect, useState } from "react";
import { z } from "zod";
import { currentAccountKey } from "./account-key.ts";
import { type Stored, storedBy } from "./stored.ts";

type Account = string | undefined;

/** What was typed into a form that sends, for each account on which something was begun. Its name is its own. */
export class Unsent<Typed> {
  readonly left: (account: Account) => Stored<Typed | undefined>;

  constructor(name: string) {
    // It outlasts a page that loads anew, and no more: what is read there was always written by this very program.
    const typed = z.custom<Typed | undefined>();
    this.left = storedBy((account: Account) => `zuv.unsent.${name}.${account ?? ""}`, typed, undefined, {
      session: true,
    });
  }

  /** It was sent: the next look at the form begins anew. */
  readonly forget = (account: Account): void => void this.left(account).clear();
}

/**
 * As `useState`, but what is typed outlasts a look at another screen or account, whoever opened that one, and a page that
 * loads anew. For another account the component is made anew.
 */
export function useUnsent<Typed>(form: Unsent<Typed>, first: () => Typed, of: Account = currentAccountKey()) {
  const [account] = useState(of);
  const state = useState(() => form.left(account).get() ?? first());
  const [typed] = state;
  useEffect(() => {
    form.left(account).set(typed);
  }, [form, account, typed]);
  return state;
}
