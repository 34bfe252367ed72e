import type { ConfirmResult as Confirmed, TradePreview } from "../../shared/orders.ts";
import type { RiskLimits } from "../../shared/risk.ts";
import type { ExecutionMode } from "../../shared/status.ts";
import { type CallSource } from "../accounts/context.ts";
import type { TradeReply, TradeRequest } from "../bridge/records.ts";
import type { Broker } from "../broker/broker.ts";
import type { AuditLog, AuditOutcome, AuditRecord } from "../store/audit.ts";
import { type Bracket, type BracketRequest } from "./bracket.ts";
import { type BulkActionRequest } from "./bundles/bulk.ts";
import { type Bundle } from "./bundles/bundle.ts";
import { type GridAction } from "./bundles/grid-groups.ts";
import type { GridRequest } from "./bundles/grid-legs.ts";
import { type CondOrder } from "./conditional.ts";
import { GuardError } from "./guard-error.ts";
import type { GuardOptions } from "./guard-options.ts";
import { type NewOrder, type QuickCheck } from "./previews/new-order.ts";
import { type OrderChange } from "./previews/pending-order.ts";
import { type AutoRule } from "./previews/position.ts";
import type { Figures, Prepared } from "./previews/prepared.ts";
import { type QuickBurst, type QuickOrder } from "./quick.ts";
import { type GuardStatus, type RiskBudget } from "./status.ts";
export type ConfirmResult = Confirmed<TradeReply>;
/** What a caller asked for, as the audit log keeps it. */
export type Asked = {
  action: string;
  [field: string]: unknown;
};
interface ConfirmOptions {
  /** The check that a quick order passed a moment ago; the re-checks are left out while it still covers the order. */
  checked?: QuickCheck;
  /** Arranged beforehand, such as a conditional order that came true: nobody has to be at the computer for it. */
  arranged?: boolean;
}
/** What can be confirmed with a token. */
export interface Confirmable {
  token: string;
  expiresAt: number;
  account: string | undefined;
  /** The guard's, when the checks had passed. */
  era: number;
  /** "*" for positions of several symbols; empty for a bundle of several. */
  symbol: string;
}
export interface StoredPreview extends Confirmable {
  request: TradeRequest;
}
export declare function unknownToken(): GuardError;
/**
 * The gate that every order to one account passes. What always holds:
 *
 * - Only a request that was checked and previewed is sent, exactly as it was previewed, and only on its confirmation.
 * - No order exceeds a limit. Confirmations take turns, and each sees what the one before has sent.
 * - Nothing is sent twice: a token is spent by the first attempt, whatever comes of it, and an order whose answer was
 *   lost counts as sent.
 * - In DRY_RUN nothing is sent, and what was begun in one mode never sends in the other.
 * - While trading by AI is paused, no AI sends anything.
 */
