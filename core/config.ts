import type { OrderMagic } from "./risk/magic.ts";

/** What the runtime is built from; fixed for the life of the process. */
export interface AppConfig {
  bridge: { host: string; port: number; requestTimeoutMs: number };
  magicNumber: number;
  orderMagic: OrderMagic;
  dryRun: boolean;
  riskFile: string;
  auditDb: string;
  storeDb: string;
  reportsDir: string;
  usdIdrRate: number;
}
