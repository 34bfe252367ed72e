/*
 * Listens to the bridge's events and passes them on as desktop notes, window alerts, conflicts and
 * status pushes. Most go straight through, but closed trades and grids at their target wait first,
 * because the broker's history knows their true result only a little later. Closings are also
 * gathered per account, so that one stroke makes one note. If the history stays silent, what the
 * expert told is used instead.
 */
import { setTimeout as sleep } from "node:timers/promises";
import { spokenName } from "../core/accounts/book.ts";
import type { EaEvent } from "../core/bridge/records.ts";
import { closesOfEvents } from "../core/broker/net-results.ts";
import { gridHistory } from "../core/risk/bundles/grid-history.ts";
import { withGridName, withResult } from "../core/risk/bundles/grid-result.ts";
import type { Runtime } from "../core/runtime.ts";
import { t } from "../shared/i18n/t.ts";
import { alertText, closedBy, type NoteAccount, type Notifier } from "./notices/notifier.ts";
import type { Unseen } from "./notices/unseen.ts";
import type { Push } from "./page/push.ts";
import type { Quotes } from "./quotes.ts";

interface BridgeEventsHooks {
  notifier: Pick<Notifier, "event" | "closed" | "connected" | "disconnected">;
  unseen: Unseen;
  quotes: Pick<Quotes, "connected">;
  push: Push;
  pushStatus: () => void;
  /** A sign of life only: the status' figures of age change. */
  pushHeartbeat: () => void;
  log: (...parts: unknown[]) => void;
}

/**
 * Counted from an account's first closing: those that follow within this time join its note, later
 * ones start another.
 */
const STROKE_MS = 300;
/** The broker's history has a closed trade a little later than the expert tells of it. */
const HISTORY_AFTER_MS = [200, 1500];
/** What the expert has left of a grid at its target is closed a moment after the rest. */
const REST_AFTER_MS = 3000;

/** The expert tells what the price made of a trade: what it brought, with swap and costs, stands in the history. */
async function withCosts(rt: Runtime, deals: readonly EaEvent[], account: string): Promise<EaEvent[]> {
  // Stands if the account is gone before the first look at the history.
  let told = [...deals];
  for (const ms of HISTORY_AFTER_MS) {
    // Without a ref the timer doesn't keep the process alive, so a quit need not wait for a note.
    await sleep(ms, undefined, { ref: false });
    const known = rt.accounts.get(account);
    if (!known) break;
    const closes = await closesOfEvents(
      known.broker,
      deals.map((data) => ({ kind: "deal", data })),
    );
    // Built from the expert's deals again at each look, so a deal that the history lacks keeps the
    // expert's profit while the others get their net result.
    told = deals.map((deal) => ({ ...deal, profit: closes.get(deal.deal)?.net ?? deal.profit }));
    // A single missing deal is reason enough for the second look, after which the note goes out
    // with what there is.
    if (deals.every(({ deal }) => closes.get(deal)?.net !== undefined)) break;
  }
  return told;
}

/**
 * Looks up to three times, after 200, 1500 and 3000 ms more, 4.7 seconds in all, and stops as soon
 * as the grid's result is known. Otherwise the event is returned without it.
 */
async function withGridResult(rt: Runtime, event: EaEvent, account: string): Promise<EaEvent> {
  let told = event;
  for (const ms of [...HISTORY_AFTER_MS, REST_AFTER_MS]) {
    await sleep(ms, undefined, { ref: false });
    const known = rt.accounts.get(account);
    if (!known) break;
    told = withResult(event, await gridHistory(rt.audit, known, [event.id]));
    if (told.grid_result !== undefined) break;
  }
  return told;
}

/** Carries what the experts tell to the desktop notes and the window. */
export function followBridge(rt: Runtime, hooks: BridgeEventsHooks): void {
  const { notifier, unseen, quotes, push, pushStatus, pushHeartbeat, log } = hooks;
  const { bridge, book } = rt;

  const who = (key: string): NoteAccount => {
    const known = book.get(key);
    // An account not in the book is named by what follows the last colon of its key: "Server:7"
    // gives "7". A key without a colon, or with nothing after it, is used whole.
    const label = known ? spokenName(known, book.list()) : key.slice(key.lastIndexOf(":") + 1) || key;
    const currency = known?.last?.currency ?? "";
    const clock = bridge.brokerClock(key);
    // The clock's last reading is carried forward by the time passed since: readAt is in
    // milliseconds, the broker's time in seconds. It stays undefined without a reading.
    return { key, label, currency, brokerTime: clock && clock.time + (Date.now() - clock.readAt) / 1000 };
  };

  /** What an account's broker closes at one stroke, or has closed while nobody heard of it. */
  const closings = new Map<string, EaEvent[]>();
  const tellClosed = (event: EaEvent, whose: NoteAccount) => {
    const known = closings.get(whose.key);
    if (known) {
      // Joins the array that the waiting tell() holds, so no further timer is needed.
      known.push(event);
      return;
    }
    const deals = [event];
    closings.set(whose.key, deals);
    const tell = async () => {
      await sleep(STROKE_MS, undefined, { ref: false });
      // Must come before the wait for the history: a deal pushed after that could be missing from
      // the note, whereas now it starts a new one.
      closings.delete(whose.key);
      notifier.closed(await withCosts(rt, deals, whose.key), whose);
    };
    void tell();
  };

  bridge.on("event", (event, account) => {
    const whose = who(account);
    if (closedBy(event)) tellClosed(event, whose);
    else if (event.event === "basket") {
      // Worked out on arrival, before the waits below.
      const isEarly = rt.audit.owed.reachedGrids(account).some(({ id, tickets }) => id === event.id && !tickets);
      const reached = { ...event, early: isEarly };
      // If the history can't be read, the catch lets the note go out all the same, without the
      // grid's result.
      void withGridResult(rt, reached, account)
        .catch(() => reached)
        .then((told) => notifier.event(withGridName(rt.audit, told, account), whose));
    } else notifier.event(event, whose);
    // Alerts have had their desktop note above and are also kept for the window.
    if (event.event !== "alert") return;
    const text = t("{text} Akun {label}.", { text: alertText(event, whose.currency), label: whose.label });
    const level = Number(event.threshold);
    // The price is added only for alerts with a symbol: without one, the threshold is no price
    // level.
    unseen.add({ text, ...(event.symbol ? { price: { level, account: whose.key } } : {}) });
  });
  bridge.on("quote", (quote, account) => {
    // Quotes of other accounts are dropped, since the window shows the active one.
    if (account === rt.active) push("onQuote", quote);
  });
  bridge.on("connected", (_, account) => {
    quotes.connected(account);
    notifier.connected(who(account));
    unseen.connected(account);
    pushStatus();
  });
  bridge.on("disconnected", (account) => {
    notifier.disconnected(who(account));
    pushStatus();
  });
  bridge.on("rejected", ({ reason, code, login, server }) => {
    log("EA rejected:", reason, `(login ${login || "?"})`);
    // Recorded before the status is pushed, so that the push can already show the conflict.
    unseen.conflicting({ code, login, server, at: Date.now() });
    pushStatus();
  });
  bridge.on("taking_turns", ({ login, server }) => {
    unseen.conflicting({ code: "taking_turns", login, server, at: Date.now() });
    pushStatus();
  });
  bridge.on("heartbeat", (_, account) => {
    // Only a plain false counts as a lost broker; an unknown state is treated as connected.
    if (bridge.brokerUp(account) === false) notifier.disconnected(who(account), "broker");
    else notifier.connected(who(account), "broker");
    pushHeartbeat();
  });
}
