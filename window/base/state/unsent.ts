import { useEffect, useState } from "react";
import { currentAccountKey } from "./account-key.ts";

/** What was typed into a form that sends, and for which account. */
export class Unsent<Typed> {
  left: { account: string | undefined; typed: Typed } | undefined;
  /** It was sent: the next look at the form begins anew. */
  readonly forget = (): void => {
    this.left = undefined;
  };
}

/** As `useState`, but what is typed outlasts a look at another screen, whoever opened that one. */
export function useUnsent<Typed>(form: Unsent<Typed>, first: () => Typed) {
  const [account] = useState(currentAccountKey);
  const state = useState(() => (form.left && form.left.account === account ? form.left.typed : first()));
  const [typed] = state;
  useEffect(() => {
    form.left = { account, typed };
  }, [form, account, typed]);
  return state;
}
