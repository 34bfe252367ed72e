/*
 * Lists, saves, switches and deletes the watches of the account in use, and lets the user preview
 * or skip a finding that waits. Saving is the longest path: settings that were left out come from
 * the watch as it stands, the user's own words join the brief, and those words can turn automatic
 * entry into asking first. Rules that depend on who calls go through `permit` and `byAi`: what an
 * AI saves is switched off, and a running watch is looked up again after each wait for the broker.
 * Whoever changes watches here also calls `onWatchesChanged` afterwards.
 */
import { isDeepStrictEqual } from "node:util";
import { z } from "zod";
import { noOrderWords } from "../../../shared/no-order.ts";
import { because, refuse, toAi, unfit } from "../../../shared/refusals/refusals.ts";
import { type SizeHeld, sizeHeld } from "../../../shared/size-held.ts";
import {
  MAX_WATCH_BRIEF,
  MAX_WATCH_NAME,
  MAX_WATCHES,
  type Watch,
  type WatchConfig,
  type WatchSizing,
  watchConfig,
} from "../../../shared/watch.ts";
import { roundsPerWeek } from "../../../shared/watch-schedule.ts";
import { wibDayStart } from "../../../shared/wib.ts";
import type { TradingAccount } from "../../accounts/trading-account.ts";
import { infoIfAny } from "../../broker/symbol-infos.ts";
import { isOffered, resolveSymbol } from "../../broker/symbol-names.ts";
import { byAi, chatTalk, writer } from "../../call/call.ts";
import { permit } from "../../call/may.ts";
import { MOST_PERCENT } from "../../risk/share-lost.ts";
import { minimumProblems } from "../../risk/volume-problems.ts";
import type { Runtime } from "../../runtime.ts";
import { FROM_WINDOW, IN_WORDS } from "../listing.ts";
import { noLonger } from "../no-longer.ts";
import { defineTool, type EndedWork } from "../tool.ts";
import { withUsersWords } from "../users-words.ts";

const name = z.string().min(1).max(MAX_WATCH_NAME);
const config = watchConfig.shape;
/**
 * Taken from the schema, so that a setting added there is also compared when a watch is changed.
 */
const SETTINGS = watchConfig.keyof().options;

/** What is left out of a change stays as it is. No default is told: hurried models fill that in. */
const kept = <Field extends z.ZodType>(field: z.ZodDefault<Field>) => field.unwrap().optional();

const findingId = z.int().positive();
const DECIDES = {
  does: "writes",
  accounts: "one",
  permission: "none",
  undo: "none",
  decides: true,
  unasked: "never",
} as const;

/** A watch of an AI that its user has agreed to is theirs. Nobody may change a running one in any case: that is no question. */
function waitingWatch(rt: Runtime, name: string): EndedWork | undefined {
  const { key } = rt.account();
  const watch = rt.watches.byName(key, name);
  // A missing watch and a running one both give undefined: there is no waiting work that a change
  // would end.
  if (!watch || watch.enabled) return undefined;
  // Once the user has agreed to it, the watch counts as theirs even if an AI created it.
  return { by: watch.agreed ? "user" : watch.created_by, prompt: watch.name, account: key };
}

const openTickets = ({ watches }: Runtime, id: number) => watches.tickets.openOf(id).map(({ ticket }) => ticket);

function watchView(rt: Runtime, watch: Watch) {
  const { id, name, enabled, config, next_at, note, note_at, created_by, updated_at, corrections, tell_results } =
    watch;
  // The day is that of WIB, the zone in which schedules are written. It begins at 17:00 UTC, so at
  // 18:00 UTC the counts of today are one hour old.
  const day = wibDayStart(Date.now());
  const { asked, skipped } = rt.watches.rounds.usage(id, day);
  return {
    ...{ id, name, enabled },
    ...config,
    next_round: next_at,
    rounds_per_week: roundsPerWeek(config.schedule, config.every_min),
    ...{ note, note_at, created_by, updated_at, corrections, tell_results },
    today: { asked_ai: asked, skipped, entries: rt.watches.findings.entriesSince(id, day, rt.mode) },
    open_tickets: openTickets(rt, id),
  };
}

