import { isDeepStrictEqual } from "node:util";
import { refuse, unfit } from "../../shared/refusals/refusals.ts";
import type { Side } from "../bridge/records.ts";
import type { UserWish } from "./context/records.ts";
import { type AccountScope, addColumns, type Db, openDb, sql } from "./db.ts";
import { overlaid } from "./overlaid.ts";

export const PLAN_STATUSES = ["planned", "active", "done", "cancelled"] as const;
type PlanStatus = (typeof PLAN_STATUSES)[number];

export interface PlanFields {
  side: Side;
  timeframe: string | null;
  /** The lower end of the entry zone. */
  entry_from: number;
  entry_to: number;
  sl: number;
  tps: number[];
  risk_percent: number | null;
  reasoning: string;
  /** What would make the plan void. */
  invalidation: string | null;
  valid_until: string | null;
  /** Tickets, the result, or why the plan was dropped. */
  outcome: string | null;
}

export interface TradePlan extends PlanFields {
  id: number;
  symbol: string;
  status: PlanStatus;
  /** Still planned after its time. Worked out at each read: nothing moves a plan by itself. */
  expired: boolean;
  created_by: string;
  /** What its author calls itself, if that is an outside client. */
  client?: string;
  /** Who has last changed more of it than what became of it. */
  changed_by?: Pick<TradePlan, "created_by" | "client">;
  /** Of a cancelled one, where that was noted. */
  cancelled_by?: Pick<TradePlan, "created_by" | "client">;
  created_at: string;
  updated_at: string;
}

type PlanInput = Pick<TradePlan, "symbol" | "side" | "entry_from" | "sl" | "reasoning"> & Partial<PlanFields>;
type PlanChange = Partial<PlanFields & Pick<TradePlan, "symbol" | "status">>;

/** What the candles of the time in which a plan was written don't tell later. */
interface StopSeen {
  /** What its stop would have been held against as it was written: the bid for a buy, the ask for a sell. */
  price: number | null;
  /** The stop that the price has met since. */
  met_sl: number | null;
}

interface PlanQuery {
  /** "open": active, or planned and not expired. */
  status?: PlanStatus | "open" | "all";
  symbols?: readonly string[];
  limit?: number;
}

type PlanRow = Omit<TradePlan, keyof PlanFields | "expired" | "client" | "changed_by" | "cancelled_by"> & {
  data: string;
  client: string | null;
  changed_by: string | null;
  cancelled_by: string | null;
  cancelled_client: string | null;
};
const COLUMNS =
  "id, symbol, data, status, created_by, client, changed_by, cancelled_by, cancelled_client, created_at, updated_at";

/** Trade ideas, written down so that another agent, a later session or the user can act on them. Never deleted. */
export class PlanStore {
  readonly #db: Db;
  readonly #scope: AccountScope;

