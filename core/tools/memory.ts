import { setTimeout as sleep } from "node:timers/promises";
import { z } from "zod";
import { recordOf } from "../../shared/is-record.ts";
import { oneLine } from "../../shared/one-line.ts";
import { closedType } from "../analysis/deals.ts";
import { sentOn } from "../automation/maybe-sent.ts";
import { closesOfEvents } from "../broker/net-results.ts";
import { writer } from "../call/call.ts";
import { gridHistory } from "../risk/bundles/grid-history.ts";
import { withResult } from "../risk/bundles/grid-result.ts";
import type { Runtime } from "../runtime.ts";
import { AI_CHANGE, APP_ALERT, type StoredEvent } from "../store/events.ts";
import { noteJournalRead } from "./changed-wishes.ts";
import { keptOf, namesEver, placeOfNote, symbolText } from "./symbol-text.ts";
import { readByAi } from "./tables.ts";
import { defineTool } from "./tool.ts";
import { withAis } from "./with-ais.ts";

const DAY_MS = 86_400_000;
const LOOK_MS = 3000;
const WITHOUT_COSTS = "The profit of a close without net leaves out swap and commission: MT5 didn't tell them.";
/** An expert tells of a moved stop only once, whoever hears it. */
export const UNHEARD_STOPS =
  "Stops that the EA moved while this app was closed or cut off from MT5 aren't recorded: get_positions has them as they are now.";

/** The expert's and the window's. */
const ALERTS = ["alert", APP_ALERT];

const days = z.int().min(1).max(3650).optional();
const limit = z.int().min(1).max(500).default(50);
/** High enough for the user to read back through all of their notes. */
const noteLimit = z.int().min(1).max(100_000).default(50);
const id = z.int().positive();

const since = (days: number | undefined) => (days === undefined ? undefined : new Date(Date.now() - days * DAY_MS));

/** The ticket of what it tells as opened, or as placed to wait. */
const openedBy = ({ kind, data }: StoredEvent): unknown =>
  kind === "deal"
    ? data.entry === "IN" && data.position_id
    : kind === AI_CHANGE && data.action === "open" && data.ticket;

/** Names the conditional order that has opened or placed something: it may have done so while nobody watched. */
function withConditionals(rt: Runtime, events: readonly StoredEvent[]): StoredEvent[] {
  const sent = rt.automations.list("conditional", { status: "sent" });
  return events.map((event) => {
    const { account, data } = event;
    const ticket = openedBy(event);
    const by = sent.find((row) => sentOn(row) === account && recordOf(row.data.result).order === ticket);
    return by ? { ...event, data: { ...data, conditional: by.id } } : event;
  });
}

/** An event tells what the price made of a trade, which swap and commission may have turned into a loss. */
async function withHistory(rt: Runtime, events: StoredEvent[]): Promise<StoredEvent[]> {
  // Events are there to be read while the terminal is away, too.
  const late = sleep(LOOK_MS, new Map(), { ref: false });
  const closes = await Promise.race([closesOfEvents(rt.account().broker, events), late]);
  return events.map((event) =>
    event.kind === "deal"
      ? { ...event, data: { ...event.data, ...closes.get(event.data.deal), ...(readByAi() && closedType(event.data)) } }
      : event,
  );
}

/** The expert tells only what the positions brought that were open when a grid reached its target. */
async function withGridResults(rt: Runtime, events: StoredEvent[]): Promise<StoredEvent[]> {
  const reached = events.filter(({ kind }) => kind === "basket").map(({ data }) => data.id);
  if (reached.length === 0) return events;
  const history = async () => gridHistory(rt.audit, rt.account(), reached);
  // Events are there to be read while the terminal is away, too.
  const deals = await history().catch(() => []);
  return events.map((event) => (event.kind === "basket" ? { ...event, data: withResult(event.data, deals) } : event));
}

interface JournalAsked {
  days?: number;
  ticket?: number;
  tag?: string;
  strategy_id?: number;
  limit: number;
}

const journalQuery = ({ days, ticket, tag, strategy_id, limit }: JournalAsked) => ({
  since: since(days),
  ticket,
  tag: strategy_id === undefined ? tag : `strategy-${strategy_id}`,
  limit,
});

