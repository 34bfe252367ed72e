import type { RiskLimits } from "../../shared/risk.ts";
import type { Side, SymbolInfo } from "../bridge/records.ts";
import { resolveSymbol } from "../broker/symbol-names.ts";
import type { TradeGuard } from "./guard.ts";

/** A value is above a limit only when it exceeds it by more than this: binary fractions are noisy. */
export const EPS = 1e-9;
const STEP_TOLERANCE = 1e-6;

export async function symbolAllowed(guard: TradeGuard, symbol: string): Promise<boolean> {
  const allowed = await Promise.all(guard.limits.allowed_symbols.map((name) => resolveSymbol(guard.broker, name)));
  return allowed.includes(symbol);
}

export function notAllowed(limits: RiskLimits, symbol: string, anyMore = ""): string {
  return `${symbol} is not in the allowed symbols${anyMore} (${limits.allowed_symbols.join(", ")})`;
}

// The tests of amounts are written so that NaN fails them.

export function lotProblems(limits: RiskLimits, volume: number): string[] {
  if (volume <= limits.max_lot_per_order + EPS) return [];
  return [`volume ${volume} is above the limit of ${limits.max_lot_per_order} lot per order`];
}

export function minimumProblems(info: SymbolInfo, volume: number): string[] {
  return volume >= info.volume_min - EPS ? [] : [`volume ${volume} is below the symbol minimum ${info.volume_min}`];
}

export function stepProblems(info: SymbolInfo, volume: number): string[] {
  if (!(info.volume_step > 0)) return [];
  const steps = volume / info.volume_step;
  return Math.abs(steps - Math.round(steps)) <= STEP_TOLERANCE
    ? []
    : [`volume must be a multiple of ${info.volume_step}`];
}

export function spreadProblems(limits: RiskLimits, info: SymbolInfo, now = ""): string[] {
  const max = limits.max_spread_points;
  return max === null || info.spread <= max ? [] : [`spread is ${now}${info.spread} points; the limit is ${max}`];
}

/** Whether both levels lie on their side of the price, far enough away. `ref` names the price in the texts. */
export function stopProblems(
  side: Side,
  price: number,
  sl: number | undefined,
  tp: number | undefined,
  info: SymbolInfo,
  ref = "",
): string[] {
  const problems: string[] = [];
  const test = (name: "SL" | "TP", level: number | undefined, below: boolean) => {
    if (!level) return;
    if (below ? level >= price : level <= price) {
      problems.push(`${name} ${level} must be ${below ? "below" : "above"} ${ref}${price} for a ${side}`);
    }
    if (Math.abs(price - level) < info.stops_level * info.point - EPS) {
      problems.push(`${name} is closer than the broker minimum distance (${info.stops_level} points)`);
    }
  };
  test("SL", sl, side === "BUY");
  test("TP", tp, side === "SELL");
  return problems;
}
