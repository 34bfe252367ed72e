/*
 * Builds the runtime object: it opens the stores, gives each account in the book a broker and a
 * guard, and ties the bridge's events to both. The limits, the AI pause, the dry-run switch and
 * the order magic live in variables of this one call, which the methods of `rt` change and the
 * guards read through callbacks or are told of. A connecting terminal passes through listeners in
 * the order of their registration, and a second round follows once its figures have had time to
 * arrive. Many callbacks name `rt` or other variables declared further down, so they may run only
 * after construction is over.
 */
import { dirname, join } from "node:path";
import { errorText } from "../shared/error-text.ts";
import { Refusal, reasonsOf, refuse, remarks } from "../shared/refusals/refusals.ts";
import { type AiPause, type ExecutionMode, mayBeReal } from "../shared/status.ts";
import { ActiveAccount } from "./accounts/active-account.ts";
import { disarm, isAtWork } from "./accounts/armed.ts";
import { AccountBook } from "./accounts/book.ts";
import { holderOf } from "./accounts/holder.ts";
import { ACCOUNT_KEY } from "./accounts/key.ts";
import { limitsLeft } from "./accounts/limits-left.ts";
import {
  claimOldRows,
  keepFigures,
  meetAccount,
  noteKind,
  noteRead,
  readCutOff,
  recordAiChange,
  recordEquity,
  recoverAlerts,
  recoverDeals,
} from "./accounts/recording.ts";
import { resolveAccount } from "./accounts/resolve.ts";
import type { TradingAccount } from "./accounts/trading-account.ts";
import { afterDeal, takeOthersOut, tellExperts, tellRemovedConditionals } from "./automation/ea-conditions.ts";
import { eaCondDone, eaCondsReset } from "./automation/ea-state.ts";
import { isTakenBack } from "./automation/ea-told.ts";
import { settleLostAnswers } from "./automation/lost-answers.ts";
import { endCutShort } from "./automation/runner.ts";
import { AutomationStore } from "./automation/store.ts";
import type { EaAlert } from "./bridge/records.ts";
import { BridgeServer } from "./bridge/server.ts";
import { Mt5BridgeBroker } from "./broker/mt5-bridge-broker.ts";
import { forgetNames } from "./broker/symbol-names.ts";
import { accountScope, asProgram, NoCallError, onAccount, talkOf, theCall, turnOf } from "./call/call.ts";
import type { Rules } from "./call/may.ts";
import type { AppConfig } from "./config.ts";
import { lookForOlderData, noteStart, pauseIfOlder, tellOlderData } from "./desks/older-copy.ts";
import { AiPauseFile, aiPause } from "./risk/ai-pause.ts";
import { tellCutChanges, tellCutGrids, tellCutOrders } from "./risk/bundles/cut-grids.ts";
import { withGridName } from "./risk/bundles/grid-result.ts";
import { endAtTarget } from "./risk/bundles/reached-grids.ts";
import { tellCutBrackets } from "./risk/cut-brackets.ts";
import { tellCutCloses } from "./risk/cut-closes.ts";
import { tellCutRequests } from "./risk/cut-requests.ts";
import { lookForDropped } from "./risk/dropped-orders.ts";
import { noteConfirmed } from "./risk/filled.ts";
import { followLost } from "./risk/found-again.ts";
import { TradeGuard } from "./risk/guard.ts";
import { limitsFor, loadRiskFile, saveAccountLimits, saveLimits } from "./risk/limits.ts";
import { noteExpert, noteTurnedAway, tellLostRules } from "./risk/lost-rules.ts";
import { outcomeOf, sentBefore } from "./risk/outcome.ts";
import { putOutdatedRight, putRefusedRight } from "./risk/outdated-rules.ts";
import { isOthersAlert } from "./risk/own-alerts.ts";
import { isCloseOfOthers } from "./risk/own-closes.ts";
import { withFirstTicket } from "./risk/renumbered.ts";
import { notedUntilSent, tellUnsent } from "./risk/unsent.ts";
import type { Runtime, RuntimeHooks } from "./runtime.ts";
import { AuditLog } from "./store/audit.ts";
import { ContextStore } from "./store/context/store.ts";
import { dbInfo, numberAnew, SCHEMA_VERSION } from "./store/db.ts";
import { DrawingStore } from "./store/drawings.ts";
import { EquityLog } from "./store/equity.ts";
import { EventStore } from "./store/events.ts";
import { Journal } from "./store/journal.ts";
import { PlanStore } from "./store/plans.ts";
import { RoutineStore } from "./store/routines.ts";
import { ScriptStore } from "./store/scripts.ts";
import { WaitingOrders } from "./store/waiting-orders.ts";
import { WatchlistStore } from "./store/watchlists.ts";
import { TeamDesk } from "./team/desk.ts";
import { holds } from "./team/readings.ts";
import { TeamStore } from "./team/store.ts";
import { ct } from "./text/ct.ts";
import { startTimers } from "./timers.ts";
import { registerTools } from "./tools/register.ts";
import { WatchDesk } from "./watch/desk.ts";
import { WatchStore } from "./watch/store/store.ts";

