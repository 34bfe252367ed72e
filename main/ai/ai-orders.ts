import type { Runtime } from "../../core/runtime.ts";

const KEEP = 500;

interface Ai {
  source: string;
  /** What an outside client calls itself. */
  client?: string;
}

interface AiOrder extends Ai {
  at: number;
}

export interface OrdersLeft {
  /** Those that the AI has sent, or its user from what it had prepared. */
  trades: number;
  /** Its conditional orders that still wait, and are sent once their price comes. */
  waiting: number;
}

/** The orders of AIs: they stay when what else an AI did is put back, and its user is told of them. */
export class AiOrders {
  readonly #runtime: () => Runtime | undefined;
  #sent: AiOrder[] = [];
  /** By the token that sends it. */
  #prepared: (AiOrder & { token: string })[] = [];

  constructor(runtime: () => Runtime | undefined) {
    this.#runtime = runtime;
  }

  /** An AI sent an order for real. Its conditional orders are known from where they are kept. */
  sent({ source, client, at }: AiOrder, token?: string): void {
    this.#sent = [...this.#sent, { source, client, at }].slice(-KEEP);
    this.#prepared = this.#prepared.filter((order) => order.token !== token);
  }

  /** An AI prepared an order, which its user may send. */
  prepared({ source, client, at }: AiOrder, token: string): void {
    this.#prepared = [...this.#prepared, { source, client, at, token }].slice(-KEEP);
  }

  left({ source, client }: Ai, from: number): OrdersLeft {
    const runtime = this.#runtime();
    const isMeant = (order: AiOrder) => order.source === source && order.client === client && order.at >= from;
    const sentByUser = this.#prepared.filter(isMeant).filter(({ token }) => {
      const outcome = runtime?.outcomeOf(token);
      const fate = outcome?.ok ? outcome.data.fate : outcome?.fate;
      return fate === "sent" || fate === "unknown";
    });
    const set = (runtime?.automations.list("conditional") ?? []).filter(
      (row) => row.created_by === source && row.client === client && Date.parse(row.created_at) >= from,
    );
    const left = set.filter(({ status, data }) => ["triggered", "sent"].includes(status) || data.fate === "unknown");
    return {
      trades: this.#sent.filter(isMeant).length + sentByUser.length + left.length,
      waiting: set.filter(({ status }) => status === "pending").length,
    };
  }
}