/**
 * Looks only on the account in use: a watch of that name on another account is refused as gone.
 */
function named(rt: Runtime, name: string): Watch {
  const watch = rt.watches.byName(rt.account().key, name);
  if (!watch) throw refuse("watch_gone", { name });
  return watch;
}

/**
 * Gives the id back, so that it can stand right inside a call to the desk. A finding that doesn't
 * exist has no account to match, and gets the same refusal as one of another account.
 */
function ownFinding(rt: Runtime, id: number): number {
  if (rt.watches.findings.get(id)?.account === rt.account().key) return id;
  throw refuse("not_on_account", { what: "finding", number: id });
}

/** An AI may have taken an amount of money for a percent. What the user has set stays theirs. */
function refuseLargeShare(sizing: WatchSizing, before: WatchSizing | undefined): void {
  // A figure equal to `MOST_PERCENT` still passes, and what the user saves is not held to it here.
  if (!byAi() || sizing.mode !== "risk" || sizing.percent <= MOST_PERCENT) return;
  // Lets an AI change something else in a watch without lowering its share. If the limit were 5
  // and the watch stood at 20, saving 20 again passes, but 19 is refused: it is over the limit and
  // not what stood there.
  if (before?.mode === "risk" && before.percent === sizing.percent) return;
  throw unfit(
    `sizing percent ${sizing.percent} would lose ${sizing.percent}% of the equity at the stop of each entry. Give ${MOST_PERCENT} or less, or a fixed lot; only the user sets more, in Otomasi > Pantau`,
  );
}

/** Which settings this changes that stood as its user had last saved them or switched them on. */
const changedOfUsers = ({ agreed, config: before }: Watch, now: WatchConfig) =>
  SETTINGS.filter((key) => isDeepStrictEqual(agreed?.[key], before[key]) && !isDeepStrictEqual(before[key], now[key]));

/**
 * Gives the broker's names in the order asked, each once: two spellings of one symbol become one
 * entry, so the result can be shorter than the list given. A refusal names the symbol as it was
 * asked for, which the caller can recognise.
 */
async function ownSymbols(rt: Runtime, symbols: string[]): Promise<string[]> {
  const { broker } = rt.account();
  const own = new Set<string>();
  for (const asked of symbols) {
    const symbol = await resolveSymbol(broker, asked);
    if (!(await isOffered(broker, symbol))) {
      throw refuse("watch_symbol_unknown", { symbol: asked });
    }
    own.add(symbol);
  }
  return [...own];
}

/** For whoever has just written a watch. */
const SIZE_HELD: Record<SizeHeld, string> = {
  unread:
    "What is said of the size can't be read as a figure, so its orders wait for the user: a size in lots or percent can.",
  larger: "Its orders wait for the user, since its size may be larger than their words name.",
  some: "An order that may be larger than their words name waits for the user.",
};

/** Its AI would go on finding what is never sent. */
async function refuseSmallLot({ broker }: TradingAccount, { entry, sizing, symbols }: WatchConfig): Promise<void> {
  // The team sizes by its own rules, and a risk percent has no lot before there is a stop, so only
  // a fixed lot can be judged at this point.
  if (entry === "team" || sizing.mode !== "lot") return;
  for (const symbol of symbols) {
    const info = await infoIfAny(broker, symbol);
    // A symbol whose details can't be had now doesn't hold up the saving. Where they are known, a
    // lot of 0.01 with a least of 0.1 is refused, even if the watch's other symbols would take it.
    if (!info || minimumProblems(info, sizing.lot).length === 0) continue;
    throw refuse("watch_lot_below_least", { symbol, lot: sizing.lot, least: info.volume_min });
  }
}

