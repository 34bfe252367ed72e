import { setTimeout as sleep } from "node:timers/promises";
import { z } from "zod";
import { isFor, unfit } from "../../../shared/refusals/refusals.ts";
import { troubleForAi, troubleOf } from "../../../shared/refusals/trouble-text.ts";
import type { TradingAccount } from "../../accounts/trading-account.ts";
import { closedType } from "../../analysis/deals.ts";
import { round } from "../../analysis/round.ts";
import { NoAnswerError } from "../../bridge/no-answer.ts";
import type { SymbolInfo } from "../../bridge/records.ts";
import { hasItsBroker } from "../../broker/line.ts";
import { closesOfEvents } from "../../broker/net-results.ts";
import { byAi, lastingName, theCall } from "../../call/call.ts";
import { joined } from "../../report/page/format.ts";
import { refuseStray } from "../../risk/distances.ts";
import { steadyNow } from "../../steady-clock.ts";
import { APP_ALERT, type StoredEvent } from "../../store/events.ts";
import type { CancelledOrder } from "../../store/waiting-orders.ts";
import { capRows } from "../result.ts";
import { ownName, refuseUnknown, symbolText } from "../symbol-text.ts";
import { defineTool } from "../tool.ts";
import { price } from "../trade/inputs.ts";
import { withAis } from "../with-ais.ts";
import { bidsSince, HeardLine } from "./heard-line.ts";
import { unheardOn } from "./unheard.ts";

const WAIT_KINDS = ["alert", "position_opened", "position_closed", "auto_stop"] as const;
type WaitKind = (typeof WAIT_KINDS)[number];

/** Some clients give up on a call after a minute, and would take a longer wait for a broken tool. */
const DEFAULT_TIMEOUT_S = 50;
/** So many are told, and how many there were. */
const MOST_EVENTS = 30;
const LEFT_OUT =
  "Only the latest events of each kind are told here, and the rest stands in get_events (with a higher limit). Read get_positions and get_pending_orders for how things stand now.";
const OTHERS =
  "Something else has happened meanwhile, of another symbol or kind than you wait for: call wait_for_event without symbol and kinds to hear of it.";
/**
 * For a client that has connected anew, and believes what it heard before. What it missed isn't told as news: it may as
 * well be another conversation of the same program, which would take an older entry for its own.
 */
const EARLIER =
  "Only what has happened, or was read back from MT5, since your first order, alert or wait in this session is told here: what was known before, such as a stop that closed a position, stands in get_events.";
const MET_UNHEARD =
  "The price met this level while MT5 was away or not connected to the broker's server, and may have left it since.";
const VOLUME_UNKNOWN = "not known: MT5 didn't answer, and this may have closed only a part. See get_positions";
const AWAY = "Nothing was heard, as MT5 is away or not connected to the broker's server: much may have happened.";
const POLL_MS = 250;
/** An order whose answer was lost may stay without one. */
const NAMED_MS = 5000;
const SHORTEST_SLEEP_MS = 50;

const LOST_ENTRIES = [
  "order_dropped",
  "order_expired",
  "order_cancelled",
  "conditional_cancelled",
  "conditional_elsewhere",
] as const;

/** An order that waited for its price is over and has opened nothing. */
const isLostEntry = ({ kind, data: { conditional, why } }: StoredEvent): boolean =>
  kind === "refused" ? conditional !== undefined : kind === "warning" && isFor(troubleOf(why), ...LOST_ENTRIES);

/** Its user has put back what they had cancelled. */
const isEntryBack = ({ kind, data }: StoredEvent): boolean =>
  kind === "warning" && isFor(troubleOf(data.why), "conditional_put_back");

/** A scheduled task was left out. */
const isLostTask = ({ kind, data }: StoredEvent): boolean => kind === "refused" && data.task !== undefined;

/** A position has filled so far beyond its order's price that it risks more than its user allows. */
const isAboveRisk = ({ kind, data }: StoredEvent): boolean =>
  kind === "warning" && isFor(troubleOf(data.why), "filled_above_risk");

/** How those are told that their reasons explain. */
function explainedAs(stored: StoredEvent) {
  if (isLostEntry(stored)) return "entry_failed";
  if (isEntryBack(stored)) return "entry_waits_again";
  if (isLostTask(stored)) return "task_not_run";
  return isAboveRisk(stored) ? "entry_above_risk_limit" : undefined;
}

function waitKind(stored: StoredEvent): WaitKind | undefined {
  const { kind, data } = stored;
  const { entry } = data;
  if (kind === "alert" || kind === APP_ALERT) return "alert";
  // Whoever waits for the entry would wait for good.
  if (isLostEntry(stored) || isEntryBack(stored) || isAboveRisk(stored)) return "position_opened";
  // As would who has left a close to a task.
  if (isLostTask(stored)) return "position_closed";
  if (["auto_sl", "auto_stop", "auto"].includes(kind)) return "auto_stop";
  if (kind !== "deal") return undefined;
  if (entry === "IN") return "position_opened";
  return entry === "OUT" || entry === "OUT_BY" || entry === "INOUT" ? "position_closed" : undefined;
}

