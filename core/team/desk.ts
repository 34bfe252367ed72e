import { setTimeout as sleep } from "node:timers/promises";
import { because, refuse, refusedFor } from "../../shared/refusals/refusals.ts";
import type { DeskHand, TeamCase } from "../../shared/team.ts";
import type { TradingAccount } from "../accounts/trading-account.ts";
import { BridgeNotConnectedError } from "../bridge/server.ts";
import { LOST_MS, lineBroke, persistence } from "../broker/line.ts";
import { unitsPerUsd } from "../broker/usd-rates.ts";
import { inNameOf, onAccount, PROGRAM } from "../call/call.ts";
import { sizeAsked, whyLeft, writtenOf } from "../desks/own-words.ts";
import { Turns } from "../desks/turns.ts";
import { allowedSymbols } from "../risk/checks.ts";
import { atStop, leftAtStops } from "../risk/loss.ts";
import { aroundNews } from "../risk/timing.ts";
import { guardClose, guardMoveStop, guardWatch } from "./guarding.ts";
import { type Job, newsAhead } from "./job.ts";
import { elsewhere, type Move } from "./moves/move.ts";
import { remember } from "./moves/order.ts";
import { setRiskChecks } from "./moves/risk.ts";
import { end } from "./moves/turns.ts";
import { riskFigures, worstEntry } from "./risk-checks.ts";
import { recover, send } from "./send.ts";
import { endIfStopMet } from "./stop-met.ts";
import type { TeamStore } from "./store.ts";
import { type Look, track } from "./track.ts";

/** The least time ahead in which the risk role is told of news. */
const NEWS_MINUTES = 120;

export interface TeamDeskOptions {
  team: TeamStore;
  accounts: ReadonlyMap<string, TradingAccount>;
  /** Why the team may send nothing real on this account. */
  sendOff?: (account: string) => string | undefined;
  /** Why whoever has opened a case no longer wants its order. */
  calledOff?: (one: TeamCase) => string | undefined;
  /** The user has cancelled this case, or ended by hand what it had at the broker. */
  onDeclined?: (id: number) => void;
  now?: () => number;
  lostMs?: number;
}

/**
 * The program's own part in a case: all arithmetic and all that touches the broker, never done by an AI. A case's jobs
 * take turns, so a job that comes while its order is on its way sees the case after its outcome. So do those by which an
 * account's cases open something, since each is judged by what the one before has left; what closes, cancels or protects
 * waits for no other case. Each job answers the case as it then stands.
 */
export class TeamDesk {
  readonly #options: TeamDeskOptions;
  readonly #turns = new Turns<number>();
  /** Of the accounts. */
  readonly #openings = new Turns<string>();
  /** The cases of which the last look found nothing at the broker. */
  readonly #missed = new Set<number>();
  /** The cases that are being cancelled: no order of theirs leaves any more. */
  readonly #cancelling = new Set<number>();

  constructor(options: TeamDeskOptions) {
    this.#options = options;
  }

  /** Whether this account's terminal can be asked now. */
  reaches(account: string): boolean {
    return this.#options.accounts.get(account)?.broker.ready ?? false;
  }

  /** Whether what is decided on this account's positions goes to its broker, and isn't only practised. */
  isLive(account: string): boolean {
    return this.#options.accounts.get(account)?.guard.mode === "LIVE";
  }

  /** Why this case, which has sent nothing yet, is to end. */
  calledOff(one: TeamCase): string | undefined {
    return this.#options.calledOff?.(one);
  }

