import { z } from "zod";
import { HIDES_NUMBERS, withoutNumbers } from "../../shared/hidden-numbers.ts";
import { asShown, maskAccounts } from "../../shared/refusals/wording.ts";
import type { AccountView } from "../../shared/status.ts";
import { stored } from "../base/state/stored.ts";

const hidden = stored(HIDES_NUMBERS, z.boolean(), false);

let known: readonly AccountView[] = [];

/** Called with all accounts, as the main process tells them: texts are searched for their numbers. */
export function setKnownAccounts(accounts: readonly AccountView[]): void {
  known = accounts;
}

export const knownAccounts = (): readonly AccountView[] => known;

maskAccounts((text) => (hidden.get() ? withoutNumbers(text, known) : text));

/** Whether account numbers are masked, for someone who shares their screen. */
export const useHideAccountNumbers = hidden.use;
export const hidesAccountNumbers = hidden.get;

export const setHideAccountNumbers = (hide: boolean) => (hide ? hidden.set(true) : hidden.clear());

const asIs = (text: string): string => text;

/** For texts that the main process has worded: answers one as it may be read while numbers are hidden. */
export const useAsShown = (): typeof asShown => (useHideAccountNumbers() ? asShown : asIs);