/** Reads that are on their way. Waits wake together, so the expert is asked once for a symbol however many watch it. */
const reading = new Map<string, Promise<SymbolInfo>>();

function quoteOf({ key, broker }: TradingAccount, symbol: string): Promise<SymbolInfo> {
  const id = `${key} ${symbol}`;
  const read = reading.get(id) ?? broker.getSymbolInfo(symbol).finally(() => reading.delete(id));
  reading.set(id, read);
  return read;
}

/** What closes have left of their positions: an AI would take one of a part for the end of it. */
async function openVolumes({ broker }: TradingAccount): Promise<Map<unknown, number> | undefined> {
  // What was read just before the close still has all of it. A line that breaks here doesn't take the event back.
  const open = await broker
    .prime({})
    .then(() => broker.getPositions())
    .catch(() => undefined);
  return open && new Map(open.map(({ ticket, volume }) => [ticket, volume]));
}

/**
 * With the least important first: of each kind the latest count most, so that many closes, or an alert that fires each
 * minute, crowd out nothing that is rare.
 */
function byRarity(events: readonly StoredEvent[]): StoredEvent[] {
  const seen = new Map<string, number>();
  const ranked = events.toReversed().map((event) => {
    const { alert_id, id } = event.data;
    const kind = [waitKind(event), explainedAs(event), alert_id ?? id].join(" ");
    const rank = seen.get(kind) ?? 0;
    seen.set(kind, rank + 1);
    return { event, rank };
  });
  return ranked
    .sort((a, b) => a.rank - b.rank)
    .map(({ event }) => event)
    .reverse();
}

function reached(bid: number, above: number | undefined, below: number | undefined) {
  if (above && bid >= above) return { event: "price_above" as const, level: above };
  // A symbol without a quote has a bid of 0.
  return below && bid > 0 && bid <= below ? { event: "price_below" as const, level: below } : undefined;
}

