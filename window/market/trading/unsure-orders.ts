import { z } from "zod";
import type { ConfirmResult } from "../../../shared/orders.ts";
import type { IpcResult } from "../../../shared/result.ts";
import { stored } from "../../base/state/stored.ts";
import type { QuickClick } from "../quick-queue/job.ts";

export interface UnsureOrder extends QuickClick {
  /** By this one the program tells what became of it; absent where the window itself was left without an answer. */
  token?: string;
  /** What became of it, once that is known. */
  answer?: IpcResult<ConfirmResult>;
  /** Its user has put its note away before that was known: it comes back with the answer. */
  isPutAway?: boolean;
}

const LIST = z.custom<readonly UnsureOrder[]>(Array.isArray);

/** Quick orders whose answers were lost, until the user knows what became of them, also where the window is loaded anew before that. */
export const unsureOrders = stored("zuv.orders.unsure", LIST, [], { session: true });

/** Those that the note tells of. */
export const toldUnsure = (orders: readonly UnsureOrder[]): UnsureOrder[] =>
  orders.filter(({ answer, isPutAway }) => answer || !isPutAway);
