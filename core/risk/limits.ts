import { existsSync } from "node:fs";
import { z } from "zod";
import { FIRST_LIMITS } from "../../shared/defaults.ts";
import { errorText } from "../../shared/error-text.ts";
import type { RiskLimits, RiskOverride } from "../../shared/risk.ts";
import { unreadable } from "../damaged-file.ts";
import { readJsonFile } from "../read-json-file.ts";
import { replaceFile } from "../replace-file.ts";

const CLOCK_RANGE = /^([01]\d|2[0-3]):[0-5]\d-([01]\d|2[0-3]):[0-5]\d$/;
const positive = z.number().positive();
const count = z.int().positive();

/** The price deviation, in points, while its user has set none. */
const USUAL_DEVIATION = 500;

/** The deviation of a close. The user's own is a limit for new orders: a narrow one must not keep a position open. */
export const closeDeviation = ({ max_deviation_points }: RiskLimits): number =>
  Math.max(max_deviation_points, USUAL_DEVIATION);

/** The limits that one account may have of its own. */
const ownLimits = {
  max_lot_per_order: positive,
  max_assistant_entries: count,
  allowed_symbols: z.array(z.string().min(1)).min(1),
  max_daily_loss_usd: positive.nullable(),
  max_risk_per_trade_usd: positive.nullable(),
  max_spread_points: count.nullable(),
  trading_hours_wib: z.string().regex(CLOCK_RANGE, 'must be "HH:MM-HH:MM", 00:00 to 23:59').nullable(),
  news_block_minutes: z.int().min(1).max(720).nullable(),
  max_orders_per_hour: count.nullable(),
  confirm_ttl_seconds: count,
  max_deviation_points: z.int().min(0),
};

export const riskLimitsSchema = z.object({
  max_lot_per_order: ownLimits.max_lot_per_order,
  max_assistant_entries: ownLimits.max_assistant_entries,
  allowed_symbols: ownLimits.allowed_symbols,
  manage_foreign_positions: z.boolean().default(true),
  max_daily_loss_usd: ownLimits.max_daily_loss_usd.default(null),
  max_risk_per_trade_usd: ownLimits.max_risk_per_trade_usd.default(null),
  max_spread_points: ownLimits.max_spread_points.default(null),
  trading_hours_wib: ownLimits.trading_hours_wib.default(null),
  news_block_minutes: ownLimits.news_block_minutes.default(null),
  max_orders_per_hour: ownLimits.max_orders_per_hour.default(null),
  confirm_ttl_seconds: ownLimits.confirm_ttl_seconds.default(FIRST_LIMITS.confirm_ttl_seconds),
  max_deviation_points: ownLimits.max_deviation_points.default(USUAL_DEVIATION),
  unseen: z.literal(true).optional(),
}) satisfies z.ZodType<RiskLimits>;

const riskOverrideSchema: z.ZodType<RiskOverride> = z.strictObject(ownLimits).partial();

const riskFileSchema = z.object({
  default: riskLimitsSchema,
  accounts: z.record(z.string().min(1), riskOverrideSchema).default({}),
});
export type RiskFile = z.infer<typeof riskFileSchema>;

/** One line for people out of a schema's problems. */
function readable(error: z.ZodError): Error {
  return new Error(error.issues.map((issue) => `${issue.path.join(".") || "risk"}: ${issue.message}`).join("; "));
}

function check<T>(schema: z.ZodType<T>, value: unknown): T {
  const result = schema.safeParse(value);
  if (!result.success) throw readable(result.error);
  return result.data;
}

export function parseRiskFile(content: unknown): RiskFile {
  if (typeof content === "object" && content !== null && "default" in content) return check(riskFileSchema, content);
  // Older installs hold one bare record of limits.
  return { default: check(riskLimitsSchema, content), accounts: {} };
}

export function loadRiskFile(path: string): RiskFile {
  try {
    return parseRiskFile(readJsonFile(path));
  } catch (error) {
    throw unreadable(path, `Cannot read risk limits from ${path}: ${errorText(error)}`, error);
  }
}

function writeRiskFile(path: string, file: RiskFile): void {
  replaceFile(path, `${JSON.stringify(file, null, 2)}\n`);
}

/** The limits in force for an account; without one, the default. */
export function limitsFor(file: RiskFile, account?: string): RiskLimits {
  return check(riskLimitsSchema, { ...file.default, ...(account ? file.accounts[account] : undefined) });
}

/** Stores the default limits and answers them as stored. */
export function saveLimits(path: string, value: unknown): RiskLimits {
  const limits = check(riskLimitsSchema, value);
  const accounts = existsSync(path) ? loadRiskFile(path).accounts : {};
  writeRiskFile(path, { default: limits, accounts });
  return limits;
}

/**
 * Stores one account's own limits (null removes them) and answers those in force. One that is the same as the default stays
 * its own: it must not be loosened with the default later.
 */
export function saveAccountLimits(path: string, account: string, value: unknown): RiskLimits {
  const file = loadRiskFile(path);
  delete file.accounts[account];
  if (value !== null && value !== undefined) {
    const own = Object.entries(check(riskOverrideSchema, value)).filter(([, limit]) => limit !== undefined);
    if (own.length > 0) file.accounts[account] = Object.fromEntries(own);
  }
  const effective = limitsFor(file, account);
  writeRiskFile(path, file);
  return effective;
}

/**
 * A new installation starts with the smallest lot and two symbols; an existing file is never touched. `inUse`: the
 * program was used before, so its file was lost, and may have held a limit that the first ones don't have.
 */
export function ensureRiskFile(path: string, env: NodeJS.ProcessEnv = process.env, inUse = false): void {
  if (existsSync(path)) return;
  const limits = check(riskLimitsSchema, {
    ...FIRST_LIMITS,
    manage_foreign_positions: env.ZUV_FOREIGN_DEFAULT !== "off",
    ...(inUse && { unseen: true }),
  });
  writeRiskFile(path, { default: limits, accounts: {} });
}
