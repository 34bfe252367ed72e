/*
 * Gathers what the watch board shows for the active account. watchBoard enters that account with
 * withAccount and lets accountLists read its watches, findings, actions and rounds; these go
 * through boardWatch and boardFinding, which add what the tickets and the team's cases say. The
 * start of the WIB day, the findings and the cases at the broker are read once there and handed
 * on, so all watches are counted against the same moment. The totals of today are then summed from
 * the finished watches. Without a runtime or an account the lists stay empty, and the settings
 * still fill the rest.
 */
import { round } from "../../core/analysis/round.ts";
import { sizeWords } from "../../core/desks/own-words.ts";
import type { Runtime } from "../../core/runtime.ts";
import { atBroker } from "../../core/team/readings.ts";
import { tally, withCosts } from "../../core/watch/outcome.ts";
import type { WatchResult } from "../../core/watch/store/store.ts";
import type { WatchBoardData, WatchBoardFinding, WatchBoardResult, WatchBoardWatch } from "../../shared/desks.ts";
import { type SizeHeld, sizeHeld } from "../../shared/size-held.ts";
import { mayBeReal } from "../../shared/status.ts";
import type { TeamCase } from "../../shared/team.ts";
import {
  entryNow,
  type FindingStatus,
  looksAfter,
  MAX_WATCHES,
  type TicketOutcome,
  type Watch,
  type WatchFinding,
  type WatchTicket,
  wordsTo,
} from "../../shared/watch.ts";
import { roundsPerWeek } from "../../shared/watch-schedule.ts";
import { wibDayStart } from "../../shared/wib.ts";
import type { AppSettings } from "../settings/schema.ts";

const DAY_MS = 86_400_000;
/**
 * Limits handed to the store. The rounds are cut to the day only afterwards, so the board shows at
 * most 60 of today's.
 */
const SHOWN = { findings: 40, actions: 30, rounds: 60 };

type BoardSettings = Pick<
  AppSettings,
  "dryRun" | "watchParallel" | "watchSizeMode" | "watchSizeLot" | "watchSizePercent"
>;

/**
 * A ticket may have no finding to go with it. The time then comes from its opening, and whatever
 * only a finding knows is null. The entry that the outcome reports goes before the one that the
 * finding planned.
 */
const boardResult = ({ ticket, outcome, finding }: WatchResult): WatchBoardResult => ({
  finding: finding?.id ?? null,
  at: finding?.created_at ?? ticket.opened_at,
  symbol: ticket.symbol,
  side: ticket.side,
  order_type: finding?.order_type ?? null,
  entry: outcome.entry ?? finding?.entry ?? null,
  outcome,
  rating: finding?.rating ?? null,
});

/** How many of the cases that a watch handed over, maybe on the day before, have sent their order since then. */
function teamOrders(rt: Runtime, watchId: number, day: number): number {
  // Handing over and sending can fall on different days: a case handed over at 23:50 whose order
  // leaves at 00:10 counts for the new day. So the search begins a day early, and the time of
  // sending decides below.
  const cases = rt.watches.findings.casesSince(watchId, day - DAY_MS).map((id) => caseOf(rt, id));
  const leftAt = (one: TeamCase | undefined) => {
    // A simulated case has no time of sending, so outside LIVE its last update stands in for it.
    if (rt.mode !== "LIVE" && one?.outcome === "simulated") return one.updated_at;
    return one?.execution?.sent_at ?? one?.hand.sending?.at ?? "";
  };
  return cases.filter((one) => Date.parse(leftAt(one)) >= day).length;
}

/** The account's cases from watches that have something at the broker, or on its way there. */
const casesHolding = (rt: Runtime, account: string): TeamCase[] =>
  rt.team
    .running()
    .filter((one) => one.account === account && one.trigger === "watch" && (atBroker(one) || one.hand.sending));

/** How many of these cases this watch has handed over. */
function teamHolds(rt: Runtime, watchId: number, holding: readonly TeamCase[]): number {
  // Must come first: Math.min of nothing is Infinity, which is no usable start for the search.
  if (holding.length === 0) return 0;
  // The oldest case sets the start for all of them, with a day to spare for a finding that is
  // dated before its case.
  const since = Math.min(...holding.map(({ created_at }) => Date.parse(created_at))) - DAY_MS;
  const own = rt.watches.findings.casesSince(watchId, since);
  return holding.filter(({ id }) => own.includes(id)).length;
}

/**
 * Answers null for a watch that asks, since its orders wait for the user anyway. For a team watch
 * the words are read without the watch's config. Without a guard for the account, the words are
 * taken as they stand, not passed through sizeWords.
 */
function heldFor(rt: Runtime, watch: Watch): SizeHeld | null {
  const entry = entryNow(watch);
  const guard = rt.accounts.get(watch.account ?? "")?.guard;
  const said = wordsTo(watch);
  const words = guard ? sizeWords(guard, said, watch.config.symbols) : said.join("\n");
  return (entry !== "ask" && sizeHeld(words, entry === "team" ? undefined : watch.config)) || null;
}