/** A watch that is switched on trades without asking, so only its user switches it on, changes or deletes it. */
export const watchTools = [
  defineTool({
    name: "list_watches",
    title: "Pantau: the watches of this account",
    description:
      "A watch (Pantau) is a rule the user set for the app to analyse the market on its own, e.g. \"every 15 minutes look at XAUUSD for a pullback entry\". At each time a short AI session analyses and reports; the app then sends the order and looks after what that watch opened. Lists the watches of the account: what each looks for, when it runs, whether entries are automatic, the AI's last note, today's rounds and entries. With a name it also gives that watch's latest rounds, findings and actions. Only reads.",
    does: "reads",
    accounts: "one",
    unasked: "always",
    input: {
      name: z.string().max(MAX_WATCH_NAME).optional(),
      rounds: z.int().min(1).max(100).default(20).describe("With name: how many rounds, findings and actions"),
    },
    run({ name, rounds: limit }, rt) {
      const { watches } = rt;
      // An empty name counts as no name and gives the whole list.
      if (!name) {
        return { watches: watches.list(rt.account().key).map((watch) => watchView(rt, watch)), max: MAX_WATCHES };
      }
      // `limit` holds for rounds, findings and actions separately, so 20 can give up to 60
      // records.
      const watch = named(rt, name);
      return {
        watch: watchView(rt, watch),
        rounds: watches.rounds.of(watch.id, limit),
        findings: watches.findings.of(watch.id, limit),
        actions: watches.actions.of(watch.id, limit),
      };
    },
  }),

  defineTool({
    name: "save_watch",
    title: "Pantau: add or change a watch",
    description:
      'Add a watch, or change the one of that name. Up to 10 symbols; every_min is at least 5. schedule is in WIB, 0 being Sunday: {kind:"simple", days:[1,2,3,4,5], all_day:false, from:"13:00", to:"22:00"} or {kind:"weekly", days:{"1":[{at:"08:00"},{from:"13:00",to:"17:00"}]}}; a single time is one round, a range a round every every_min minutes. entry: auto (default) = the app sends a finding\'s order at once through the user\'s risk limits; ask = the finding waits for the user; team = the finding is handed to Tim Trading AI as a case of its own, which analyses it again, sizes and sends by its own rules (sizing is then not used, and max_entries_day counts the findings handed over). A watch written by an AI is always saved switched off: only the user switches one on, in Otomasi > Pantau, because a watch that is on trades without asking. An AI cannot change a watch that is on.',
    ...DECIDES,
    undo: "watches",
    repeatable: true,
    input: {
      name,
      ...config,
      schedule: config.schedule.meta(IN_WORDS),
      entry: kept(config.entry),
      max_entries_day: kept(config.max_entries_day),
      model: kept(config.model),
      brief: config.brief.describe("What to look for, in the user's own words"),
      manage: kept(config.manage).describe(
        "The AI may move stops, close early, change or cancel what this watch opened",
      ),
      skip_quiet: kept(config.skip_quiet).describe("Leave a round out when the market hardly moved since the last one"),
      skip_closed: kept(config.skip_closed).describe(
        "Leave a round out, without a session, while the market of every symbol is closed (weekends, daily breaks, holidays), as read from the market itself",
      ),
      sizing: kept(config.sizing).describe(
        "A fixed lot (default), or a risk percent from 0.01 to 99: the lot whose loss at the stop is that share of equity, never below the symbol's smallest lot. Always capped by the account's risk limits",
      ),
      exits: kept(config.exits).describe(
        "ai: every entry carries the stop loss the round reported, and its take profit if any. manual: orders go out with no stop loss and no take profit and the user closes them; needs a fixed lot, and the AI does not manage the positions",
      ),
      enabled: z.boolean().optional().describe("Only the user's own window may pass true"),
    },
    ends: ({ name }, rt) => waitingWatch(rt, name),
    // Nothing is stored before `watches.save`, so a refusal at any check leaves the watch as it
    // was.
    async run({ name, enabled, ...given }, rt) {
      const { key } = rt.account();
      // Looks the watch up afresh at each call and gives undefined for a new name. It runs before
      // the broker is asked, after the symbols are resolved, and once more right before saving.
      const changeable = () => {
        const found = rt.watches.byName(key, name);
        if (found?.enabled) permit({ do: "change a running watch", watch: found.name }, rt.rules());
        return found;
      };
      changeable();
      if (enabled) permit({ do: "switch a watch on" }, rt.rules());
      const symbols = await ownSymbols(rt, given.symbols);
      // Taken again after the wait, so that the settings merged below are those of now and not of
      // before the broker was asked.
      const found = changeable();
      const before = found?.config;
      // The order of the spreads decides: the saved settings, over them what was given, and last
      // the broker's symbol names. A watch with `max_entries_day` 3 keeps it when a change doesn't
      // mention it; a new watch gets the schema's default.
      const asked = watchConfig.parse({ ...before, ...given, symbols });
      refuseLargeShare(asked.sizing, before?.sizing);
      // That its orders go out against their words, only its user can choose.
      const settled = found?.agreed?.entry === "auto" ? found.agreed.brief : "";
      const { text: brief, against } = withUsersWords(symbols, asked.brief, settled);
      // Measured after the user's words were added: a brief that passed the input's own limit can
      // still be too long here.
      if (brief.length > MAX_WATCH_BRIEF) {
        throw unfit(`a shorter brief: with what the user has written it has more than ${MAX_WATCH_BRIEF} characters`);
      }
      const isAuto = byAi() && asked.entry === "auto";
      // Words from the conversation come first; without any, the brief itself is searched, less
      // the part with which the user chose automatic entry. An `entry` that was left out has its
      // default by now, so it is judged like one that was given.
      const asksFirst = isAuto ? (against ?? noOrderWords(brief.replace(settled, ""))) : undefined;
      const config = { ...asked, brief, ...(asksFirst !== undefined && { entry: "ask" as const }) };
      // With manual exits an order has no stop loss, so there is no distance from which a percent
      // could be turned into a lot. The team is let through, as `sizing` is not used there.
      if (config.exits === "manual" && config.entry !== "team" && config.sizing.mode !== "lot") {
        throw refuse("no_lot_without_stop");
      }
      await refuseSmallLot(rt.account(), config);
      // Asked again: its user may have switched it on while the broker was asked.
      const created = !changeable();
      // No `await` stands between the last `changeable` and this call, so nothing can switch the
      // watch on in between. A wait added there would open that gap. From an AI, `enabled` is
      // saved as false whatever it passed.
      const saved = rt.watches.save(key, name, config, writer(), {
        enabled: byAi() ? false : enabled,
        talk: chatTalk(),
      });
      rt.hooks.onWatchesChanged();
      // Words that were added take nothing away.
      const now = { ...asked, brief: before && brief.includes(before.brief) ? before.brief : brief };
      // Tells an AI what it has just replaced. If the user agreed to 0.02 lots, that still stood
      // and 0.05 is saved, `sizing` is named; if an earlier change had already made it 0.03, it is
      // not. `now` has the entry that was asked for, so a turn to `ask` made above isn't counted
      // as the AI's change.
      const theirs = found ? changedOfUsers(found, now).join(", ") : "";
      // With `ask` each finding waits for the user anyway, and the team does its own sizing, so a
      // word on the size matters for `auto` alone.
      const size = config.entry === "auto" ? sizeHeld(brief, config) : undefined;
      // Parts that don't apply are false, empty or undefined, and are filtered out before the rest
      // is joined. Only an AI gets the note.
      const note = [
        "Saved switched off. Tell the user to switch it on in Otomasi > Pantau (English: Automation > Watcher).",
        rt.account().broker.knownNetting()
          ? `Tell them, too, that it can't enter here: ${toAi(because("netting_account"))}. With entry auto, its rounds are skipped.`
          : config.entry !== "ask" && "A watch that is on trades on its own within their risk limits.",
        size && SIZE_HELD[size],
        asksFirst !== undefined &&
          `By the words "${asksFirst}" no order is wanted without the user's yes, so entry is ask: what it finds waits for them. Tell them that, too; in its form they can choose automatic entry.`,
        theirs && `This has replaced what the user had set: ${theirs}. Put back what they didn't ask you to change.`,
      ];
      // Compared with `now` and not with what was saved, so that a brief which merely grew by the
      // user's words isn't told as one that ended. A new watch has nothing to compare.
      const ended = before && noLonger(before, now, SETTINGS);
      return {
        saved: watchView(rt, saved),
        created,
        ...ended,
        ...(byAi() && { note: note.filter(Boolean).join(" ") }),
      };
    },
  }),

  defineTool({
    name: "switch_watch",
    title: "Pantau: switch a watch on or off",
    description:
      "Off means no more rounds; what the watch opened stays open at the broker with its stop loss and take profit. Switching on is the user's alone, because a watch that is on trades without asking. An AI may switch one off.",
    ...DECIDES,
    undo: "watches",
    repeatable: true,
    input: {
      name,
      enabled: z.boolean(),
      /** When the watch that its user has read was last changed. */
      as_of: z.string().optional().meta(FROM_WINDOW),
    },
    run({ name, enabled, as_of }, rt) {
      // Asked before the name is looked up, so a caller who may not switch on gets that refusal
      // whether or not the watch exists.
      if (enabled) permit({ do: "switch a watch on" }, rt.rules());
      const found = named(rt, name);
      // The user agrees to the watch they have read. If it was changed after that, its
      // `updated_at` differs and switching on is refused; switching off doesn't depend on it.
      if (enabled && as_of !== undefined && as_of !== found.updated_at)
        throw refuse("watch_changed", { name: found.name });
      const watch = rt.watches.setEnabled(found, enabled, Date.now());
      rt.hooks.onWatchesChanged();
      // For a watch that is on, null means that its schedule has no round to come. For one that is
      // off it is not worth a note.
      const idle = enabled && watch.next_at === null;
      return { watch: watchView(rt, watch), ...(idle && { note: "Its schedule has no time left to run." }) };
    },
  }),

  defineTool({
    name: "delete_watch",
    title: "Pantau: delete a watch",
    description:
      "The watch goes, with its record of rounds and findings. What it opened stays at the broker with its stop loss and take profit; no AI reviews it any more, but the app still cancels a void order. An AI can delete only a watch that is off.",
    ...DECIDES,
    undo: "watches",
    repeatable: true,
    input: { name },
    ends: ({ name }, rt) => waitingWatch(rt, name),
    run({ name }, rt) {
      const watch = named(rt, name);
      if (watch.enabled) permit({ do: "change a running watch", watch: watch.name }, rt.rules());
      // Read before the watch is removed, since its tickets are found by its id. They stay open at
      // the broker, so the answer names them if there are any.
      const open = openTickets(rt, watch.id);
      rt.watches.remove(watch.id);
      rt.hooks.onWatchesChanged();
      return { deleted: watch.name, ...(open.length > 0 && { still_open_at_broker: open }) };
    },
  }),

  defineTool({
    name: "preview_watch_finding",
    title: "Pantau: a waiting finding's order (the user only)",
    description: "Never for an AI: the order that a waiting finding makes at the price of now.",
    does: "previews",
    accounts: "one",
    opensRisk: true,
    unasked: "never",
    onlyUser: because("user_decides_finding"),
    input: { id: findingId },
    // `ownFinding` runs first and throws, so an id from another account doesn't reach the desk.
    run: ({ id }, rt) => rt.watchDesk.preview(ownFinding(rt, id)),
  }),

  defineTool({
    name: "skip_watch_finding",
    title: "Pantau: pass on a waiting finding (the user only)",
    description: "Never for an AI.",
    ...DECIDES,
    onlyUser: because("user_decides_finding"),
    input: { id: findingId },
    run({ id }, rt) {
      rt.watchDesk.skip(ownFinding(rt, id));
      return { skipped: id };
    },
  }),
];
