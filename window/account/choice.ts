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

/** Asked by every control that opens an order without a slip: on a yes nothing is sent, and its user is being asked. */
export function asksForAccount(): boolean {
  if (unaccepted.get()) accountAsked.set(true);
  return unaccepted.get();
}
