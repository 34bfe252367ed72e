import type { Deal } from "../bridge/records.ts";

/** What these deals brought, with every cost: many brokers charge their commission on the entry. */
export const dealResult = (deals: readonly Deal[]): number =>
  deals.reduce((sum, { profit, swap, commission, fee = 0 }) => sum + profit + swap + commission + fee, 0);
