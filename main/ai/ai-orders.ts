import { sum } from "../../core/analysis/sum.ts";
import { callerNamed, isOwn } from "../../core/call/call.ts";
import type { Runtime } from "../../core/runtime.ts";
import { sentIn } from "./activity-outcome.ts";

const KEEP = 500;

interface Ai {
  source: string;
  /** What an outside client calls itself. */
  client?: string;
}

interface AiOrder extends Ai {
  at: number;
}

/** What went out as one. */
interface Sent extends AiOrder {
  /** How many orders and changes of positions it was. */
  n: number;
}

export interface OrdersLeft {
  /** The orders and changes of positions that the AI has sent, or its user from what it had prepared. */
  trades: number;
  /** Its conditional orders that still wait, and are sent once their price comes. */
  waiting: number;
  /** What it has set off and goes on by itself: cases of the team that send orders, and its tasks for an AI in the terminal. */
  running: number;
}

/** The orders of AIs: they stay when what else an AI did is put back, and its user is told of them. */
export class AiOrders {
  readonly #runtime: () => Runtime | undefined;
  #sent: Sent[] = [];
  /** By the token that sends it. */
  #prepared: (AiOrder & { token: string })[] = [];
  /** The conditional orders, by their ids, of which their user was told that they have gone out. */
  readonly #told = new Set<number>();

  constructor(runtime: () => Runtime | undefined) {
    this.#runtime = runtime;
  }

  /** An AI sent an order for real. Its conditional orders are known from where they are kept. */
  sent({ source, client, at, n }: Sent, token?: string): void {
    this.#sent = [...this.#sent, { source, client, at, n }].slice(-KEEP);
    this.#prepared = this.#prepared.filter((order) => order.token !== token);
  }

  /** An AI cancelled something that waits for its time. A conditional order of somebody else's doesn't come back either. */
  cancelled(ai: AiOrder, id: number): void {
    const row = this.#runtime()?.automations.get(id);
    const isOwn = row?.created_by === ai.source && row.client === ai.client;
    if (row?.kind === "conditional" && !isOwn) this.sent({ ...ai, n: 1 });
  }

  /** An AI prepared an order, which its user may send. */
  prepared({ source, client, at }: AiOrder, token: string): void {
    this.#prepared = [...this.#prepared, { source, client, at, token }].slice(-KEEP);
  }

  /** What has gone out is told once: the next undo tells only of what has followed. */
  tellLeft({ source, client }: Ai, from: number): OrdersLeft {
    const runtime = this.#runtime();
    const isMeant = (order: AiOrder) => order.source === source && order.client === client && order.at >= from;
    const sent = this.#sent.filter(isMeant);
    this.#sent = this.#sent.filter((order) => !isMeant(order));
    const sentByUser = this.#prepared.filter(isMeant).flatMap((order) => {
      const outcome = runtime?.outcomeOf(order.token);
      const n = outcome?.ok ? sentIn({ ...outcome.data }) : Number(outcome?.fate === "unknown");
      return n > 0 ? { order, n } : [];
    });
    this.#prepared = this.#prepared.filter((one) => !sentByUser.some(({ order }) => order === one));
    const set = (runtime?.automations.list("conditional") ?? []).filter(
      (row) => row.created_by === source && row.client === client && Date.parse(row.created_at) >= from,
    );
    const left = set.filter(
      ({ id, status, data }) =>
        !this.#told.has(id) && (["triggered", "sent"].includes(status) || data.fate === "unknown"),
    );
    for (const { id } of left) this.#told.add(id);
    return {
      trades: sum([...sent, ...sentByUser], ({ n }) => n) + left.length,
      waiting: set.filter(({ status }) => status === "pending").length,
      running: runtime ? running(runtime, { source, client }, from) : 0,
    };
  }
}

function running({ automations, team, hooks }: Runtime, { source, client }: Ai, from: number): number {
  const isLater = (row: { created_at: string }) => Date.parse(row.created_at) >= from;
  const cases = team
    .running()
    .filter((one) => isOwn(one.trigger, callerNamed(source, client)) && isLater(one))
    .filter(({ mode, simulated, status }) => mode === "auto" && !simulated && status !== "reviewing");
  const tasks = automations
    .list("task")
    .filter((row) => row.created_by === source && row.client === client && isLater(row))
    // The AI of a cancelled one trades nothing more for it.
    .filter(({ id, status }) => status !== "cancelled" && hooks.worksOnTask(id));
  return cases.length + tasks.length;
}
