/*
 * Takes the report with which an AI session ends one round of a watch. The caller leads to its
 * watch, and the watch to the round that is running. Findings are then checked with the broker,
 * actions against the tickets this watch has open, and closes against the price of now. A refusal
 * at any of these steps is thrown before `watches.report`, so nothing is recorded and the AI can
 * correct its report and send it again. Once recorded, the report goes to the desk, and the AI is
 * told when the next round comes.
 */
import { z } from "zod";
import { refuse, toAi, unfit } from "../../../shared/refusals/refusals.ts";
import {
  type Finding,
  finding,
  MAX_CORRECTIONS,
  MAX_WATCH_SYMBOLS,
  type TicketAction,
  type TicketLevel,
  type Watch,
  type WatchTicket,
  watchAction,
} from "../../../shared/watch.ts";
import { nextRound } from "../../../shared/watch-schedule.ts";
import type { Broker } from "../../broker/broker.ts";
import { persistence } from "../../broker/line.ts";
import { resolveSymbol } from "../../broker/symbol-names.ts";
import { movedSinceRead, noteQuotes, quoteKnown } from "../../desks/known-prices.ts";
import { iso } from "../../iso.ts";
import { fillPrice, findingProblem, pastStart } from "../../watch/prices.ts";
import { watchCaller } from "../../watch/seat.ts";
import { MAX_SENTENCE } from "../../watch/store/rows.ts";
import { MAX_NOTE } from "../../watch/store/store.ts";
import { defineTool } from "../tool.ts";

const MAX_ACTIONS = 20;
/** Between two looks for a terminal that is gone: it is waited for 40 seconds, as AI programs give up a call after a minute. */
const LOST_MS = 500;

/** Checks the findings, and gives them the broker's own symbol names. The desk checks again when it acts. */
async function checkedFindings(broker: Broker, { config }: Watch, findings: Finding[]): Promise<Finding[]> {
  // Both lists start empty at each call: `persistence` is given this whole check to run, and a
  // fresh try must not take the findings of one that broke off for repeats.
  const kept: Finding[] = [];
  const said = new Set<string>();
  for (const [index, found] of findings.entries()) {
    // `config.symbols` holds the broker's names, as `ownSymbols` saved them, so the AI's spelling
    // has to be resolved before it is looked up there.
    const symbol = await resolveSymbol(broker, found.symbol);
    if (!config.symbols.includes(symbol)) {
      throw unfit(`finding ${index + 1}: ${symbol} is not one of this watch's symbols (${config.symbols.join(", ")})`);
    }
    const info = await broker.getSymbolInfo(symbol);
    const problem = findingProblem(found, fillPrice(found, info));
    if (problem) {
      await noteQuotes(broker, [symbol]);
      throw unfit(
        `finding ${index + 1} (${symbol}): ${toAi(problem)}. Nothing was recorded; report again with it corrected or left out.`,
      );
    }
    // Each finding opens a position: one that is said again in the same report is still one.
    const what = JSON.stringify([
      symbol,
      found.side,
      found.order_type,
      found.sl,
      found.tp,
      found.order_type !== "market" && found.entry,
    ]);
    // The first of equals is kept, with its own reason and minutes. The entry counts for waiting
    // orders but not for market ones: two market buys with the same stop and target, seen at 2000
    // and 2001, are one finding, while two buy limits at 2000 and 2001 are two.
    if (said.has(what)) continue;
    said.add(what);
    // A market order's entry is the price at which it was found: whoever decides on it later sees how far that has gone. It may
    // have gone far already while the AI was thinking, which may also have left out what it saw.
    const { order_type, entry = fillPrice(found, quoteKnown(symbol) ?? info) } = found;
    // A market finding that came with an entry keeps it; without one it gets the price worked out
    // above. For limit and stop orders the entry stays as it was reported.
    kept.push({ ...found, symbol, ...(order_type === "market" && { entry }) });
  }
  return kept;
}

/**
 * `checkActions` also walks through these keys and makes the ticket's field names from them: `sl`
 * leads to `own_sl`.
 */
const LEVEL_NAMES: Record<TicketLevel, string> = { price: "price", sl: "stop loss", tp: "take profit" };

/**
 * Throws at the first action that doesn't fit, so one wrong action holds back the whole report. An
 * empty list passes even where the watch may not manage its positions.
 */
