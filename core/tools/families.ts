import { accountTools } from "./accounts.ts";
import { memoryTools } from "./memory.ts";
import { accountReads } from "./read/account.ts";
import { bridgeStatusTools } from "./read/bridge-status.ts";
import { candleReads } from "./read/candles.ts";
import { symbolReads } from "./read/symbols.ts";
import { tradeHistoryTools } from "./read/trade-history.ts";
import type { AnyTool } from "./tool.ts";
import { auditTools } from "./trade/audit.ts";
import { bundleTools } from "./trade/bundles.ts";
import { pauseTools } from "./trade/pause.ts";
import { previewTools } from "./trade/previews.ts";
import { sendingTools } from "./trade/sending.ts";

/** Every tool that there is. Callers see them in this order. */
export const FAMILIES = [
  bridgeStatusTools,
  accountReads,
  symbolReads,
  candleReads,
  tradeHistoryTools,
  accountTools,
  previewTools,
  bundleTools,
  sendingTools,
  pauseTools,
  auditTools,
  memoryTools,
] as const;

export const TOOLS: readonly AnyTool[] = FAMILIES.flat();