  riskChecks(id: number): Promise<TeamCase> {
    return this.#persist(id, async ({ broker, guard, read, move }) => {
      const one = read();
      const { plan, symbol } = one;
      if (!plan) throw elsewhere(one, "has no plan");
      const [info, budget, positions, allowed] = await Promise.all([
        broker.checked.getSymbolInfo(symbol),
        guard.budget(),
        broker.checked.getPositions(),
        allowedSymbols(guard),
      ]);
      const news = await newsAhead(broker, info, Math.max(NEWS_MINUTES, plan.valid_minutes)).catch((error) => {
        if (!broker.ready) throw error;
        return undefined;
      });
      const { server_time } = await broker.getAccount();
      const { problems: newsPause } = await aroundNews(guard, info, server_time);
      const perLot = atStop(info, budget.account.currency, worstEntry(plan), plan.sl, 1);
      const atStops = await leftAtStops(guard, perLot);
      const units = unitsPerUsd(budget.account.currency);
      const said = [writtenOf(one)];
      const asked = await sizeAsked({ broker, guard }, said, budget.account, info);
      const facts = { asked, info, allowed, budget, atStops, positions, news, newsPause, unitsPerUsd: units };
      move(setRiskChecks({ ...riskFigures(plan, facts), left: whyLeft(guard, said, { symbol, side: plan.side }) }));
    });
  }

  /** Sends the approved order. If the line is gone, a user who pressed the button is told at once. */
  execute(id: number, { byUser = false } = {}): Promise<TeamCase> {
    const sendOff = (job: Job) => () => this.#options.sendOff?.(job.read().account);
    const isCancelled = (job: Job) => () => this.#cancelling.has(id) || this.calledOff(job.read()) !== undefined;
    const work = (job: Job) => send(job, byUser, sendOff(job), isCancelled(job));
    return byUser ? this.#workInTurn(id, work) : this.#persist(id, work);
  }

  /** For an approved case that waits for its user: its setup may be over before they press the button. */
  endIfStopMet(id: number): Promise<TeamCase> {
    return this.#work(id, async (job) => {
      if (job.read().status === "approved") await endIfStopMet(job);
    });
  }

  /** Looks for an order that was on its way; `absent` is why the case ends if it never arrived. */
  recover(id: number, absent?: string): Promise<TeamCase> {
    return this.#work(id, (job) => recover(job, absent));
  }

  track(id: number): Promise<TeamCase> {
    return this.#work(id, (job) => this.#look(id, job));
  }

  guardWatch(id: number): Promise<TeamCase> {
    return this.#work(id, guardWatch);
  }

  guardMoveStop(id: number, sl: number, reason: string): Promise<TeamCase> {
    return this.#guard(id, async (job, look) => {
      await guardMoveStop(job, sl, reason);
      // Only once a look has seen the new stop can the next tell that its user has put the old one back. If this one fails,
      // the next sees it.
      await look().catch(() => {});
    });
  }

  guardClose(id: number, reason: string): Promise<TeamCase> {
    return this.#guard(id, (job) => guardClose(job, reason));
  }

  /** Looks first: the user may have taken the position over while the guard's AI was thinking. Or they do while it acts. */
  #guard(id: number, work: (job: Job, look: () => Promise<Look>) => Promise<void>): Promise<TeamCase> {
    return this.#work(id, async (job) => {
      const look = () => inNameOf(PROGRAM, () => this.#look(id, job));
      await look();
      await work(job, look).catch(async (error) => {
        if (refusedFor(error, "case_taken_over")) await look();
        throw error;
      });
    });
  }

  /**
   * A case is cancelled only when nothing of it is at the broker; one whose order has filled goes on, and says so. What has
   * not left yet stays here from this moment, also while the desk is still sending.
   */
  async cancel(id: number, why: string, by: "app" | "user" = "user"): Promise<TeamCase> {
    const one = await this.#cancel(id, why, by);
    if (by === "user" && one.outcome === "cancelled") this.#options.onDeclined?.(id);
    return one;
  }

  async #cancel(id: number, why: string, by: "app" | "user"): Promise<TeamCase> {
    const { team, now = Date.now } = this.#options;
    const { status, hand } = team.need(id);
    const cancelled = end("cancelled", why, by);
    if (status !== "approved" && status !== "waiting_entry") return team.move(id, cancelled, now());
    this.#cancelling.add(id);
    const withdrawing = { outcome: "cancelled", why, by } as const;
    // What has left already is withdrawn also if the program ends before its answer comes.
    if (hand.sending) team.move(id, remember({ withdrawing }), now());
    return this.#withdraw(id, cancelled, withdrawing).finally(() => this.#cancelling.delete(id));
  }

  #withdraw(id: number, cancelled: Move, withdrawing: DeskHand["withdrawing"]): Promise<TeamCase> {
    return this.#work(id, async (job) => {
      await recover(job);
      if (job.read().status === "waiting_entry") {
        if (!job.broker.ready) throw new BridgeNotConnectedError();
        job.move(remember({ withdrawing, uncancelled: undefined }));
        const look = await this.#look(id, job, true)
          .then((first) => (first.empty ? sleep(job.lostMs).then(() => this.#look(id, job, true)) : first))
          .catch(async (error) => {
            // It is asked for by now, and done with the next look.
            throw (await lineBroke(job.broker, error)) ? refuse("case_cancel_waits", { number: id }) : error;
          });
        if (job.read().status === "waiting_entry") {
          const goesOn = job.read().hand.withdrawing ? [because("case_cancel_goes_on")] : [];
          throw refuse("case_order_stands", { number: id, why: [...(look.refusal?.why ?? []), ...goesOn] });
        }
      }
      const { status, plan, execution } = job.read();
      const [sent, all] = [execution?.tickets.length ?? 0, plan?.tps.length ?? 0];
      if (status === "active" && sent < all) throw refuse("case_partly_sent", { number: id, sent, all });
      job.move(cancelled);
    });
  }

  async #look(id: number, job: Job, isAsked = false): Promise<Look> {
    const look = await track(job, this.#missed.delete(id), isAsked);
    if (look.empty) this.#missed.add(id);
    return look;
  }

  /** Begins work again that a broken line cut short before it sent anything. Meanwhile the case can be cancelled. */
  #persist(id: number, work: (job: Job) => Promise<unknown>): Promise<TeamCase> {
    const { team, accounts, lostMs } = this.#options;
    const broker = accounts.get(team.need(id).account)?.broker;
    const attempt = () => this.#workInTurn(id, work);
    return broker ? persistence(broker, lostMs)(attempt) : attempt();
  }

  #workInTurn(id: number, work: (job: Job) => Promise<unknown>): Promise<TeamCase> {
    return this.#openings.take(this.#options.team.need(id).account, () => this.#work(id, work));
  }

  async #work(id: number, work: (job: Job) => Promise<unknown>): Promise<TeamCase> {
    const { team, accounts, now = Date.now, lostMs = LOST_MS } = this.#options;
    const key = team.need(id).account;
    return this.#turns.take(id, async () => {
      const account = accounts.get(key);
      if (!account) throw new Error(`account ${key} is not known here`);
      const job: Job = {
        ...account,
        read: () => team.need(id),
        notes: () => team.notes(id),
        move: (move) => team.move(id, move, now()),
        declined: () => this.#options.onDeclined?.(id),
        now,
        lostMs,
      };
      await onAccount(account, () => work(job));
      return job.read();
    });
  }
}
