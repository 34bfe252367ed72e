import { z } from "zod";
import { maskAccounts } from "../../shared/refusals/wording.ts";
import { stored } from "../base/state/stored.ts";
import { maskLogin } from "./account.ts";

const hidden = stored("zuv.acct.hideId", z.boolean(), false);

maskAccounts((login) => (hidden.get() ? maskLogin(login) : undefined));

/** Whether account numbers are masked, for someone who shares their screen. */
export const useHideAccountNumbers = hidden.use;
export const hidesAccountNumbers = hidden.get;

export const setHideAccountNumbers = (hide: boolean) => (hide ? hidden.set(true) : hidden.clear());