export const waitTools = [
  defineTool({
    name: "wait_for_event",
    title: "Wait until something happens",
    description:
      "Waits (up to timeout_seconds) for the first of: an alert firing, a position opening or closing (with its result and whether SL or TP did it), an automatic stop move, or the price of a symbol crossing a level. Answers with the event (also lists what else has happened by then), or timed_out: true when nothing happened: then call it again to keep waiting. What happens between two calls is kept, and the next one answers with it at once; only a level that the price touched and left meanwhile is not (set_alert watches without a gap). Use it instead of polling get_positions in a loop, and between the steps of a plan (wait for the entry, then manage it).",
    does: "reads",
    accounts: "one",
    unasked: "always",
    warns: true,
    ofHoldings: true,
    input: {
      timeout_seconds: z
        .int()
        .min(1)
        .max(300)
        .default(DEFAULT_TIMEOUT_S)
        .describe("Keep it below the time after which your client gives up on a call, often 60"),
      kinds: z.array(z.enum(WAIT_KINDS)).optional().describe("Which events end the wait; default: all of them"),
      symbol: symbolText.optional().describe("Only events of this symbol; required with price_above / price_below"),
      price_above: price.describe("Also end when the bid is at or above this"),
      price_below: price.describe("Also end when the bid is at or below this"),
    },
    async run({ timeout_seconds, kinds = [...WAIT_KINDS], symbol: text, price_above, price_below }, rt, { signal }) {
      const hasLevel = price_above !== undefined || price_below !== undefined;
      if (hasLevel && !text?.trim()) throw unfit("price_above / price_below need a symbol");
      const account = rt.account();
      // Noted before the first `await`, so that what happens while the symbol is looked up counts as well.
      const unheard = unheardOn(account, theCall().thread, rt);
      const start = steadyNow();
      const waited = () => (steadyNow() - start) / 1000;
      const line = new HeardLine(rt.bridge, account.key);
      const symbol = await ownName(rt, text);
      if (symbol) await refuseUnknown(rt, symbol);
      if (symbol && hasLevel && byAi()) {
        const info = await quoteOf(account, symbol).catch(() => undefined);
        if (info) refuseStray(info, { price_above, price_below });
      }

      let sinceAtBroker: number | undefined;
      /** A deal that is read back at a reconnect has a new id however old it is: only its own time tells. */
      async function dropOld() {
        if (unheard.events.every(({ source }) => source === "push")) return;
        sinceAtBroker ??= (await account.broker.getAccount()).server_time - (steadyNow() - unheard.since) / 1000;
        const since = sinceAtBroker;
        unheard.events = unheard.events.filter(({ source, data }) => source === "push" || Number(data.time) >= since);
      }

      /** No event is stored of these, and whoever has cancelled an order knows. */
      function cancelledByOthers(): StoredEvent[] {
        const orders = rt.waitingOrders.cancelled(account.key);
        const news = orders.slice(unheard.cancelled).filter(({ by }) => by === undefined || by !== lastingName());
        unheard.cancelled = orders.length;
        // Only how each stands now: whoever reads first that it was cancelled would stop waiting for one that waits again.
        const isLatest = ({ conditional }: CancelledOrder, at: number) =>
          conditional === undefined || !news.slice(at + 1).some((later) => later.conditional === conditional);
        return news.filter(isLatest).map(({ symbol, why, at }) => ({
          id: unheard.mark,
          received_at: at,
          kind: "warning",
          source: "push",
          data: { event: "warning", symbol, why: [why] },
          account: account.key,
        }));
      }

      /** A deal may be told before the answer to its order: until that has come, nobody knows which AI's it is. */
      const isUnnamed = ({ kind, received_at: at, data }: StoredEvent): boolean => {
        const { entry, own, symbol, position_id } = data;
        return (
          kind === "deal" &&
          Date.now() - Date.parse(at) < NAMED_MS &&
          entry === "IN" &&
          own === true &&
          rt.audit.outgoing.hasOpening(account.key, String(symbol)) &&
          rt.audit.askedWith(account.key, [Number(position_id)]).size === 0
        );
      };

      /** Every event that is awaited, the oldest first. They stay unheard until they are answered. */
      async function happened(): Promise<StoredEvent[]> {
        const stored = rt.events.after(unheard.mark);
        unheard.mark = stored.at(-1)?.id ?? unheard.mark;
        unheard.events.push(...stored.filter(waitKind), ...cancelledByOthers());
        await dropOld();
        return unheard.events.filter((event) => {
          // What concerns the whole account has none.
          const isOther = symbol && event.data.symbol && event.data.symbol !== symbol;
          return kinds.includes(waitKind(event)!) && !isOther && !isUnnamed(event);
        });
      }

      async function crossed() {
        if (!symbol || !hasLevel) return undefined;
        const { bid } = await quoteOf(account, symbol);
        const hit = reached(bid, price_above, price_below);
        // A terminal without its broker goes on telling its last price.
        if (hit) return (await hasItsBroker(account.broker)) ? { ...hit, symbol, bid } : undefined;
        const since = line.takeGap();
        if (since === undefined) return undefined;
        for (const met of await bidsSince(account, symbol, since)) {
          const unheardHit = reached(met, price_above, price_below);
          if (unheardHit) return { ...unheardHit, symbol, bid: met, note: MET_UNHEARD };
        }
        return undefined;
      }

      async function look() {
        const events = await happened();
        const level = await crossed().catch((error) => {
          if (events.length === 0) throw error;
        });
        if (events.length === 0) return level && { ...level, waited_s: round(waited(), 1) };
        const hasClosed = events.some((event) => waitKind(event) === "position_closed");
        const [volumes, closes] = hasClosed
          ? await Promise.all([openVolumes(account), closesOfEvents(account.broker, events)])
          : [];
        // An answer that nobody gets leaves them unheard.
        signal.throwIfAborted();
        unheard.events = unheard.events.filter((event) => !events.includes(event));
        const { rows, cut } = capRows(byRarity(events), MOST_EVENTS, LEFT_OUT);
        const inOrder = withAis(rt, rows).toSorted((a, b) => a.id - b.id);
        const [first, ...rest] = inOrder.map((stored) => {
          const { data, received_at: at } = stored;
          const explained = explainedAs(stored);
          if (explained) return { event: explained, reason: troubleForAi(data.why), data, at };
          const event = waitKind(stored)!;
          const closed = event === "position_closed";
          const left = closed ? (volumes ? volumes.get(data.position_id) : VOLUME_UNKNOWN) : undefined;
          const { net, closed_volume } = (closed && closes?.get(data.deal)) || {};
          return {
            ...{ event, data, at },
            ...(closed && closedType(data)),
            ...(closed_volume && { closed_volume }),
            ...(left && { still_open_volume: left }),
            ...(net !== undefined && { result_with_swap_and_costs: round(net) }),
          };
        });
        const also = [...rest, ...(level ? [level] : [])];
        return { ...first, waited_s: round(waited(), 1), ...(also.length > 0 && { also }), ...cut };
      }

      function told<Answer extends object>(answer: Answer & { note?: string }) {
        // Those that were awaited are taken out by now.
        const others = unheard.events.length > 0 && OTHERS;
        const earlier = unheard.isFirst && EARLIER;
        unheard.isFirst = false;
        return others || earlier ? { ...answer, note: joined(" ", answer.note, others, earlier) } : answer;
      }

      for (;;) {
        const leftMs = (timeout_seconds - waited()) * 1000;
        line.look();
        const seen = await look().catch((error) => {
          // If the line breaks, keep waiting: a caller who had to call again would miss what happens until then.
          if (leftMs > 0 && (error instanceof NoAnswerError || !account.broker.ready)) return undefined;
          throw error;
        });
        if (seen) return told(seen);
        if (leftMs <= 0) {
          const note = `${(await hasItsBroker(account.broker)) ? line.heard(waited()) : AWAY} Call wait_for_event again to keep waiting.`;
          return told({ timed_out: true, waited_s: round(waited(), 1), note });
        }
        const toNextBeat = POLL_MS - (steadyNow() % POLL_MS);
        await sleep(Math.max(SHORTEST_SLEEP_MS, Math.min(toNextBeat, leftMs)), undefined, { signal });
      }
    },
  }),
];