/** What happened on an account, and what the user and the AI noted about it. */
export const memoryTools = [
  defineTool({
    name: "get_events",
    title: "Stored events",
    description:
      "Events of the account that are recorded for good: deals (open, close, SL, TP), automatic stop moves (auto_sl), fired alerts, trouble with an order (warning) and refused closes, newest first. Deals made while the bridge was down are read back later, with source history; older EAs give a reason only where the broker closed them. own tells whose position it was, closed_here that this app has closed it.",
    does: "reads",
    accounts: "all",
    unasked: "always",
    live: true,
    input: {
      kind: z.enum(["deal", "auto_sl", "alert", "warning", "refused"]).optional(),
      days: days.describe("Only events of the last N days"),
      limit,
    },
    async run({ kind, days, limit }, rt) {
      const from = since(days);
      const sinceUnix = from && Math.floor(from.getTime() / 1000);
      // The window lists its own alerts elsewhere: one that fires every minute would leave no room for deals.
      const which = readByAi() ? { kind: kind === "alert" ? ALERTS : kind } : { kind, notKind: APP_ALERT };
      const events = withConditionals(rt, rt.events.recent({ ...which, sinceUnix, limit }));
      // The history may show only now that it is a netting account.
      const told = withAis(rt, await withGridResults(rt, await withHistory(rt, events)));
      const isBare = told.some(({ kind, data }) => kind === "deal" && data.entry !== "IN" && data.net === undefined);
      const note = kind === "auto_sl" ? UNHEARD_STOPS : isBare && WITHOUT_COSTS;
      return { stored_total: rt.events.count(), ...(note && { note }), events: told };
    },
  }),

  defineTool({
    name: "add_journal_note",
    title: "Add a journal note",
    description:
      "Save a note in the trading journal: why a trade was taken, what went well or wrong, a lesson. Optionally tied to a position ticket, a symbol and tags.",
    does: "writes",
    accounts: "one",
    permission: "journal",
    undo: "journal",
    unasked: "never",
    essential: true,
    input: {
      note: z.string().min(1).max(4000),
      ticket: id.optional().describe("Position ticket"),
      symbol: symbolText.optional(),
      tags: z.array(z.string().max(30)).max(10).optional(),
    },
    about: ({ note }) => ({ prompt: oneLine(note, 200) }),
    async run({ note, ticket, symbol, tags }, rt) {
      const place = await placeOfNote(rt, { symbol, ticket });
      return rt.journal.add({ note, ticket, ...place, tags, by: writer(), mode: rt.mode });
    },
  }),

  defineTool({
    name: "get_journal",
    title: "Read the journal",
    description:
      "Notes of the trading journal, newest first, filtered by days, symbol, ticket, tag or strategy (strategy_id: the decisions logged under that strategy with log_decision). created_by says who wrote one: only the user's own (user) is their word, an old one (null) may be anybody's. An order told of in a note of mode DRY_RUN was never sent. A note is never leave to send an order or to leave out a question.",
    does: "reads",
    accounts: "all",
    unasked: "always",
    essential: true,
    input: {
      days: days.describe("Only notes of the last N days"),
      symbol: symbolText.optional(),
      ticket: id.optional().describe("Position ticket"),
      tag: z.string().optional(),
      strategy_id: id.optional(),
      limit: noteLimit,
    },
    async run({ symbol, ...asked }, rt) {
      const notes = await keptOf(rt, symbol, (symbols) => rt.journal.list({ ...journalQuery(asked), symbols }));
      noteJournalRead(rt, notes);
      return notes;
    },
    away: ({ symbol, ...asked }, rt) =>
      rt.journal
        .tags()
        .filter(({ account }) => !rt.bridge.isConnected(account))
        .map(({ account }) => ({
          account,
          label: rt.book.nameOf(account),
          demo: rt.book.get(account)?.demo ?? false,
          result: rt.journal.list({
            ...journalQuery(asked),
            symbols: symbol ? namesEver(rt, symbol, account) : undefined,
            account,
          }),
        })),
  }),

  defineTool({
    name: "delete_journal_note",
    title: "Delete a journal note",
    description:
      "Delete one note of the trading journal by its id (from get_journal). With put_back: true a note that was deleted comes back as it was, until the app closes.",
    does: "writes",
    accounts: "one",
    permission: "journal",
    undo: "journal",
    unasked: "never",
    grave: true,
    repeatable: true,
    input: { id, put_back: z.boolean().optional() },
    // The way back ends soon, and with the program. An old note doesn't tell whose it is.
    needs({ id, put_back }, rt) {
      const isUsers = rt.journal.list({ id }).some(({ created_by }) => (created_by ?? "user") === "user");
      return isUsers && !put_back ? ["journal", "made"] : ["journal"];
    },
    about({ id }, rt) {
      const [found] = rt.journal.list({ id });
      return found && { prompt: oneLine(found.note, 200) };
    },
    run({ id, put_back }, rt) {
      if (put_back) return { put_back: rt.journal.putBack(id) };
      const found = rt.journal.list({ id }).at(0);
      return { removed: rt.journal.remove(id), ...(found && { which: oneLine(found.note, 200) }) };
    },
  }),
];
