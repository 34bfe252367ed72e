import { cancellingName, closingName, isOpening, openingName } from "../../shared/deed-names.ts";
import { errorText } from "../../shared/error-text.ts";
import { because } from "../../shared/refusals/refusals.ts";
import type { Reason } from "../../shared/refusals/wording.ts";
import { groupBy } from "../analysis/group-by.ts";
import { NOISE } from "../analysis/round.ts";
import { sum } from "../analysis/sum.ts";
import type { Side } from "../bridge/records.ts";
import { type Call, type Caller, callerNamed, lastingName } from "../call/call.ts";
import type { AuditLog } from "../store/audit.ts";
import type { DeclinedDeed } from "../store/declined-deeds.ts";
import type { Bundle } from "./bundles/bundle.ts";
import type { TradeGuard } from "./guard.ts";
import type { StoredPreview } from "./open-previews.ts";
import { changedLevels } from "./previews/prepared.ts";
import { previewsOf, requestsOf, ticketsOf } from "./turns.ts";

/** Whoever asks for the same later than this has thought of it anew. */
const REMEMBERED_MS = 10 * 60_000;
/** Nobody can ask their user within this time. Its slip may open only after some seconds, and has to be read. */
const ASKING_MS = 10_000;

/**
 * What an order does: it opens something, or is done to the position or order with this ticket. `lots`: how much of it. Who
 * says yes to less doesn't take back their no to more, nor does a yes where that isn't known.
 */
export type Deed = { name: string; lots?: number } & ({ symbol: string; side: Side } | { ticket: number });

/** A new order is the same with other lots and levels, and as one of another type, in a grid or with several targets. */
export const opening = (symbol: string, side: Side, lots?: number): Deed => ({
  name: openingName(symbol, side),
  lots,
  symbol,
  side,
});

/** Closing a position is the same in part or as a whole, and alone or together with others. */
export const closingOf = (ticket: number, lots = Number.POSITIVE_INFINITY): Deed => ({
  name: closingName(ticket),
  lots,
  ticket,
});

/** Whose stop is not to be loosened may still be protected, and so may one whose target is to stay. */
function changesOf(preview: StoredPreview): string[] {
  const way = preview.raisesRisk ? "risk more" : "protect";
  if (preview.request.action === "auto") return [way];
  return Object.keys(changedLevels(preview) ?? {}).map((level) => (level === "tp" ? level : `${way} ${level}`));
}

function deedsOf(confirmed: StoredPreview | Bundle): Deed[] {
  const deeds = previewsOf(confirmed).flatMap((preview): Deed[] => {
    const { request } = preview;
    if (request.action === "open") return [opening(request.symbol, request.side, request.volume)];
    const tickets = ticketsOf(request);
    if (request.action === "close") return [closingOf(request.ticket, request.volume)];
    if (request.action === "close_many") return tickets.map((ticket) => closingOf(ticket));
    if (request.action === "cancel") {
      return tickets.map((ticket) => ({ name: cancellingName(ticket), lots: Number.POSITIVE_INFINITY, ticket }));
    }
    return tickets.flatMap((ticket) => changesOf(preview).map((change) => ({ name: `${change} ${ticket}`, ticket })));
  });
  // All orders of a grid are one deed.
  return [...groupBy(deeds, ({ name }) => name).values()].map((alike) => ({
    ...alike[0],
    lots: alike[0].lots && sum(alike, ({ lots = 0 }) => lots),
  }));
}

type Previewed = StoredPreview | Bundle;
type Named = Pick<Deed, "name" | "lots">;
const allOf = <One extends Named>(what: Previewed | readonly One[]): readonly (Deed | One)[] =>
  "token" in what ? deedsOf(what) : what;

/** An AI that is held back on one account may try the next, whose broker may append something to the symbol's name. */
function isLike(no: DeclinedDeed, account: string, { name }: Named): boolean {
  if (no.deed === name && no.account === account) return true;
  return isOpening(no.deed) && isOpening(name) && (no.deed.startsWith(name) || name.startsWith(no.deed));
}

