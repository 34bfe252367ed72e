import type { AccountView } from "../../shared/status.ts";
import { Unsent, useUnsent } from "../base/state/unsent.ts";

type Named = Pick<AccountView, "key" | "alias">;

/** What was typed into an account's card and not saved, over the name that it had then: a newer one takes its place. */
interface TypedName {
  name: string;
  over: string | null;
}
const unsentName = new Unsent<TypedName | undefined>("account-name");

const shownName = ({ alias }: Named, typed: TypedName | undefined) =>
  typed && typed.over === alias ? typed.name : (alias ?? "");

const differs = ({ alias }: Named, name: string) => name.trim() !== (alias ?? "");

export const hasUnsavedName = (a: Named): boolean => differs(a, shownName(a, unsentName.left(a.key).get()));

/** Also for the name that was saved: without the account, that one is over none again. */
export const forgetTypedName = unsentName.forget;

export function useTypedName(a: Named) {
  const [typed, setTyped] = useUnsent(unsentName, () => undefined, a.key);
  const name = shownName(a, typed);
  return { name, isRenamed: differs(a, name), rename: (name: string) => setTyped({ name, over: a.alias }) };
}
