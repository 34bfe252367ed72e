import type { RiskLimits } from "./risk.ts";
import { MAX_ACCOUNTS, type SettingsView } from "./settings.ts";

// What a new installation has, as far as the window tells of it or falls back on it. The guide says some of this in
// words: where a value changes, read again what it says.

export const FIRST_SETTINGS = {
  bridgePort: 9090,
  dryRun: true,
  floatLevels: [0.1, 0.3, 0.6],
  quickBeast: true,
  beastLimit: 500,
  beastAgeSec: 120,
  instantClose: false,
  instantCloseAll: false,
  instantCloseEvery: false,
  closeSound: true,
  terminalOrders: "auto",
  aiUiControl: { terminal: "act", chat: "act", mcp: "act" },
  watchParallel: 10,
  maxAccounts: MAX_ACCOUNTS,
} satisfies Partial<SettingsView>;

export const FIRST_LIMITS = {
  max_lot_per_order: 0.01,
  max_assistant_entries: 1000,
  allowed_symbols: ["BTCUSD", "XAUUSD"],
  confirm_ttl_seconds: 300,
} satisfies Partial<RiskLimits>;
