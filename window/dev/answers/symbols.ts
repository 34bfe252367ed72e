/*
 * Answers the tools for symbols, trade limits and watchlists from a fixed list. The scene "cent"
 * puts a suffix on each listed name, while the limits go on using plain names. Limits come from
 * ./risk.ts at the time of each call, so a saved change shows in the next answer.
 */
import type { SymbolListItem } from "../../../core/bridge/records.ts";
import { scene, type ToolAnswers } from "../fake-api.ts";
import { status } from "./frame.ts";
import { riskLimits } from "./risk.ts";

/* Scenes: "cent" the broker adds a suffix to its symbols · "own" the account has a symbol list of its own */
const suffix = scene("cent") ? "c" : "";

/**
 * Only `symbol` carries the suffix; the path ends in the plain name. Names beginning with "#" can
 * be quoted but not traded.
 */
const item = (name: string, description: string, path: string, in_market_watch = true): SymbolListItem => ({
  symbol: name + suffix,
  description,
  path: `${path}\\${name}`,
  in_market_watch,
  trade_allowed: !name.startsWith("#"),
});

const symbols = [
  item("XAUUSD", "Gold vs US Dollar", "Metals"),
  item("XAGUSD", "Silver vs US Dollar", "Metals"),
  item("EURUSD", "Euro vs US Dollar", "Forex\\Majors"),
  item("GBPUSD", "Great Britain Pound vs US Dollar", "Forex\\Majors"),
  item("USDJPY", "US Dollar vs Japanese Yen", "Forex\\Majors"),
  item("GBPJPY", "Great Britain Pound vs Japanese Yen", "Forex\\Minors"),
  item("BTCUSD", "Bitcoin vs US Dollar", "Crypto"),
  item("US500", "US 500 Index", "Indices"),
  item("USOIL", "West Texas Intermediate", "Energies"),
  item("EURNZD", "Euro vs New Zealand Dollar", "Forex\\Minors", false),
  item("EURSEK", "Euro vs Swedish Krona", "Forex\\Exotics", false),
  item("#EURX", "Euro index, quotes only", "Indices", false),
];

const allowed = () => (scene("own") ? ["GBPJPY"] : riskLimits().allowed_symbols);

const watchlist = (name: string, symbols: string[]) => ({ name, symbols, updated_at: new Date().toISOString() });

export const tools: ToolAnswers = {
  // Unless asked otherwise, only symbols in the market watch are found. The filter ignores case
  // and is matched against the name with its suffix; an empty one lets every name through.
  list_symbols: ({ market_watch_only = true, filter = "" }) => {
    const wanted = filter.toLowerCase();
    const found = symbols.filter(
      (one) => (one.in_market_watch || !market_watch_only) && one.symbol.toLowerCase().includes(wanted),
    );
    return { count: found.length, suffix_guess: suffix || null, symbols: found };
  },
  // `server_limits` has the plain names and `allowed_here` those of the broker: with the suffix
  // "c", XAUUSD becomes XAUUSDc.
  get_trade_limits: () => ({
    mode: status.mode,
    mode_note: "",
    server_limits: { ...riskLimits(), allowed_symbols: allowed(), magic: 770_077, order_magic: "ea" },
    allowed_here: allowed().map((name) => name + suffix),
    ea_limits: { allow_trading: true, can_trade_now: true, blocked_by: "", max_lot: 0, max_entries: 0, magic: 770_077 },
    ea_limits_note: "",
    assistant_entries_now: 3,
    assistant_entries_left: 17,
  }),
  list_watchlists: () => ({ count: 1, watchlists: [watchlist("Pagi", ["XAUUSD", "EURUSD"])] }),
  save_watchlist: ({ name, symbols }) => watchlist(name, symbols),
};
