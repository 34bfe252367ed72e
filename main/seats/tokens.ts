import { randomBytes } from "node:crypto";
import type { SeatGrant } from "../mcp/client-session.ts";

interface Entry {
  grant: SeatGrant;
  expires: number;
  /** The connection that showed the token first. */
  bound?: string;
}

/** The seats of both desks. A token is one session's, good for one connection, and never stored. */
export class SeatTokens {
  readonly #entries = new Map<string, Entry>();

  get size(): number {
    return this.#entries.size;
  }

  mint(grant: SeatGrant, minutes: number, now = Date.now()): string {
    const token = randomBytes(24).toString("hex");
    this.#entries.set(token, { grant, expires: now + minutes * 60_000 });
    return token;
  }

  bind(token: string, connection: string, now = Date.now()): SeatGrant | undefined {
    const entry = this.#entries.get(token);
    if (!entry) return undefined;
    if (entry.expires <= now) return void this.revoke(token);
    entry.bound ??= connection;
    return entry.bound === connection ? entry.grant : undefined;
  }

  /** By the token and not by its seat: a session that ends late must not unseat the one after it. */
  revoke(token: string): void {
    this.#entries.delete(token);
  }
}