/** How long a terminal needs to have its account's figures and deals together. */
const SETTLED_MS = 3000;
/** The deals of one run of closes come within this time. */
const TRADED_MS = 500;

/** Opens the stores and makes the known accounts. Nothing listens before `start`. */
export function createRuntime(cfg: AppConfig, hooks: RuntimeHooks): Runtime {
  const { log } = hooks;
  // The callbacks use `rt`, which gets its value much later in this function. That works because
  // the bridge doesn't listen before `start`.
  const bridge = new BridgeServer({
    ...cfg.bridge,
    maxAccounts: hooks.maxAccounts,
    isOthers: (event, account) => event.event === "alert" && isOthersAlert(rt, account, event as unknown as EaAlert),
    isAtWork: (account) => isAtWork(rt, account),
    onGreeting: (account, expert, ask) => takeOthersOut(rt, account, expert, ask),
    onTurnedAway: (account, expert, ask) => putRefusedRight(rt, account, expert, ask),
  });
  // This is replaced by a fresh reading whenever limits are saved, and `makeAccount` takes it as
  // it is then. An account that connects later so begins with the current limits.
  let risk = loadRiskFile(cfg.riskFile);

  // These two are made ahead of the other stores because the context store asks for the plans'
  // wishes and the watch store asks the team what was traded.
  const plans = new PlanStore(cfg.storeDb, accountScope);
  const team = new TeamStore(cfg.storeDb, accountScope, { changed: hooks.onTeamChanged, log });
  const stores = {
    audit: new AuditLog(cfg.auditDb, accountScope, (step, ai) => recordAiChange(rt, step, ai)),
    events: new EventStore(cfg.storeDb, accountScope),
    journal: new Journal(cfg.storeDb, accountScope),
    drawings: new DrawingStore(cfg.storeDb, accountScope, hooks.onDrawingsChanged),
    routines: new RoutineStore(cfg.storeDb),
    scripts: new ScriptStore(cfg.storeDb),
    watchlists: new WatchlistStore(cfg.storeDb, accountScope, hooks.onWatchlistsChanged),
    plans,
    context: new ContextStore(cfg.storeDb, accountScope, hooks.onContextChanged, () => plans.wishes()),
    automations: new AutomationStore(cfg.storeDb),
    equityLog: new EquityLog(cfg.storeDb, accountScope),
    waitingOrders: new WaitingOrders(cfg.storeDb),
    team,
    watches: new WatchStore(cfg.storeDb, log, (ids, limit) => team.traded(ids, limit)),
    book: new AccountBook(cfg.storeDb),
  };
  const { book, events } = stores;
  for (const file of [cfg.storeDb, cfg.auditDb]) {
    const info = dbInfo(file);
    if (info?.newer) {
      log(
        `data file ${file} was written by a later version of the app (schema ${info.version}, this app knows ${SCHEMA_VERSION}): opened as it is`,
      );
    }
  }

  // The pause is kept twice, beside the risk file and beside the data file. The callback hands on
  // whatever `pause` is when it is called, not what it was here.
  const [pausePath, pauseCopy] = [cfg.riskFile, cfg.storeDb].map((file) => join(dirname(file), "ai-pause.json"));
  const pauseFile = new AiPauseFile(pausePath!, pauseCopy!, () => hooks.onAiPause(pause));
  let pause: AiPause | undefined;
  try {
    pause = pauseFile.read();
  } catch (error) {
    log("could not read the AI pause:", errorText(error));
    // The unreadable file may hold a pause that the user set: only the user lifts it.
    pause = aiPause("user", ct("catatan jeda AI tidak terbaca saat aplikasi dibuka"));
  }
  let pausedIn: Rules["pausedIn"];
  // Copies that `setOrderMagic` and `setDryRun` may change, while `cfg` itself stays as the
  // process got it.
  let { orderMagic, dryRun } = cfg;

  // Guards hold this function and not its result, so a pause set or lifted counts from the next
  // time that a guard asks.
  const rules = () => ({ ...hooks.rules(), pause, pausedIn });
  const accounts = new Map<string, TradingAccount>();

  // Makes the pair of broker and guard for one key, and gives the broker what the data files
  // remember before the guard is built on it. It doesn't put the result into `accounts`; the
  // caller does, except for `detached`.
  function makeAccount(key: string): TradingAccount {
    const broker = new Mt5BridgeBroker(
      bridge,
      key,
      (...read) => noteRead(rt, key, ...read),
      (...kind) => noteKind(rt, key, ...kind),
    );
    // Undefined means that the book doesn't know. A plain false is knowledge as well and must
    // reach the broker, so this can't be a test for truth.
    const netting = book.isNetting(key);
    if (netting !== undefined) broker.wasNetting(netting);
    // The changed ticket numbers and the known tickets come from the audit log, so that they
    // outlive a restart of the program. Pairs marked `apart` are left out.
    for (const { first, now, apart } of stores.audit.owed.renumbered(key)) if (!apart) broker.renumbered(first, now);
    for (const order of stores.audit.knownTickets(key)) broker.opened(order);
    // The limits object given here is the one that `applyLimits` later overwrites in place, so it
    // must not be swapped for another. `dryRun` goes in as a value, which is why `setDryRun` has
    // to tell each guard, whereas the order magic and the rules are functions and stay current by
    // themselves.
    const guard = new TradeGuard(broker, limitsFor(risk, key), stores.audit, {
      magic: cfg.magicNumber,
      dryRun,
      orderMagic: () => orderMagic,
      rules,
      // This answers undefined while the terminal is away. The key below it stays the same whether
      // or not the terminal is connected.
      account: () => (bridge.isConnected(key) ? key : undefined),
      accountKey: key || undefined,
      accountLabel: () => book.get(key)?.alias ?? undefined,
      accountAmongOthers: () => book.noteName(key),
      limitsLeft() {
        const account = book.get(key);
        return account && limitsLeft(rt, account, book.list());
      },
      // Only accounts whose terminals are connected can be asked, and this account is left out.
      async holderElsewhere(ticket) {
        const others = rt.online().filter((other) => other.key !== key);
        return book.noteName((await holderOf(ticket, others))?.key);
      },
      teamCase: (ticket) =>
        stores.team.running().find((one) => one.account === key && holds(one, ticket))?.execution?.tickets,
      conditionalsOn: (symbol) =>
        stores.automations
          .list("conditional", { status: "pending", account: key })
          .filter(({ data }) => data.symbol === symbol)
          .map(({ id, data: { order, condition } }) => ({ id, order, condition })),
      // The id may belong to a row that is gone or to another kind of automation; both answer
      // false.
      isTakenBack(conditional) {
        const row = stores.automations.get(conditional);
        return row?.kind === "conditional" && isTakenBack(row);
      },
      wishes: (since) => ({
        preferences: stores.context
          .preferences(key)
          .filter(({ created_by, updated_at }) => created_by === "user" && updated_at > (since ?? ""))
          .map(({ text, updated_at }) => ({ text, at: updated_at })),
        notes: stores.context.wordsInNotes(key, since),
        mayBeReal: mayBeReal(book.get(key)),
      }),
      watchOf: (ticket) => stores.watches.ofTicket(key, ticket),
      pauseIfOlder: () => pauseIfOlder(rt, known(key)),
      dealsBetween: (since, until) => events.tradesBetween(since, until, key),
      onBundleProgress: hooks.onBundleProgress,
      onAiSends: hooks.onAiSends,
      onTurn: hooks.onTurn,
      onEnding: (tickets) => hooks.onEnding(key, tickets),
      // An outcome that is missing, or that failed with its fate still unknown, isn't passed on:
      // there is nothing definite to tell yet.
      onLookedFor(token) {
        const outcome = rt.outcomeOf(token);
        if (outcome && (outcome.ok || outcome.fate !== "unknown")) hooks.onLostKnown(token, outcome);
      },
      // The previews of all guards are told, not just this account's. After that a market order is
      // done with, since only an order that waits at the broker can be dropped later and needs to
      // be noted.
      onNewOrder(by, order) {
        const waiting = all().flatMap(({ guard }) => guard.previews.noteSent(by, order));
        for (const { token, alsoSent = [] } of waiting) hooks.onAlsoSent(token, alsoSent);
        if (order.about.type === "market" || !key) return;
        // It must be known as waiting even if the program is closed right away.
        asProgram(() => onAccount(known(key), () => lookForDropped(rt, known(key)))).catch((error) =>
          log(`a new waiting order could not be noted (${key}):`, errorText(error)),
        );
      },
      // The spread comes last, so a time that the trouble brings along wins over the one worked
      // out here.
      onTrouble: (trouble) => bridge.tellEvent(key, { time: bridge.brokerTimeAt(key, Date.now()), ...trouble }),
      // It must be a function: the first accounts are made before `isEnding` is initialised, and
      // reading it at that point would throw.
      isEnding: () => isEnding,
      log,
      lostMs: hooks.lostMs,
    });
    // Read now: as soon as its terminal is here, the book has new ones.
    return { key, broker, guard, readBefore: Date.parse(book.get(key)?.last?.at ?? "") || 0 };
  }

  const { activeAccount: lastActive = "", chosenAccount: lastChosen = lastActive } = hooks;
  // A key that doesn't fit the pattern leaves `login` undefined, and the block below is skipped.
  // That block has to come before the loop over the book, because accounts are made only for what
  // the book lists.
  const [, server, login] = ACCOUNT_KEY.exec(lastActive) ?? [];
  if (login && !book.get(lastActive)) {
    // The data file began anew. The user's choice stays, or the first terminal to connect would get their orders.
    book.seen(lastActive, login, server);
    numberAnew(cfg.storeDb);
  }
  for (const { key } of book.list()) accounts.set(key, makeAccount(key));
  // It stands outside the map, so a loop over `accounts` misses it while `all()` includes it.
  // `resolve` answers with it when no account is found, and `confirm` lets it speak for a token
  // that no guard remembers.
  const detached = makeAccount("");
  const all = () => [...accounts.values(), detached];

  const active = new ActiveAccount(bridge, {
    current: accounts.has(lastActive) ? lastActive : undefined,
    chosen: accounts.has(lastChosen) ? lastChosen : undefined,
    known: () => accounts.size,
    changed() {
      const { current, chosen } = active;
      log(`active account: ${current ?? "none"}${current === chosen ? "" : `, while ${chosen ?? "none"} is chosen`}`);
      hooks.onActiveChange(current, chosen);
    },
  });

  function known(account: string): TradingAccount {
    const found = accounts.get(account);
    if (!found) throw refuse("account_gone", { account });
    return found;
  }

  // Without a reference the active account wins, if there is one. Otherwise the choice is among
  // accounts that are both in the book and in the map, so the `known` below doesn't refuse what
  // was found. The caller gets an account object even when nothing fits.
  function resolve(reference?: string): TradingAccount {
    const current = !reference && active.current ? accounts.get(active.current) : undefined;
    if (current) return current;
    const inBook = book.list().filter(({ key }) => accounts.has(key));
    const found = resolveAccount(reference, inBook, (key) => bridge.isConnected(key), bridge);
    return found ? known(found.key) : detached;
  }

  /** Overwrites each guard's limits in place; previews that were made under other limits are void. */
  function applyLimits(): void {
    risk = loadRiskFile(cfg.riskFile);
    for (const { key, broker, guard } of all()) {
      // Limits are compared as text before and after, so a guard whose limits came out the same
      // keeps its previews and names when another account's limits are saved.
      const before = JSON.stringify(guard.limits);
      // `Object.assign` doesn't remove a key that the new limits lack, so an old `unseen` is
      // cleared first and comes back only if `limitsFor` sets it. `JSON.stringify` skips undefined
      // values, so the clearing alone doesn't count as a change.
      Object.assign(guard.limits, { unseen: undefined }, limitsFor(risk, key));
      if (JSON.stringify(guard.limits) === before) continue;
      guard.forgetPreviews();
      forgetNames(broker);
    }
  }

  let stopTimers = () => {};
  let isEnding = false;
  let expertsTold: Promise<unknown> = Promise.resolve();
  let toldMode: ExecutionMode = dryRun ? "DRY_RUN" : "LIVE";
  const rt: Runtime = {
    cfg,
    hooks,
    log,
    startedAt: Date.now(),
    bridge,
    accounts,
    account() {
      const { account } = theCall();
      if (!account) throw new NoCallError("the account");
      return account;
    },
    ...stores,
    teamDesk: new TeamDesk({
      team: stores.team,
      accounts,
      sendOff: hooks.teamSendOff,
      calledOff: (one) => rt.watchDesk.calledOff(one),
      onDeclined: (id) => rt.watchDesk.caseDeclined(id),
    }),
    watchDesk: new WatchDesk({
      watches: stores.watches,
      accounts,
      handOver: hooks.watchHandOver,
      onEvent: hooks.onWatchEvent,
      onChanged: hooks.onWatchesChanged,
      log,
    }),

    get mode() {
      return dryRun ? "DRY_RUN" : "LIVE";
    },
    canConfirm: (token) =>
      all().some(({ guard }) => {
        const preview = guard.has(token) && guard.previews.find(token);
        return preview && !guard.expired(preview);
      }),
    awaitsTurn: (token) => all().some(({ guard }) => guard.previews.find(token)?.awaitsTurn === true),
    isUnderWay: (token) => all().some(({ guard }) => guard.previews.isUnderWay(token)),
    // `hasLeft` has three values: the order is being sent now, it was confirmed earlier, or
    // neither. Being under way is asked first and wins.
    outcomeOf(token) {
      const hasLeft = rt.isUnderWay(token)
        ? "under way"
        : all().some(({ guard }) => guard.previews.wasConfirmed(token));
      return outcomeOf(stores.audit, token, hasLeft, (account) => book.noteName(account));
    },
    decline: (token, how) => all().some(({ guard }) => guard.decline(token, how)),
    // The token decides the account, whichever one is active. The guard that has it confirms
    // within a call on its account; if none has it, the request ends in a refusal that tells why
    // as far as is known.
    async confirm(token, clicked, shown) {
      const account = all().find(({ guard }) => guard.has(token));
      if (!account) {
        // A guard that once had the token explains best what became of it. Only when none
        // remembers it is the audit log asked whether it was sent before.
        const known = all().find(({ guard }) => guard.previews.remembers(token));
        // Whoever repeats it may not have noticed that the program was started anew.
        const sent = !known && sentBefore(stores.audit, token);
        const { guard } = known ?? detached;
        const refusal = sent ? new Refusal([sent], { spent: true }) : guard.previews.gone(token);
        const [row] = stores.audit.of(token);
        // The log tells nothing yet of what became of it.
        if (row && !rt.outcomeOf(token)) {
          const { action, symbol, request, account } = row;
          const detail = remarks("reasons", reasonsOf(refusal));
          guard.auditSafe("rejected", { token, action, symbol, request, detail, account });
        }
        throw refusal;
      }
      return onAccount(account, async () => {
        // Read before confirming, because the steps after it need the order and the request,
        // whatever confirming does to the stored preview.
        const preview = account.guard.previews.find(token);
        const confirm = () => account.guard.confirm(token, undefined, clicked, shown);
        // A watch notes by itself what came of its order.
        const ofWatch = rt.watchDesk.confirm(token, clicked);
        // If the watch desk takes the token, its promise is awaited and the guard's `confirm`
        // isn't called here, so the order isn't confirmed a second time.
        const answer = await (ofWatch ?? notedUntilSent(account.guard, preview, confirm));
        if (answer.executed && !ofWatch) await noteConfirmed(account.guard, token, preview, answer);
        const request = preview && "request" in preview ? preview.request : undefined;
        if (answer.executed && request?.action === "cancel") await rt.watchDesk.cancelled(account.key, request.ticket);
        // The answer is spread last, so its own fields win over the account and the order put in
        // here.
        return { account: account.key, ...(preview && { order: preview.order }), ...answer };
      });
    },

    get active() {
      return active.current;
    },
    get chosen() {
      return active.chosen;
    },
    // `known` refuses a key without an account before anything changes; undefined takes the choice
    // back.
    setActive(account) {
      active.choose(account === undefined ? undefined : known(account).key);
      rt.allShown = false;
    },
    noteUse: () => active.used(),
    onSteadyScreen: (work) => active.staysFor(work),
    allShown: false,
    detached,
    // A terminal can be connected while its account isn't in the map yet. The empty list drops it
    // instead of leaving a gap.
    online: () => bridge.accounts.flatMap((key) => accounts.get(key) ?? []),
    resolve,
    withAccount: (account, fn) => onAccount(known(account), fn),
    // Disarming comes before the deletion, while the account can still be found through `rt`. The
    // answer tells whether the map held it; the book and the choice forget the key in either case.
    forget(account) {
      if (bridge.isConnected(account)) throw refuse("account_connected", { account });
      if (accounts.has(account)) disarm(rt, account);
      const held = accounts.delete(account);
      book.forget(account);
      active.forget(account);
      return held;
    },

    riskFile: () => risk,
    // The file is written first and `applyLimits` reads it back, so the guards follow what the
    // file says. All guards are gone through, since a new default may reach accounts too.
    saveDefaultLimits(value) {
      const limits = saveLimits(cfg.riskFile, value);
      applyLimits();
      return limits;
    },
    saveAccountLimits(account, value) {
      const limits = saveAccountLimits(cfg.riskFile, account, value);
      applyLimits();
      return limits;
    },
    // Each guard has a copy of its own to be told. The variable serves `mode` and the accounts
    // that are made later.
    setDryRun(value) {
      dryRun = value;
      for (const { guard } of all()) guard.setDryRun(dryRun);
    },
    // The mode is noted at the beginning, so `toldMode` becomes the one that this telling set out
    // with, even if the switch is turned meanwhile. `expertsTold` gathers this and the earlier
    // tellings and doesn't reject, while the caller gets the promise that may.
    tellExperts() {
      const { mode } = rt;
      const telling = asProgram(() => tellExperts(rt)).finally(() => {
        toldMode = mode;
      });
      expertsTold = Promise.allSettled([expertsTold, telling]);
      return telling;
    },
    get expertsTold() {
      return expertsTold;
    },
    // Going live counts at once. After a switch from live to dry run this still answers LIVE until
    // a telling that began in dry run is over, because experts may still act by the old mode.
    get toldMode() {
      return rt.mode === "LIVE" ? "LIVE" : toldMode;
    },
    setOrderMagic(rule) {
      orderMagic = rule;
    },
    usdIdrRate: cfg.usdIdrRate,
    pauseFile,
    aiPause: () => pause,
    rules,
    setAiPause(paused, by = "user", reason) {
      // Pausing again hands over the time of the pause that already holds.
      pause = paused ? aiPause(by, reason, pause?.at) : undefined;
      // Only a pause of exactly one AI is tied to the talk and turn in which it was made. Lifting
      // the pause, or pausing otherwise, clears this.
      pausedIn = pause?.ais?.length === 1 ? { talk: talkOf(), turn: turnOf() } : undefined;
      if (pause?.by === "user") for (const { guard } of accounts.values()) guard.notePause();
      // The pause holds from now on, even if its file can't be written.
      hooks.onAiPause(pause);
      try {
        pauseFile.write(pause);
      } catch (error) {
        log("could not write the AI pause yet:", errorText(error));
      }
      return pause;
    },

    registerTools: (server) => registerTools(server, rt),
    // `tellUnsent` is set going before any terminal can connect, and isn't waited for. The timers
    // begin only once the bridge listens; if listening fails, they don't start.
    async start() {
      void asProgram(() => tellUnsent(rt));
      await bridge.listen();
      asProgram(() => endCutShort(rt));
      stopTimers = startTimers(rt);
    },
    async stop() {
      stopTimers();
      active.stop();
      // From here on they send by themselves.
      isEnding = true;
      // The experts must be told while the bridge is still open, so closing it comes last. The
      // second wait is for tellings that began earlier and are still running.
      await rt.tellExperts();
      await expertsTold;
      stores.audit.outgoing.keep();
      await bridge.close();
    },
  };

  noteStart(rt);

  bridge.on("connected", (info, account) => log(`EA connected (${account}):`, JSON.stringify(info)));
  bridge.on("disconnected", (account) => log(`EA disconnected (${account})`));
  bridge.on("event", (event) => log("EA event:", JSON.stringify(event)));
  bridge.on("log", (text) => log(text));
  bridge.on("error", (error) => log("bridge error:", errorText(error)));

  bridge.on("quote", (quote, account) => accounts.get(account)?.guard.notePrice(quote));

  // Each step has a listener of its own: if one fails, the bridge goes on with the next.
  // These two come before the book has the account as seen: they ask since when that was away.
  bridge.on("connected", (_, account) => noteExpert(rt, account));
  bridge.on("turned_away", (account, expert) => noteTurnedAway(rt, account, expert));
  /** Until all that was made since then has been read. */
  const seen = new Map<string, string | undefined>();
  // A time that is still held wins over the book's. If a terminal was last seen at 10:00, connects
  // at 12:00, drops before its deals are read and returns at 12:05, reading still starts from
  // 10:00 and the gap isn't lost.
  bridge.on("connected", (_, account) => seen.set(account, seen.get(account) ?? book.get(account)?.last_seen));
  // A known account keeps its broker and guard across a reconnect and just forgets the symbol
  // names. A new one is put into the map here, ahead of the listeners below that look for it.
  // `makeAccount` must run before `book.seen`, as it reads the time of the last figures from the
  // book.
  bridge.on("connected", ({ login, server }, account) => {
    eaCondsReset(account);
    const known = accounts.get(account);
    if (known) forgetNames(known.broker);
    else accounts.set(account, makeAccount(account));
    book.seen(account, login, server);
  });
  bridge.on("disconnected", (account) => book.left(account));
  bridge.on("connected", (_, account) => claimOldRows(rt, account));
  bridge.on("connected", (_, account) => active.connected(account));
  bridge.on("connected", (_, account) => void meetAccount(rt, account));
  bridge.on("connected", (_, account) => {
    // Both are taken at once, since by the time the stops are put right the later round may have
    // removed the entry from `seen`.
    const [heard, since] = [bridge.brokerTime(account), seen.get(account)];
    // What may move a stop doesn't wait for the long list of deals.
    void putOutdatedRight(rt, account).then(() => {
      void recoverDeals(rt, account, heard, since);
      void recoverAlerts(rt, account, heard, since);
    });
  });
  // A terminal that has just started finds its broker some heartbeats later, and may move a stop from then on.
  bridge.on("heartbeat", (_, account) => void putOutdatedRight(rt, account));
  // Again a moment later: a terminal that has just started, or found its broker again, is still fetching its deals, and
  // doesn't tell by itself what happened meanwhile.
  const cut = [
    tellCutGrids,
    tellCutBrackets,
    tellCutOrders,
    tellCutChanges,
    tellCutCloses,
    tellCutRequests,
    tellRemovedConditionals,
    tellOlderData,
  ];
  const lookForOthers = async ({ accounts }: Runtime, key: string) => {
    const known = accounts.get(key);
    if (known?.broker.ready) await followLost(known.guard);
  };
  const putRight = (rt: Runtime, key: string) => putOutdatedRight(rt, key, true);
  const settled = [recordEquity, ...cut, putRight, tellLostRules, settleLostAnswers, lookForOthers];
  // Starts the second round after a pause. `steps` is a function so that the work begins when the
  // timer fires, and within a call on the account. The steps start in order but don't wait for one
  // another. The timer is unreferenced and so doesn't keep the process alive.
  const onceSettled = (account: string, heard: number | null) => {
    const readDeals = async () => {
      // The time is forgotten only when the reading succeeded. Otherwise the next round or
      // connection begins from the same point again.
      if (await recoverDeals(rt, account, heard, seen.get(account))) seen.delete(account);
    };
    const steps = () => [
      lookForOlderData(rt, account, seen.get(account)),
      readDeals(),
      ...settled.map((step) => step(rt, account)),
    ];
    setTimeout(
      () => asProgram(() => Promise.all(steps()), accounts.get(account)),
      hooks.settledMs ?? SETTLED_MS,
    ).unref();
  };
  bridge.on("connected", (_, account) => onceSettled(account, bridge.brokerTime(account)));
  /** The broker's time when each terminal lost it. */
  const cutOff = new Map<string, number | null>();
  // With the broker lost at 1000 and a next heartbeat at 1010, the first time stays in `cutOff`
  // and `readCutOff` runs once. When the broker is back, the entry is removed and the settled
  // round starts with 1000. If the first time was null, a later heartbeat fills it in.
  bridge.on("heartbeat", (time, account) => {
    const since = cutOff.get(account);
    if (bridge.brokerUp(account) === false) {
      if (!cutOff.has(account)) void readCutOff(rt, account);
      cutOff.set(account, since ?? time);
    } else if (cutOff.delete(account)) onceSettled(account, since ?? null);
  });
  // The terminal may be closed before the next round, and until it is back its last figures tell what it holds.
  const traded = new Set<string>();
  // The first deal starts the timer and those that follow within it are covered by the same
  // reading. The account is taken out before the figures are read, so a deal that comes during the
  // reading starts a new one.
  const afterDeals = (account: string) => {
    if (traded.has(account)) return;
    traded.add(account);
    setTimeout(() => {
      traded.delete(account);
      void keepFigures(rt, account);
    }, TRADED_MS).unref();
  };
  // A `cond` event ends here and isn't stored. A deal or a basket sets off its own work first and
  // then goes on to be stored like the rest.
  bridge.on("event", (event, account) => {
    if (event.event === "cond") return eaCondDone(account, event);
    if (event.event === "deal") {
      afterDeals(account);
      if (bridge.isConnected(account)) void asProgram(() => afterDeal(rt), accounts.get(account));
    }
    const guard = accounts.get(account)?.guard;
    if (event.event === "basket" && guard) {
      // It may have happened while nobody was there to hear it.
      const now = bridge.brokerTimeAt(account, Date.now());
      // Two broker times are subtracted, so a difference between the broker's clock and the
      // computer's drops out. With now 5000 and an event at 4990, the grid ended 10 seconds, or
      // 10,000 ms, before `Date.now()`. A missing time counts as just now, and one that lies ahead
      // is cut to 0.
      const ago = now && event.time ? Math.max(0, now - event.time) : 0;
      endAtTarget(guard, Number(event.id), Date.now() - ago * 1000);
    }
    try {
      // It has done its work: a new terminal doesn't get it again.
      if (event.event === "alert") rt.audit.rules.drop(account, { action: "alert", id: Number(event.id) });
      // Without a guard the event goes on unmarked. The marking comes before the check for closes
      // of others and before storing, as both use its result.
      const told = guard?.closes.marked(event, guard.now(), guard.broker.knownNetting()) ?? event;
      if (isCloseOfOthers(told)) hooks.onEnding(account, [Number(told.position_id)]);
      events.addPushed(withFirstTicket(rt.audit, withGridName(rt.audit, told, account), account), account);
    } catch (error) {
      log("could not store event:", errorText(error));
    }
  });
  return rt;
}
