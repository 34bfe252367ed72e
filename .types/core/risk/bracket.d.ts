import type { ExecutionMode } from "../../shared/status.ts";
import type { Side, TradeReply } from "../bridge/records.ts";
import type { TradeGuard } from "./guard.ts";
export interface BracketRequest {
  symbol: string;
  side: Side;
  type?: "market" | "limit" | "stop";
  price?: number;
  /** Of all orders together. */
  volume: number;
  sl?: number;
  /** One order for each target. */
  tps: readonly number[];
  comment?: string;
  be_trigger?: number;
  be_offset?: number;
}
interface BracketLeg {
  /** 1 upward. */
  target: number;
  volume: number;
  tp: number;
  sent: boolean;
  result?: TradeReply;
  error?: string;
  note?: string;
  break_even?: {
    be_trigger: number;
    be_offset: number;
  };
}
export interface Bracket {
  mode: ExecutionMode;
  executed: boolean;
  symbol: string;
  side: Side;
  type: "market" | "limit" | "stop";
  sl?: number;
  total_volume: number;
  legs: BracketLeg[];
  warning?: string;
  break_even_notes?: string[];
  note?: string;
}
/** One entry with one stop and several targets. Every order is previewed before the first one is sent. */
export declare function placeBracket(guard: TradeGuard, request: BracketRequest): Promise<Bracket>;
