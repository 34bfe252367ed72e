/*
 * Turns the saved settings and two system folders into the configuration that the runtime starts
 * with. It isn't a pure mapping: it also sees to it that the risk file exists.
 */
import { isAbsolute, join } from "node:path";
import type { AppConfig } from "../../core/config.ts";
import { ensureRiskFile } from "../../core/risk/limits.ts";
import type { OrderMagic } from "../../core/risk/magic.ts";
import type { AppSettings } from "./schema.ts";

interface Folders {
  userData: string;
  documents: string;
}

/**
 * The value counts in static mode alone: static with 7 gives both fields, while another mode drops
 * a 7 that is still stored.
 */
export const orderMagicOf = ({ orderMagicMode: mode, orderMagicValue: value }: AppSettings): OrderMagic =>
  mode === "static" ? { mode, value } : { mode };

export function toAppConfig(settings: AppSettings, { userData, documents }: Folders, limitsLost = false): AppConfig {
  const riskFile = join(userData, "risk.json");
  // A risk file that is already there keeps its content, so calling this again is harmless to the
  // user's limits.
  ensureRiskFile(riskFile, process.env, limitsLost);
  return {
    bridge: { host: "127.0.0.1", port: settings.bridgePort, requestTimeoutMs: settings.bridgeTimeoutMs },
    magicNumber: settings.magicNumber,
    orderMagic: orderMagicOf(settings),
    dryRun: settings.dryRun,
    riskFile,
    auditDb: join(userData, "data", "audit.sqlite"),
    storeDb: join(userData, "data", "store.sqlite"),
    // On another system than the one where it was set, a path may mean a place in the program's own folder.
    reportsDir: isAbsolute(settings.reportsDir) ? settings.reportsDir : join(documents, "Zuvara", "reports"),
    usdIdrRate: settings.usdIdrRate,
  };
}
