import { z } from "zod";
import type { RiskLimits } from "../../shared/risk.ts";
export declare const riskLimitsSchema: z.ZodObject<
  {
    max_lot_per_order: z.ZodNumber;
    max_assistant_entries: z.ZodInt;
    allowed_symbols: z.ZodArray<z.ZodString>;
    manage_foreign_positions: z.ZodDefault<z.ZodBoolean>;
    max_daily_loss_usd: z.ZodDefault<z.ZodNullable<z.ZodNumber>>;
    max_risk_per_trade_usd: z.ZodDefault<z.ZodNullable<z.ZodNumber>>;
    max_spread_points: z.ZodDefault<z.ZodNullable<z.ZodInt>>;
    trading_hours_wib: z.ZodDefault<z.ZodNullable<z.ZodString>>;
    news_block_minutes: z.ZodDefault<z.ZodNullable<z.ZodInt>>;
    max_orders_per_hour: z.ZodDefault<z.ZodNullable<z.ZodInt>>;
    confirm_ttl_seconds: z.ZodDefault<z.ZodInt>;
    max_deviation_points: z.ZodDefault<z.ZodInt>;
  },
  z.core.$strip
>;
declare const riskFileSchema: z.ZodObject<
  {
    default: z.ZodObject<
      {
        max_lot_per_order: z.ZodNumber;
        max_assistant_entries: z.ZodInt;
        allowed_symbols: z.ZodArray<z.ZodString>;
        manage_foreign_positions: z.ZodDefault<z.ZodBoolean>;
        max_daily_loss_usd: z.ZodDefault<z.ZodNullable<z.ZodNumber>>;
        max_risk_per_trade_usd: z.ZodDefault<z.ZodNullable<z.ZodNumber>>;
        max_spread_points: z.ZodDefault<z.ZodNullable<z.ZodInt>>;
        trading_hours_wib: z.ZodDefault<z.ZodNullable<z.ZodString>>;
        news_block_minutes: z.ZodDefault<z.ZodNullable<z.ZodInt>>;
        max_orders_per_hour: z.ZodDefault<z.ZodNullable<z.ZodInt>>;
        confirm_ttl_seconds: z.ZodDefault<z.ZodInt>;
        max_deviation_points: z.ZodDefault<z.ZodInt>;
      },
      z.core.$strip
    >;
    accounts: z.ZodDefault<
      z.ZodRecord<
        z.ZodString,
        z.ZodType<
          Partial<Omit<RiskLimits, "manage_foreign_positions">>,
          unknown,
          z.core.$ZodTypeInternals<Partial<Omit<RiskLimits, "manage_foreign_positions">>, unknown>
        >
      >
    >;
  },
  z.core.$strip
>;
export type RiskFile = z.infer<typeof riskFileSchema>;
/** One line for people out of a schema's problems. */
export declare function readable(error: z.ZodError): Error;
export declare function parseRiskFile(content: unknown): RiskFile;
export declare function loadRiskFile(path: string): RiskFile;
/** The limits in force for an account; without one, the default. */
export declare function limitsFor(file: RiskFile, account?: string): RiskLimits;
/** Stores the default limits and answers them as stored. */
export declare function saveLimits(path: string, value: unknown): RiskLimits;
/** Stores one account's differences from the default (null removes them) and answers its limits in force. */
export declare function saveAccountLimits(path: string, account: string, value: unknown): RiskLimits;
/** A new installation starts with the smallest lot and two symbols; an existing file is never touched. */
export declare function ensureRiskFile(path: string, env?: NodeJS.ProcessEnv): void;