export declare class TradeGuard {
  #private;
  readonly broker: Broker;
  /** Its owner overwrites the values in place. */
  readonly limits: RiskLimits;
  readonly audit: AuditLog;
  readonly opts: Readonly<GuardOptions>;
  quickBurst: QuickBurst | undefined;
  /** The ids that this guard has given to grids. */
  readonly gridIds: Set<number>;
  constructor(broker: Broker, limits: RiskLimits, audit: AuditLog, opts: GuardOptions);
  get mode(): ExecutionMode;
  get era(): number;
  /** How many new orders this guard has seen go out. */
  get opens(): number;
  /** For ages: it never goes back. */
  now(): number;
  timeOfDay(): number;
  has(token: string): boolean;
  /** Drops what was previewed in the other mode: its readers were told that it would, or would not, be sent. */
  setDryRun(dryRun: boolean): void;
  forgetPreviews(): number;
  /** Ends work that was begun before all previews were dropped. */
  assertEra(era: number): void;
  ordersLastHour(): number;
  /** Writes down a refusal; the caller throws it. */
  refusal(request: Asked | TradeRequest, symbol: string | undefined, reasons: readonly string[]): GuardError;
  /** Never fails: what happened to an order must not be hidden by a row that can't be written. */
  auditSafe(outcome: AuditOutcome, entry: AuditRecord): string | undefined;
  /** Keeps a checked request under a new token. */
  store<F extends Figures>({ request, symbol, figures }: Prepared<F>): TradePreview<F>;
  /** Keeps previews that are confirmed together. `asked` is the request for all of them. */
  storeBundle<F extends Figures>(
    parts: Omit<Bundle, Exclude<keyof Confirmable, "symbol">>,
    asked: Asked,
    figures: F,
    logged?: object,
  ): TradePreview<F>;
  /** Spends a token: whoever has its preview is the only one who can still confirm it. */
  take(token: string): StoredPreview;
  discard(tokens: Iterable<string>): void;
  /** Confirmations take turns: two of them can't both pass the last free entry or the last order of the hour. */
  confirm(token: string, { checked, arranged }?: ConfirmOptions): Promise<ConfirmResult>;
  /** Confirms one preview inside the current turn. */
  confirmNow(preview: StoredPreview, options?: ConfirmOptions): Promise<ConfirmResult>;
  expiredText(): string;
  previewOpen(order: NewOrder): Promise<
    TradePreview<{
      order: string;
      trigger_price?: number | undefined;
      expires_at_server_time?: string | undefined;
      assistant_result_today: {
        realized: number;
        floating: number;
        currency: string;
      } | null;
      warnings: string[];
      entries_after: string;
      broker_check: import("./previews/prepared.ts").BrokerCheck;
      entry_price: number;
      bid: number;
      ask: number;
      sl: number | null;
      tp: number | null;
      spread_cost: number;
      loss_if_sl: number | null;
      profit_if_tp: number | null;
      value_per_1_price_move: number;
    }>
  >;
  /** Without a volume the whole position. */
  previewClose(
    ticket: number,
    volume?: number,
  ): Promise<
    TradePreview<{
      order: string;
      opened_at: number;
      price_now: number;
      estimated_result: number;
      broker_check: import("./previews/prepared.ts").BrokerCheck;
    }>
  >;
  previewCloseMany(
    tickets: readonly number[],
    onlyProfit?: boolean,
  ): Promise<
    TradePreview<{
      order: string;
      positions: number;
      left_out: number;
      estimated_result: number;
      broker_check: import("./previews/prepared.ts").BrokerCheck;
    }>
  >;
  /** 0 removes a level, an absent one stays. */
  previewModify(
    ticket: number,
    sl?: number,
    tp?: number,
  ): Promise<
    TradePreview<{
      order: string;
      sl: {
        from: number;
        to: number;
      };
      tp: {
        from: number;
        to: number;
      };
      price_now: number;
      result_at_sl: number | null;
      result_at_tp: number | null;
      broker_check: import("./previews/prepared.ts").BrokerCheck;
    }>
  >;
  previewModifyOrder(
    ticket: number,
    change: OrderChange,
  ): Promise<
    TradePreview<{
      order: string;
      price: {
        from: number;
        to: number;
      };
      sl: {
        from: number;
        to: number;
      };
      tp: {
        from: number;
        to: number;
      };
      bid: number;
      ask: number;
      result_at_sl: number | null;
      result_at_tp: number | null;
      broker_check: import("./previews/prepared.ts").BrokerCheck;
    }>
  >;
  previewAuto(
    ticket: number,
    rule: AutoRule,
  ): Promise<
    TradePreview<{
      order: string;
      opened_at: number;
      price_now: number;
      break_even:
        | "off"
        | {
            when_price_reaches: number;
            stop_moves_to: number;
          };
      trailing:
        | "off"
        | {
            starts_when_price_reaches: number;
            stop_follows_at_distance: number;
          };
      note: string;
      broker_check: import("./previews/prepared.ts").BrokerCheck;
    }>
  >;
  previewCancel(ticket: number): Promise<
    TradePreview<{
      order: string;
      broker_check: import("./previews/prepared.ts").BrokerCheck;
    }>
  >;
  previewGrid(request: GridRequest): Promise<
    TradePreview<{
      order: string;
      grid_id: number;
      comment: string;
      side: import("../bridge/records.ts").Side;
      kind: "limit" | "stop";
      step: number;
      legs: {
        n: number;
        type: "market" | ("limit" | "stop");
        price: number;
        volume: number;
        sl?: number;
        tp?: number;
        entry_price: number;
        loss_if_sl: number | null;
        profit_if_tp: number | null;
      }[];
      bid: number;
      ask: number;
      total_volume: number;
      average_price: number;
      loss_if_all_sl: number | null;
      profit_if_all_tp: number | null;
      basket_profit: number | null;
      margin: number;
      currency: string;
      entries_after: string;
      warnings: string[];
    }>
  >;
  listGrids(): Promise<import("./bundles/grid-groups.ts").GridGroup[]>;
  previewGridAction(
    gridId: number,
    action: GridAction,
    sl?: number,
    tp?: number,
  ): Promise<
    TradePreview<{
      order: string;
      grid_id: number;
      grid_action: GridAction;
      positions: number;
      orders: number;
      new_sl?: number | null | undefined;
      new_tp?: number | null | undefined;
      estimated_result?: number | undefined;
      steps: string[];
    }>
  >;
  previewBulkAction(request: BulkActionRequest): Promise<
    TradePreview<{
      order: string;
      bulk_action: "cancel_pending" | "clear_sl" | "clear_tp";
      scope: {
        symbol: string | null;
        side: import("../bridge/records.ts").Side | null;
        order_types?: readonly import("../bridge/records.ts").PendingType[] | undefined;
      };
      positions: number;
      orders: number;
      new_sl?: number | undefined;
      new_tp?: number | undefined;
      left_out?: number | undefined;
      skipped?: string[] | undefined;
      warnings?: string[] | undefined;
      steps: string[];
    }>
  >;
  status(): Promise<GuardStatus>;
  budget(): Promise<RiskBudget>;
  bracket(request: BracketRequest): Promise<Bracket>;
  quickOpen(order: QuickOrder): Promise<ConfirmResult>;
  closeAll(onlyProfit?: boolean): Promise<
    | {
        mode: ExecutionMode;
        executed: false;
        positions: 0;
        note: string;
      }
    | (ConfirmResult & {
        order: string;
        positions: number;
        estimated_result: number;
      })
  >;
  /** The break-even and trailing rules that the expert applies now. */
  autoRules(): Promise<unknown>;
  condRequest(order: NewOrder): CondOrder;
  condGuard(): Promise<import("../bridge/records.ts").EaCondGuard>;
  condProblems(symbol: string, volume: number): Promise<string[]>;
  /** What became of a conditional order; one that the expert sent, or may have sent, counts in the hour. */
  condRecord(
    outcome: AuditOutcome,
    id: number,
    symbol: string,
    request: unknown,
    detail: unknown,
    source?: CallSource,
  ): void;
}
