/*
 * Translates between the settings as the app keeps them and the names that tools use for them.
 * settingsRecord reads: it adds derived fields and the risk limits of the account whose call is
 * running. toolPatch goes the other way and lets through only names in the CHANGEABLE table; it
 * judges names and leaves values as they are.
 */
import { callIfAny } from "../../core/call/call.ts";
import { limitsFor } from "../../core/risk/limits.ts";
import type { Runtime } from "../../core/runtime.ts";
import type { AppSettings, SettingsPatch } from "../settings/schema.ts";

/** What a tool may change, by the names that tools use. */
const CHANGEABLE: Partial<Record<string, keyof SettingsPatch>> = {
  theme: "theme",
  language: "language",
  price_refresh_ms: "priceRefreshMs",
  close_sound: "closeSound",
  notifications: "notifications",
};

/** The settings as tools read them. */
export function settingsRecord(settings: AppSettings | undefined, runtime: Runtime | undefined) {
  if (!settings) throw new Error("the app's settings are not loaded yet");
  const { quickBeast, oneClick } = settings;
  // Without a runtime the fields taken from it are undefined, and the rest of the record still
  // comes.
  const risk = runtime?.riskFile();
  const account = callIfAny()?.account?.key ?? "";
  // Also false without a risk file, so limitsFor below runs only with one.
  const hasOwnLimits = risk?.accounts[account] !== undefined;
  return {
    theme: settings.theme,
    language: settings.language,
    price_refresh_ms: settings.priceRefreshMs,
    close_sound: settings.closeSound,
    notifications: settings.notifications,
    mode: settings.dryRun ? "DRY_RUN" : "LIVE",
    terminal_orders: settings.terminalOrders,
    one_click_orders: oneClick || quickBeast,
    quick_order_mode: quickBeast ? "beast" : oneClick ? "one_click" : "slip",
    instant_close: settings.instantClose,
    instant_close_all_profit: settings.instantCloseAll,
    instant_close_everything: settings.instantCloseEvery,
    order_magic_mode: settings.orderMagicMode,
    max_accounts: settings.maxAccounts,
    usd_idr_rate: settings.usdIdrRate,
    reports_folder: runtime?.cfg.reportsDir,
    risk_limits: risk?.default,
    ...(hasOwnLimits && {
      risk_limits_are: "the defaults, which don't hold on this account: it has limits of its own",
      risk_limits_of_this_account: limitsFor(risk, account),
    }),
    changeable_with_update_settings: [
      "theme (light|dark|system)",
      "language (id|en)",
      "price_refresh_ms (1000|500|250|0)",
      "close_sound",
      "notifications",
    ],
    note: "Mode, risk limits, who sends orders, one-click and instant close are the user's to change in the app; no tool changes them. One-click, the quick order mode and instant close are the active account's; each account has its own.",
  };
}

/** The settings that a tool's patch names; fails when one isn't a tool's to change, or none is left. */
export function toolPatch(patch: Record<string, unknown>): SettingsPatch {
  // Null counts as not given: theme "dark" with language null changes the theme alone. False and 0
  // stay, as close_sound and price_refresh_ms may take them.
  const given = Object.entries(patch).filter(([, value]) => value !== undefined && value !== null);
  const changes = given.map(([name, value]) => {
    // Without hasOwn an inherited name such as "constructor" would find a value here and pass. One
    // wrong name throws, so nothing of the patch is applied.
    const key = Object.hasOwn(CHANGEABLE, name) && CHANGEABLE[name];
    if (!key) throw new Error(`"${name}" cannot be changed by a tool`);
    return [key, value];
  });
  if (changes.length === 0) {
    throw new Error("nothing to change: give theme, language, price_refresh_ms, close_sound or notifications");
  }
  return Object.fromEntries(changes);
}
