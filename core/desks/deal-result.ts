import { dealNet } from "../analysis/deals.ts";
import type { Deal } from "../bridge/records.ts";

/** What these deals brought, with every cost: many brokers charge their commission on the entry. */
export const dealResult = (deals: readonly Deal[]): number => deals.reduce((sum, deal) => sum + dealNet(deal), 0);
