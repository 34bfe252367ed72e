import { z } from "zod";
import { stored } from "../base/state/stored.ts";

const hidden = stored("zuv.acct.hideId", z.boolean(), false);

/** Whether account numbers are masked, for someone who shares their screen. */
export const useHideAccountNumbers = hidden.use;
export const hidesAccountNumbers = hidden.get;

export const setHideAccountNumbers = (hide: boolean) => (hide ? hidden.set(true) : hidden.clear());
