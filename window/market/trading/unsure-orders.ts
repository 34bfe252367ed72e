import { store } from "../../base/state/store.ts";
import type { QuickClick } from "../quick-queue/job.ts";

/** Quick orders of which nobody knows whether they went through, until the user has taken note. */
export const unsureOrders = store<readonly QuickClick[]>([]);
