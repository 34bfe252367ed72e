import { cancellingName, closingName, openingName } from "../../shared/deed-names.ts";
import { errorText } from "../../shared/error-text.ts";
import { because } from "../../shared/refusals/refusals.ts";
import type { Reason } from "../../shared/refusals/wording.ts";
import type { Side } from "../bridge/records.ts";
import { type Caller, callerNamed, lastingName } from "../call/call.ts";
import type { AuditLog } from "../store/audit.ts";
import type { Bundle } from "./bundles/bundle.ts";
import type { TradeGuard } from "./guard.ts";
import type { StoredPreview } from "./open-previews.ts";
import { changedLevels } from "./previews/prepared.ts";
import { previewsOf, requestsOf, ticketsOf } from "./turns.ts";

/** Whoever asks for the same later than this has thought of it anew. */
const REMEMBERED_MS = 10 * 60_000;
/** Nobody can ask their user within this time, nor can that user have read the slip. */
const ASKING_MS = 5000;

/** What an order does: it opens something, or is done to the position or order with this ticket. */
export type Deed = { name: string } & ({ symbol: string; side: Side } | { ticket: number });

/** A new order is the same with other lots and levels, and as one of another type, in a grid or with several targets. */
export const opening = (symbol: string, side: Side): Deed => ({ name: openingName(symbol, side), symbol, side });

/** Closing a position is the same in part or as a whole, and alone or together with others. */
export const closingOf = (ticket: number): Deed => ({ name: closingName(ticket), ticket });

/** Whose stop is not to be loosened may still be protected, and so may one whose target is to stay. */
function changesOf(preview: StoredPreview): string[] {
  const way = preview.raisesRisk ? "risk more" : "protect";
  if (preview.request.action === "auto") return [way];
  return Object.keys(changedLevels(preview) ?? {}).map((level) => (level === "tp" ? level : `${way} ${level}`));
}

function deedsOf(confirmed: StoredPreview | Bundle): Deed[] {
  return previewsOf(confirmed).flatMap((preview) => {
    const { request } = preview;
    if (request.action === "open") return opening(request.symbol, request.side);
    const tickets = ticketsOf(request);
    if (request.action === "close" || request.action === "close_many") return tickets.map(closingOf);
    if (request.action === "cancel") return tickets.map((ticket) => ({ name: cancellingName(ticket), ticket }));
    return tickets.flatMap((ticket) => changesOf(preview).map((change) => ({ name: `${change} ${ticket}`, ticket })));
  });
}

const keyOf = (name: string, by?: Caller): string => `${lastingName(by)} ${name}`;

type Previewed = StoredPreview | Bundle;
const allOf = <Named>(what: Previewed | readonly Named[]): readonly (Deed | Named)[] =>
  "token" in what ? deedsOf(what) : what;

/**
 * What the user of one account has lately declined to each AI. Until they say yes to it, that AI does the same only by a
 * preview that was made since, has told both of the no, and has stood there for long enough to ask them.
 */
export class Declined {
  readonly #guard: Pick<TradeGuard, "audit" | "opts" | "now">;
  /** When, by the AI and what it had asked for. Read at first need. */
  #noes: Map<string, number> | undefined;

  constructor(guard: Pick<TradeGuard, "audit" | "opts" | "now">) {
    this.#guard = guard;
  }

  add(by: Caller, what: Previewed | readonly Pick<Deed, "name">[]): void {
    if (by.kind !== "ai") return;
    for (const { name } of allOf(what)) {
      const key = keyOf(name, by);
      this.#known().set(key, this.#guard.now());
      this.#try(({ declined }, account) => declined.keep(account, key));
    }
  }

  /** Its user has cancelled what waits at the broker: the AI that had asked for that isn't to send it anew at once. */
  addCancelled(preview: Previewed): void {
    const tickets = requestsOf(preview).flatMap((request) => (request.action === "cancel" ? request.ticket : []));
    if (tickets.length === 0) return;
    this.#try((audit, account) => {
      for (const { source, client, request } of audit.askedByAi(account, tickets)) {
        this.add(callerNamed(source, client), [opening(request.symbol, request.side)]);
      }
    });
  }

  /** Its user has said yes to the same. */
  end(by: Caller, what: Previewed | readonly Deed[]): void {
    for (const { name } of allOf(what)) {
      const key = keyOf(name, by);
      if (this.#known().delete(key)) this.#try(({ declined }, account) => declined.drop(account, key));
    }
  }

  /** Whether a part of it was declined to the present caller, or all. */
  has(what: Previewed | readonly Deed[]): boolean {
    return this.#among(allOf(what)).length > 0;
  }

  /**
   * Why the present caller may not do this yet. `told`: when its preview has told of the no; `confirmed`: when the caller
   * has asked to send it.
   */
  whyHeld(what: Previewed | readonly Deed[], told?: number, confirmed = this.#guard.now()): Reason | undefined {
    const deeds = allOf(what);
    const held = this.#among(deeds, told);
    const [order] = held.flatMap((deed) => ("symbol" in deed ? deed : []));
    if (order) return because("declined_ask_first", { symbol: order.symbol, side: order.side });
    const tickets = new Set(held.flatMap((deed) => ("ticket" in deed ? deed.ticket : [])));
    if (tickets.size > 0) return because("declined_deed_ask_first", { tickets: [...tickets] });
    if (told === undefined || this.#among(deeds).length === 0) return undefined;
    const wait = told + ASKING_MS - confirmed;
    return wait > 0 ? because("declined_just_told", { seconds: Math.ceil(wait / 1000) }) : undefined;
  }

  /** Those that were declined after `told`. */
  #among(deeds: readonly Deed[], told = Number.NEGATIVE_INFINITY): Deed[] {
    const since = Math.max(told, this.#guard.now() - REMEMBERED_MS);
    return deeds.filter(({ name }) => (this.#known().get(keyOf(name)) ?? Number.NEGATIVE_INFINITY) > since);
  }

  #known(): Map<string, number> {
    if (this.#noes) return this.#noes;
    const noes = new Map<string, number>();
    this.#noes = noes;
    const [now, time] = [this.#guard.now(), Date.now()];
    this.#try(({ declined }, account) => {
      const kept = declined.since(account, time - REMEMBERED_MS);
      for (const { deed, at } of kept) noes.set(deed, now - Math.max(0, time - at));
    });
    return noes;
  }

  /** On a full disk a no holds until the program ends. */
  #try(work: (audit: AuditLog, account: string) => void): void {
    const { audit, opts } = this.#guard;
    try {
      work(audit, opts.accountKey ?? "");
    } catch (error) {
      opts.log?.("what was declined to an AI could not be kept or read:", errorText(error));
    }
  }
}
