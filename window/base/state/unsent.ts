import { useEffect, useState } from "react";
import { currentAccountKey } from "./account-key.ts";

type Account = string | undefined;

/** What was typed into a form that sends, for each account on which something was begun. */
export class Unsent<Typed> {
  readonly left = new Map<Account, Typed>();
  /** It was sent: the next look at the form begins anew. */
  readonly forget = (account: Account): void => void this.left.delete(account);
}

/**
 * As `useState`, but what is typed outlasts a look at another screen or account, whoever opened that one. For another
 * account the component is made anew.
 */
export function useUnsent<Typed>(form: Unsent<Typed>, first: () => Typed, of: Account = currentAccountKey()) {
  const [account] = useState(of);
  const state = useState(() => (form.left.has(account) ? form.left.get(account)! : first()));
  const [typed] = state;
  useEffect(() => {
    form.left.set(account, typed);
  }, [form, account, typed]);
  return state;
}
