import type { RiskLimits } from "../../shared/risk.ts";
import type { SettingsView } from "../../shared/settings.ts";

// What the guide tells of a new installation, in figures or in words. The main process owns these values, and a test
// holds them against it: where one changes, read again what the guide says of it.

export const FIRST_SETTINGS = {
  bridgePort: 9090,
  dryRun: true,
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
  maxAccounts: 10,
} satisfies Partial<SettingsView>;

export const FIRST_LIMITS = {
  max_lot_per_order: 0.01,
  max_assistant_entries: 1000,
  allowed_symbols: ["BTCUSD", "XAUUSD"],
  manage_foreign_positions: true,
  max_daily_loss_usd: null,
  max_risk_per_trade_usd: null,
  max_spread_points: null,
  confirm_ttl_seconds: 300,
} satisfies Partial<RiskLimits>;
