import { z } from "zod";
import type { AppStatus } from "../../shared/status.ts";
import { currentAccountKey } from "../base/state/account-key.ts";
import { store } from "../base/state/store.ts";
import { stored } from "../base/state/stored.ts";
import { notTaken } from "../base/state/untaken-presses.ts";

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
  if (!unaccepted.get()) return false;
  accountAsked.set(true);
  notTaken("the user is asked first whether orders may go to the active account. Only they can answer that.");
  return true;
}

/** The account that the user went to only to look at what is there, and whether they have been told that it is active now. */
const visit = stored("zuv.account-visit", z.object({ account: z.string(), told: z.boolean() }).nullable(), null);

/** Called by the root alone, whenever an account is made the active one in the window. */
export function noteVisit(account: string, why: "to look" | undefined): void {
  if (why === undefined) visit.clear();
  else if (account !== currentAccountKey()) visit.set({ account, told: false });
}

export const isVisited = (account: string): boolean => visit.get()?.account === account;

/** Whether the user hasn't met yet that the account they only visit is the active one, however long ago they came. */
export const isUnmetVisit = (account: string): boolean => isVisited(account) && !visit.get()?.told;

export function meetVisit(): void {
  const now = visit.get();
  if (now) visit.set({ ...now, told: true });
}