  constructor(file: string, scope: AccountScope) {
    this.#db = openDb(file);
    this.#scope = scope;
    this.#db.exec(`
      CREATE TABLE IF NOT EXISTS trade_plans (
        id INTEGER PRIMARY KEY AUTOINCREMENT,
        account TEXT NOT NULL,
        symbol TEXT NOT NULL,
        status TEXT NOT NULL,
        data TEXT NOT NULL,
        created_by TEXT NOT NULL,
        created_at TEXT NOT NULL,
        updated_at TEXT NOT NULL
      );
      CREATE INDEX IF NOT EXISTS trade_plans_account_status ON trade_plans (account, status);
    `);
    addColumns(this.#db, "trade_plans", {
      ...{ client: "TEXT", cancelled_by: "TEXT", cancelled_client: "TEXT", changed_by: "TEXT" },
      ...{ price: "REAL", met_sl: "REAL", dropped: "TEXT" },
    });
  }

  get(id: number, now = new Date()): TradePlan | undefined {
    const query = `SELECT ${COLUMNS} FROM trade_plans WHERE id = ? AND account = ?`;
    const row = sql<PlanRow>(this.#db, query).get(id, this.#account());
    return row && planOf(row, now);
  }

  /** Newest first. */
  list({ status = "open", symbols, limit = 20 }: PlanQuery = {}, now = new Date()): TradePlan[] {
    const statuses = status === "open" ? ["planned", "active"] : status === "all" ? PLAN_STATUSES : [status];
    const rows = sql<PlanRow>(
      this.#db,
      `SELECT ${COLUMNS} FROM trade_plans WHERE account = @account AND status IN (SELECT value FROM json_each(@statuses))
       AND (@symbols IS NULL OR symbol COLLATE NOCASE IN (SELECT value FROM json_each(@symbols))) ORDER BY id DESC`,
    ).iterate({
      account: this.#scope() ?? null,
      statuses: JSON.stringify(statuses),
      symbols: symbols ? JSON.stringify(symbols) : null,
    });
    const plans: TradePlan[] = [];
    for (const row of rows) {
      const plan = planOf(row, now);
      if (status === "open" && plan.expired) continue;
      if (plans.push(plan) >= limit) break;
    }
    return plans;
  }

  /** Those that were cancelled from `since` on, newest first: as they stood then, whatever has become of them later. */
  droppedSince(since: string, now = new Date()): TradePlan[] {
    const rows = sql<PlanRow & { dropped: string | null }>(
      this.#db,
      `SELECT ${COLUMNS}, dropped FROM trade_plans WHERE account = ? AND updated_at >= ?
       AND (status = 'cancelled' OR dropped IS NOT NULL) ORDER BY id DESC`,
    ).all(this.#scope() ?? null, since);
    const plans = rows.map(({ dropped, ...row }): TradePlan => (dropped ? JSON.parse(dropped) : planOf(row, now)));
    return plans.filter(({ updated_at }) => updated_at >= since);
  }

  stopSeen(id: number): StopSeen | undefined {
    return sql<StopSeen>(this.#db, "SELECT price, met_sl FROM trade_plans WHERE id = ?").get(id);
  }

  noteStop(id: number, { price, met_sl }: Partial<StopSeen>): void {
    const write = "UPDATE trade_plans SET price = coalesce(?, price), met_sl = coalesce(?, met_sl) WHERE id = ?";
    sql(this.#db, write).run(price ?? null, met_sl ?? null, id);
  }

  /** Of every account: those that the user has cancelled. */
  wishes(): UserWish[] {
    return sql<UserWish>(
      this.#db,
      `SELECT 'trade plan' AS what, id, account, updated_at AS at,
         concat('#', id, ' ', data ->> 'side', ' ', symbol, ' at ', data ->> 'entry_from',
           iif(data ->> 'entry_to' > data ->> 'entry_from', ' to ' || (data ->> 'entry_to'), '')) AS text
       FROM trade_plans WHERE status = 'cancelled' AND cancelled_by = 'user'`,
    ).all();
  }

  /** The open plan for the same trade, whatever else it says. */
  twinOf(input: PlanInput): TradePlan | undefined {
    const trade = ({ side, entry_from, entry_to, sl, tps }: PlanFields) =>
      JSON.stringify([side, entry_from, entry_to, sl, tps]);
    const wanted = trade(clean(input));
    const open = this.list({ symbols: [input.symbol], limit: Number.POSITIVE_INFINITY });
    return open.find((plan) => trade(plan) === wanted);
  }

  create(input: PlanInput, by: string, client?: string, now = new Date()): TradePlan {
    const account = this.#account();
    const row = sql<PlanRow>(
      this.#db,
      `INSERT INTO trade_plans (account, symbol, status, data, created_by, client, created_at, updated_at)
       VALUES (@account, @symbol, 'planned', @data, @by, @client, @at, @at) RETURNING ${COLUMNS}`,
    ).get({
      account,
      symbol: input.symbol,
      data: JSON.stringify(clean(input)),
      by,
      client: client ?? null,
      at: now.toISOString(),
    })!;
    return planOf(row, now);
  }

  /** The plan is checked as a whole again. One that the user has cancelled no AI touches. */
  update(id: number, change: PlanChange, by: string, client?: string, now = new Date()): TradePlan {
    const stored = this.get(id, now);
    if (!stored) throw refuse("not_on_account", { what: "trade plan", number: id });
    if (by !== "user" && stored.cancelled_by?.created_by === "user") throw refuse("plan_withdrawn", { number: id });
    const plan = overlaid(stored, change);
    const isCancelled = plan.status === "cancelled";
    const cancelledBy = isCancelled ? (stored.cancelled_by ?? { created_by: by, client }) : undefined;
    const idea = clean(plan);
    const isSame = isDeepStrictEqual({ ...stored, ...idea, symbol: plan.symbol, outcome: stored.outcome }, stored);
    const changedBy = isSame ? stored.changed_by : { created_by: by, client };
    const data = JSON.stringify({ ...idea, outcome: plan.outcome });
    const at = now.toISOString();
    const isDropped = isCancelled && stored.status !== "cancelled";
    const row = sql<PlanRow>(
      this.#db,
      `UPDATE trade_plans SET symbol = ?, status = ?, data = ?, changed_by = ?, cancelled_by = ?,
         cancelled_client = ?, updated_at = ?, dropped = coalesce(?, dropped) WHERE id = ? RETURNING ${COLUMNS}`,
    ).get(
      plan.symbol,
      plan.status,
      data,
      changedBy ? JSON.stringify(changedBy) : null,
      cancelledBy?.created_by ?? null,
      cancelledBy?.client ?? null,
      at,
      isDropped ? JSON.stringify({ ...stored, updated_at: at }) : null,
      id,
    )!;
    return planOf(row, now);
  }

  /** Of every account: those written `from` then on end when it is as much later by the computer's clock, which was set. */
  moveTimes(by: number, from: number): void {
    const text = `SELECT ${COLUMNS} FROM trade_plans WHERE status = 'planned' AND created_at >= ?`;
    for (const { id, data, created_at } of sql<PlanRow>(this.#db, text).all(new Date(from).toISOString())) {
      const fields: PlanFields = JSON.parse(data);
      const moved = (at: string) => new Date(Date.parse(at) + by).toISOString();
      const valid_until = fields.valid_until && moved(fields.valid_until);
      const write = "UPDATE trade_plans SET data = ?, created_at = ? WHERE id = ?";
      sql(this.#db, write).run(JSON.stringify({ ...fields, valid_until }), moved(created_at), id);
    }
  }

  #account(): string {
    const account = this.#scope();
    if (!account) throw refuse("no_account", { what: "a trade plan" });
    return account;
  }
}

function planOf(row: PlanRow, now: Date): TradePlan {
  const { id, symbol, data, status, client, changed_by, cancelled_by, cancelled_client, ...written } = row;
  const fields: PlanFields = JSON.parse(data);
  const expired = status === "planned" && fields.valid_until !== null && new Date(fields.valid_until) < now;
  return {
    id,
    symbol,
    ...fields,
    status,
    expired,
    ...written,
    ...(client && { client }),
    ...(changed_by && { changed_by: JSON.parse(changed_by) }),
    ...(cancelled_by && {
      cancelled_by: { created_by: cancelled_by, ...(cancelled_client && { client: cancelled_client }) },
    }),
  };
}

/** Throws the first thing that is wrong with the plan. */
function clean(plan: PlanInput): PlanFields {
  const { side, entry_from, entry_to = entry_from, sl, tps = [], valid_until } = plan;
  const [low, high] = [Math.min(entry_from, entry_to), Math.max(entry_from, entry_to)];
  if (!(low > 0 && sl > 0)) throw unfit("entry and sl must be positive prices");
  const buys = side === "BUY";
  if (buys ? sl >= low : sl <= high) {
    throw unfit(`a ${side} plan needs its sl ${buys ? "below" : "above"} the entry zone`);
  }
  const wrong = tps.find((tp) => !(buys ? tp > high : tp < low));
  if (wrong !== undefined) {
    throw unfit(`take profit ${wrong} must be ${buys ? "above" : "below"} the entry zone of a ${side} plan`);
  }
  const reasoning = plan.reasoning.trim().slice(0, 2000);
  if (!reasoning) throw unfit("a plan needs its reasoning");
  if (valid_until && Number.isNaN(Date.parse(valid_until))) throw unfit("valid_until must be an ISO 8601 time");
  return {
    side,
    timeframe: plan.timeframe ?? null,
    entry_from: low,
    entry_to: high,
    sl,
    tps,
    risk_percent: plan.risk_percent ?? null,
    reasoning,
    invalidation: plan.invalidation?.trim().slice(0, 500) || null,
    valid_until: valid_until ? new Date(valid_until).toISOString() : null,
    outcome: null,
  };
}
