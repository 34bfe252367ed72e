import type { AppStatus } from "../../shared/status.ts";
import { store } from "../base/state/store.ts";

type Choice = Pick<AppStatus, "activeAccount" | "chosenAccount">;

/** The program has made another account the active one than its user had chosen, and they haven't accepted that yet. */
export const standsIn = ({ activeAccount, chosenAccount }: Choice): boolean =>
  activeAccount !== null && activeAccount !== chosenAccount;

const unaccepted = store(false);

/** The user is being asked whether orders may go to the active account. */
export const accountAsked = store(false);

/** Called by the root alone, as soon as a status arrives. */
export function followChoice(choice: Choice): void {
  unaccepted.set(standsIn(choice));
  if (!unaccepted.get()) accountAsked.set(false);
}

/** Called before something is closed at one press. True: show the question, which names the account. */
export const isUnaccepted = (): boolean => unaccepted.get();

/** Called before an order is opened without a slip. True: send nothing, the user is being asked about the account. */
export function asksForAccount(): boolean {
  if (unaccepted.get()) accountAsked.set(true);
  return unaccepted.get();
}
