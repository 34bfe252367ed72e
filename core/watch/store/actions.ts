import {
  type TicketAction,
  type TicketLevel,
  type WatchAction,
  type WatchTicket,
  watchAction,
} from "../../../shared/watch.ts";
import { iso } from "../../iso.ts";
import { type Db, sql } from "../../store/db.ts";
import { type Log, MAX_SENTENCE, rowReader } from "./rows.ts";
import { newestOfAccount } from "./tables.ts";

type Row = Omit<WatchAction, "action"> & { data: string };

const readAction = ({ data, ...row }: Row): WatchAction => ({ ...row, action: watchAction.parse(JSON.parse(data)) });

/** What rounds asked to be done with their watch's tickets. */
export class Actions {
  readonly #db: Db;
  readonly #read: (rows: Row[]) => WatchAction[];

  constructor(db: Db, log: Log) {
    this.#db = db;
    this.#read = rowReader("action", readAction, log);
  }

  add(watchId: number, roundId: number, action: TicketAction, now: number): void {
    const text = "INSERT INTO watch_actions (watch_id, round_id, data, status, created_at) VALUES (?, ?, ?, 'new', ?)";
    sql(this.#db, text).run(watchId, roundId, JSON.stringify(action), iso(now));
  }

  /** In the order of the report. */
  ofRound(roundId: number): WatchAction[] {
    return this.#where("round_id = ? ORDER BY id", roundId);
  }

  /** Newest first, as is the account's list. */
  of(watchId: number, limit: number): WatchAction[] {
    return this.#where("watch_id = ? ORDER BY id DESC LIMIT ?", watchId, limit);
  }

  recentActions(account: string, limit: number): WatchAction[] {
    return this.#where(`id IN (${newestOfAccount("watch_actions")}) ORDER BY id DESC`, { account, limit });
  }

  /** Whether a round has closed this ticket, or may have. */
  hasClosed(
    { watch_id, ticket }: Pick<WatchTicket, "watch_id" | "ticket">,
    by: readonly TicketAction["do"][] = ["close", "cancel_order"],
  ): boolean {
    const ended = "watch_id = ? AND json_extract(data, '$.ticket') = ? AND status IN ('done', 'unknown')";
    return this.#where(ended, watch_id, ticket).some(({ action }) => by.includes(action.do));
  }

  /** Whether an action of which nobody knows what came of it was to put this level of the ticket there. */
  mayHaveSet({ watch_id, ticket }: Pick<WatchTicket, "watch_id" | "ticket">, level: TicketLevel, to: number): boolean {
    const unknown = `watch_id = ? AND json_extract(data, '$.ticket') = ? AND status = 'unknown'
      AND json_extract(data, '$.${level}') = ?`;
    return this.#where(unknown, watch_id, ticket, to).length > 0;
  }

  /** Where rounds have put this ticket's order, or may have. */
  pricesOf({ watch_id, ticket }: Pick<WatchTicket, "watch_id" | "ticket">): number[] {
    const sent = "watch_id = ? AND json_extract(data, '$.ticket') = ? AND status IN ('done', 'unknown')";
    return this.#where(sent, watch_id, ticket).flatMap(({ action }) => ("price" in action && action.price) || []);
  }

  undone(): WatchAction[] {
    return this.#where("status = 'new'");
  }

  /** An action ends once; answers false when it had ended. */
  claimAction(id: number, to: WatchAction["status"], note: string): boolean {
    const text = "UPDATE watch_actions SET status = ?, status_note = ? WHERE id = ? AND status = 'new'";
    return sql(this.#db, text).run(to, note.slice(0, MAX_SENTENCE), id).changes > 0;
  }

  #where(condition: string, ...values: unknown[]): WatchAction[] {
    const columns = "id, watch_id, round_id, data, status, status_note, created_at";
    return this.#read(sql<Row>(this.#db, `SELECT ${columns} FROM watch_actions WHERE ${condition}`).all(...values));
  }
}