function checkActions({ config }: Watch, open: WatchTicket[], actions: TicketAction[]): void {
  if (actions.length > 0 && !config.manage) {
    throw unfit(
      "this watch may not look after its positions (the user switched that off); report again without actions",
    );
  }
  for (const [index, action] of actions.entries()) {
    const own = open.find(({ ticket }) => ticket === action.ticket);
    if (!own) {
      const numbers = open.map(({ ticket }) => ticket).join(", ") || "nothing is open";
      throw unfit(
        `action ${index + 1}: ticket ${action.ticket} was not opened by this watch, or is closed already. A watch only touches what it opened (${numbers}).`,
      );
    }
    // Cancelling a waiting order takes its price away as well, so it counts as touching the price.
    // A close counts the same as long as the ticket is known to be unfilled; once it is filled, a
    // price that the user changed doesn't stand in the way of closing.
    const cancels = (action.do === "cancel_order" || action.do === "close") && own.levels?.filled === false;
    for (const [level, name] of Object.entries(LEVEL_NAMES) as [TicketLevel, string][]) {
      const touches = level in action || (level === "price" && cancels);
      // Null in `own_price`, `own_sl` or `own_tp` marks a level that the user has changed. It
      // matters only for levels this action touches: with `own_tp` null, a `move_sl` still passes
      // if `own_sl` is not null.
      if (!touches || own[`own_${level}`] !== null) continue;
      throw unfit(
        `action ${index + 1}: the ${name} of ticket ${own.ticket} is the user's own by now, who has changed it; report again and leave it where it is`,
      );
    }
    // Comes after the check of the levels, so a stop that the user has changed gets that refusal
    // and not this one.
    if (action.do === "move_sl" && pastStart(own, action.sl)) {
      throw unfit(
        `action ${index + 1}: the stop loss of ticket ${own.ticket} may be moved towards profit, never past where it started (${own.first_sl})`,
      );
    }
  }
}

/** A close that was decided at another price is refused once, and its AI told the price of now. */
async function checkCloses(broker: Broker, open: WatchTicket[], actions: TicketAction[]): Promise<void> {
  // A report without a close costs no call to the broker here.
  if (!actions.some((action) => action.do === "close")) return;
  // A list that can't be read must not keep a position open.
  const positions = await broker.getPositions().catch(() => []);
  for (const [index, action] of actions.entries()) {
    const position = action.do === "close" && positions.find(({ ticket }) => ticket === action.ticket);
    const own = open.find(({ ticket }) => ticket === action.ticket);
    const moved = position && own && movedSinceRead(position, own.first_sl);
    // Without a position of that ticket there is no price to compare, so the close passes. That is
    // so for a list that couldn't be read and for an order that still waits.
    if (!moved) continue;
    throw unfit(
      `action ${index + 1}: ${moved}. Nothing was recorded; report again, with this close only if its reason still holds at this price`,
    );
  }
}

export const watchReportTools = [
  defineTool({
    name: "report_watch_result",
    title: "Pantau: the result of this round (the watch's own AI only)",
    description:
      "Only for the session that the app starts for one round of a watch; exactly one call ends the round. summary: one or two sentences on what the market shows now. findings: entries worth taking now, possibly none; each with side, order_type (market, limit or stop), sl, an optional tp, reason, valid_minutes, entry (for market, the price you saw), and optionally void_beyond, the price at which the idea is dead (below it for a buy, above it for a sell): there the app drops the finding or cancels its waiting order. Never give a lot: the app sizes by the user's rule. actions: what to do with this watch's own open positions and waiting orders (move_sl, close, modify_order, cancel_order), each with the ticket and a reason. note: what the next round should know (trend, levels, what you wait for, when to close). corrections_used: the numbers of the user's corrections, as listed in your brief, that changed what you report this round; leave it out when none did.",
    does: "writes",
    accounts: "one",
    permission: "none",
    undo: "none",
    unasked: "never",
    input: {
      summary: z.string().min(5).max(MAX_SENTENCE),
      findings: z.array(finding).max(MAX_WATCH_SYMBOLS).default([]),
      actions: z.array(watchAction).max(MAX_ACTIONS).default([]),
      note: z.string().max(MAX_NOTE).optional(),
      corrections_used: z.array(z.int().min(1).max(MAX_CORRECTIONS)).max(MAX_CORRECTIONS).default([]),
    },
    async run({ summary, actions, note, corrections_used: used, ...given }, rt) {
      const { watches } = rt;
      const id = watchCaller();
      if (id === undefined) {
        throw refuse("other_role", {
          rule: "report_watch_result is only for the AI session the app starts for a round of a watch",
        });
      }
      const watch = watches.get(id);
      if (!watch) throw refuse("round_over", { why: "this watch no longer exists" });
      const round = watches.rounds.running(id);
      if (!round) throw refuse("round_over", { why: "this round already has its report; nothing more is needed" });
      const { broker } = rt.account();
      // An expert leaves for some seconds whenever MT5 is updated, and the round took minutes.
      const findings = await persistence(broker, LOST_MS)(() => checkedFindings(broker, watch, given.findings));
      // Read after the findings, whose check may have waited long for the terminal, so that a
      // ticket closed meanwhile is no longer taken for open.
      const open = watches.tickets.openOf(id);
      checkActions(watch, open, actions);
      await checkCloses(broker, open, actions);

      // One time serves both the record and the reckoning of the next round.
      const now = Date.now();
      const report = watches.report(round.id, { summary, findings, actions, note, used }, now);
      // Not awaited: the AI gets its answer without waiting for what the desk does with the
      // report, so the answer can't tell how that went.
      void rt.watchDesk.onReport(report);
      rt.hooks.onWatchesChanged();
      const next = nextRound(watch.config.schedule, watch.config.every_min, now);
      return {
        recorded: true,
        findings: findings.length,
        actions: actions.length,
        next_round: next === null ? null : iso(next),
        note: "The round is over. End your turn now; the app does the rest.",
      };
    },
  }),
];