function boardWatch(
  rt: Runtime,
  watch: Watch,
  findings: WatchFinding[],
  holding: TeamCase[],
  day: number,
): WatchBoardWatch {
  const { watches, mode } = rt;
  const { account, created_at, ...shown } = watch;
  const { id, config } = watch;
  const results = watches.results(id);
  const open = watches.tickets.openOf(id);
  // Decides `bare` below. With open tickets, one without a stop is enough: known levels tell it by
  // a stop of 0, and a ticket whose levels aren't known goes by this setting. With nothing open,
  // the setting alone answers.
  const manual = config.exits === "manual";
  // Counts within the findings fetched for the board, not in the whole store.
  const count = (status: FindingStatus) =>
    findings.filter((finding) => finding.watch_id === id && finding.status === status).length;
  return {
    ...shown,
    avg: watches.rounds.averages(id),
    results: results.map(boardResult),
    tally: tally(results),
    rounds_per_week: roundsPerWeek(config.schedule, config.every_min),
    today: {
      ...watches.rounds.usage(id, day),
      entries: watches.findings.entriesSince(id, day, mode),
      sent: watches.findings.ordersSince(id, day, mode) + teamOrders(rt, id, day),
    },
    open: open.length,
    bare: open.length > 0 ? open.some(({ levels }) => (levels ? levels.sl === 0 : manual)) : manual,
    sending: count("sending"),
    team_holds: teamHolds(rt, id, holding),
    waiting: count("waiting"),
    running: watches.rounds.running(id) !== undefined,
    stuck: watches.rounds.stuck(id) ?? null,
    size_held: heldFor(rt, watch),
    tried: watches.rounds.of(id, 1).length > 0,
  };
}

/** The part of its planned risk by which the result of what has closed is counted in R; nothing if it never filled. */
function riskCounted({ filled_at, risk_money }: TicketOutcome, planned: number, part: number): number | undefined {
  // Leaves sizeNow to fall back on the distance to the stop.
  if (filled_at === null) return undefined;
  return risk_money === undefined ? part : risk_money / planned;
}

/** A part of an order may never have been filled, or be closed by now, and its stop may have been moved. */
function sizeNow({ side, size, sl: planned, lot: sent }: WatchFinding, ticket: WatchTicket) {
  const { closed_at, first_sl, levels, outcome } = ticket;
  // What is open has the volume that its levels report, what has closed the lot of its outcome.
  // Where neither is known, the lot that was sent stands.
  const lot = (closed_at === null ? levels?.volume : outcome?.lot) ?? sent;
  if (!size) return { lot };
  // With 0.06 left of 0.10 sent, the part is 0.6. An unknown or zero lot counts as the whole.
  const part = lot && sent ? lot / sent : 1;
  const price = levels?.price ?? size.entry;
  const stop = levels ? levels.sl : first_sl;
  // A stop past the entry leaves nothing at risk: a buy at 100 with its stop at 102 gives 0, not
  // -2. No stop at all gives NaN, so that it can't pass for no risk.
  const distance = stop > 0 ? Math.max(0, side === "buy" ? price - stop : stop - price) : Number.NaN;
  // For an entry at 100 with the stop planned at 98 and now at 99, half of the lot gives 0.5 × 1 /
  // 2 = 0.25, so a planned risk of 40 is shown as 10.
  const atStop = (part * distance) / Math.abs(size.entry - planned);
  const left = (outcome && riskCounted(outcome, size.risk_money, part)) ?? atStop;
  const risk = { risk_money: round(size.risk_money * left), risk_pct: round(size.risk_pct * left) };
  // Without a stop, `left` isn't finite and the size is null: no figure can be given for an
  // open-ended risk.
  return { lot, size: Number.isFinite(left) ? { ...size, ...risk } : null };
}

function boardFinding(rt: Runtime, finding: WatchFinding, watch: Watch): WatchBoardFinding {
  const {
    round_id,
    account,
    valid_minutes,
    team_case,
    entry = null,
    tp = null,
    void_beyond = null,
    declined_at: _,
    ...shown
  } = finding;
  const ticket = rt.watches.tickets.ofFinding(finding.id);
  // False without a ticket too, because undefined isn't null.
  const open = ticket?.closed_at === null;
  const { levels = null, outcome = null } = ticket ?? {};
  const filled = levels?.filled ?? false;
  const team = team_case === null ? null : boardCase(rt, caseOf(rt, team_case));
  // An order can be partly filled and still wait with its rest, which `waits` tells. While no
  // levels are known, it counts as not filled.
  const order_waits = open && finding.order_type !== "market" && (!filled || levels?.waits !== undefined);
  // The order of the spreads matters, as later ones win: the finding's own figures, then no stop
  // and no target for what was sent without a size, then the levels at the broker, then the
  // present lot and risk. A null `own_sl` or `own_price` means that the user has changed it, and a
  // watch that looks after its tickets then leaves it alone.
  return {
    ...{ ...shown, entry, tp, void_beyond },
    ...(ticket && !finding.size && { sl: 0, tp: null }),
    ...(levels && { entry: levels.price, sl: levels.sl, tp: levels.tp || null }),
    ...(ticket && sizeNow(finding, ticket)),
    filled,
    watch: watch.name,
    timeframe: watch.config.timeframe,
    open,
    order_waits,
    leaves_stop: open && ticket.own_sl === null && looksAfter(watch),
    leaves_order: open && levels?.filled === false && ticket.own_price === null && looksAfter(watch),
    old_rule:
      (finding.status === "waiting" || order_waits || team?.status === "waiting_entry") &&
      rt.watches.isOutdated(finding),
    team,
    // What was sent without a stop had no risk to count its result in. The AI still judges its idea by the stop that it gave.
    outcome: outcome && (finding.size ? withCosts(outcome, finding) : { ...outcome, r: null }),
  };
}