/**
 * What the user of one account has lately declined to each AI. Until they say yes to it, that AI does the same only by a
 * preview that was made since, has told both of the no, and has stood there for long enough to ask them.
 */
export class Declined {
  readonly #guard: Pick<TradeGuard, "audit" | "opts" | "now">;
  /** The calls to which their user has said yes as they stand, though what they open was declined before. */
  readonly #agreed = new WeakSet<Call["begun"]>();

  constructor(guard: Pick<TradeGuard, "audit" | "opts" | "now">) {
    this.#guard = guard;
  }

  add(by: Caller, what: Previewed | readonly Named[]): void {
    if (by.kind !== "ai") return;
    const [ai = "", at] = [lastingName(by), this.#guard.now()];
    for (const { name, lots = Number.POSITIVE_INFINITY } of allOf(what)) {
      this.#try(({ declined }, account) => {
        const before = this.#like({ name }, by).filter((no) => no.account === account);
        const most = Math.max(lots, ...before.map((no) => no.lots ?? Number.POSITIVE_INFINITY));
        declined.keep({ account, ai, deed: name, lots: Number.isFinite(most) ? most : null, at });
      });
    }
  }

  /** Its user has had cancelled what waits at the broker: no AI that had asked for it is to send it anew at once. */
  addCancelled(preview: Previewed): void {
    const tickets = requestsOf(preview).flatMap((request) => (request.action === "cancel" ? request.ticket : []));
    if (tickets.length === 0) return;
    this.#try((audit, account) => {
      for (const { source, client, request } of audit.askedByAi(account, tickets)) {
        const by = callerNamed(source, client);
        // Whoever has cancelled its own wants another one instead.
        if (preview.by.kind === "owner" || lastingName(by) !== lastingName(preview.by)) {
          this.add(by, [opening(request.symbol, request.side, request.volume)]);
        }
      }
    });
  }

  /** Its user has said yes to the same. */
  end(by: Caller, what: Previewed | readonly Deed[]): void {
    for (const deed of allOf(what)) {
      for (const no of this.#like(deed, by)) {
        const isAll = deed.lots !== undefined && deed.lots >= (no.lots ?? Number.POSITIVE_INFINITY) - NOISE;
        if (isAll) this.#try(({ declined }) => declined.drop(no));
      }
    }
  }

  /** Their user has said yes to this very call. */
  agree(begun: Call["begun"], by: Caller, opens: readonly Deed[]): void {
    this.#agreed.add(begun);
    this.end(by, opens);
  }

  isAgreed(begun: Call["begun"]): boolean {
    return this.#agreed.has(begun);
  }

  /** Whether a part of it was declined to the present caller, or all. */
  has(what: Previewed | readonly Deed[]): boolean {
    return this.#among(allOf(what)).length > 0;
  }

  /** Whether the present caller was declined any new order, on whichever account. */
  hasOpening(): boolean {
    return this.#noes().some(({ deed }) => isOpening(deed));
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
    return deeds.filter((deed) => this.#like(deed).some(({ at }) => at > told));
  }

  #like(deed: Named, by?: Caller): DeclinedDeed[] {
    return this.#noes(by).filter((no) => isLike(no, this.#guard.opts.accountKey ?? "", deed));
  }

  /** What was lately declined to this caller, or else to the present one. */
  #noes(by?: Caller): DeclinedDeed[] {
    const [ai = "", now] = [lastingName(by), this.#guard.now()];
    let all: readonly DeclinedDeed[] = [];
    this.#try(({ declined }) => {
      all = declined.all(now);
    });
    return all.filter((no) => no.ai === ai && now - no.at < REMEMBERED_MS);
  }

  #try(work: (audit: AuditLog, account: string) => void): void {
    const { audit, opts } = this.#guard;
    try {
      work(audit, opts.accountKey ?? "");
    } catch (error) {
      opts.log?.("what was declined to an AI could not be kept or read:", errorText(error));
    }
  }
}
