import { useApp } from "../base/app-context.ts";
import { accountName, maskLogin } from "./account.ts";
import { useHideAccountNumbers } from "./hidden-numbers.ts";

/** Answers what an account is called of which only the key is known: it may have been forgotten since. */
export function useNameByKey(): (key: string) => string {
  const { accounts } = useApp();
  const hidden = useHideAccountNumbers();
  return (key) => {
    const login = key.slice(key.lastIndexOf(":") + 1);
    return accounts.find((account) => account.key === key)?.label ?? (hidden ? maskLogin(login) : login);
  };
}

/** The key of the account that is on the screen: what is about any other has to name it. */
export function useKeyInView(): string | undefined {
  const { active, allShown } = useApp();
  return allShown ? undefined : active?.key;
}

/** Answers the name of an account that isn't the one on the screen, to be told beside what was done there. */
export function useNameElsewhere(): (key: string | undefined) => string | undefined {
  const { accounts } = useApp();
  const inView = useKeyInView();
  const hidden = useHideAccountNumbers();
  return (key) => {
    const account = key === inView ? undefined : accounts.find((one) => one.key === key);
    return account && accountName(account, hidden);
  };
}

/** The same of several at once: all are named, unless there is only the one on the screen. */
export function useNamesElsewhere(): (keys: readonly string[]) => string | undefined {
  const { accounts } = useApp();
  const inView = useKeyInView();
  const hidden = useHideAccountNumbers();
  return (keys) => {
    const named = accounts.filter(({ key }) => keys.includes(key));
    if (named.every(({ key }) => key === inView)) return undefined;
    return named.map((account) => accountName(account, hidden)).join(", ");
  };
}