/**
 * Answers undefined where reading throws, so that one bad case can't take the whole board down.
 * Its callers drop such a case or show null for it.
 */
function caseOf(rt: Runtime, caseId: number): TeamCase | undefined {
  try {
    return rt.team.get(caseId);
  } catch {
    // The team's own board logs a case that can't be read.
    return undefined;
  }
}

function boardCase({ book }: Runtime, found: TeamCase | undefined): WatchBoardFinding["team"] {
  if (!found) return null;
  const { id, account, status, outcome, summary, simulated, mode, hand, execution } = found;
  const { profit = null, r = null } = execution ?? {};
  const currency = book.get(account)?.last?.currency ?? "";
  return { id, status, outcome, summary, simulated, mode, sending: hand.sending !== undefined, profit, r, currency };
}

function accountLists(rt: Runtime, account: string) {
  const { watches } = rt;
  const day = wibDayStart(Date.now());
  const byId = new Map(watches.list(account).map((watch) => [watch.id, watch]));
  /** Leaves out what belongs to a watch that is gone or can't be read. */
  const withWatch = <Row extends { watch_id: number }, Shown>(rows: Row[], show: (row: Row, watch: Watch) => Shown) =>
    rows.flatMap((row) => {
      // An empty array makes flatMap drop the row.
      const watch = byId.get(row.watch_id);
      return watch ? [show(row, watch)] : [];
    });
  const findings = watches.findings.forBoard(account, SHOWN.findings);
  const rounds = watches.rounds.recentRounds(account, SHOWN.rounds).filter(({ at }) => Date.parse(at) >= day);
  const holding = casesHolding(rt, account);
  return {
    watches: [...byId.values()].map((watch) => boardWatch(rt, watch, findings, holding, day)),
    findings: withWatch(findings, (finding, watch) => boardFinding(rt, finding, watch)),
    actions: withWatch(watches.actions.recentActions(account, SHOWN.actions), (row, { name }) => {
      const { id, status, status_note, created_at, action } = row;
      // What became of the action, if noted, replaces the reason that was given for it.
      const text = status_note ?? action.reason;
      return { id, watch: name, ticket: action.ticket, do: action.do, status, text, created_at };
    }),
    rounds: withWatch(rounds, ({ watch_id, ...round }, { name }) => ({ ...round, watch: name })),
  };
}

/**
 * Covers all accounts of the runtime, not only the active one. Accounts with nothing waiting are
 * left out.
 */
const waitingOn = (rt: Runtime): Record<string, number> =>
  Object.fromEntries(
    [...rt.accounts.keys()]
      .map((key) => [key, rt.watches.findings.waiting(key).length] as const)
      .filter(([, count]) => count > 0),
  );

/** The active account's watches, from the store: it need not be connected. */
export function watchBoard(
  rt: Runtime | undefined,
  settings: BoardSettings,
  quota: WatchBoardData["quota"],
): WatchBoardData {
  const account = rt?.active;
  // Ends as false when the account isn't there or its broker can't tell yet.
  const netting = (account !== undefined && rt?.accounts.get(account)?.broker.knownNetting()) || false;
  const { dryRun, watchParallel, watchSizeMode, watchSizeLot, watchSizePercent } = settings;
  const empty = { watches: [], findings: [], actions: [], rounds: [] };
  const lists = rt && account ? rt.withAccount(account, () => accountLists(rt, account)) : empty;
  const sum = (figure: "asked" | "tokens" | "cost_usd") =>
    lists.watches.map(({ today }) => today[figure]).reduce((a, b) => a + b, 0);
  // `real` needs an account, no dry run and no netting, besides an account that may be real. A lot
  // limit of 0 or none becomes null.
  return {
    account: account ?? null,
    max: MAX_WATCHES,
    real: account !== undefined && !dryRun && !netting && mayBeReal(rt?.book.get(account)),
    netting,
    dryRun,
    parallel: watchParallel,
    quota,
    sizing: watchSizeMode === "risk" ? { mode: "risk", percent: watchSizePercent } : { mode: "lot", lot: watchSizeLot },
    maxLot: (account && rt?.accounts.get(account)?.guard.limits.max_lot_per_order) || null,
    ...lists,
    waiting: rt ? waitingOn(rt) : {},
    today: { rounds: sum("asked"), tokens: sum("tokens"), cost_usd: sum("cost_usd") },
  };
}
