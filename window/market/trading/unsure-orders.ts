import type { ConfirmResult } from "../../../shared/orders.ts";
import type { IpcResult } from "../../../shared/result.ts";
import { store } from "../../base/state/store.ts";
import type { QuickClick } from "../quick-queue/job.ts";

export interface UnsureOrder extends QuickClick {
  /** By this one the program tells what became of it; absent where the window itself was left without an answer. */
  token?: string;
  /** What became of it, once that is known. */
  answer?: IpcResult<ConfirmResult>;
}

/** Quick orders whose answers were lost, until the user has taken note. */
export const unsureOrders = store<readonly UnsureOrder[]>([]);
