import type { Runtime } from "../core/runtime.ts";
import { t } from "../shared/i18n/t.ts";
import type { AccountConflict, QuoteEvent, UnseenAlert } from "../shared/status.ts";
import type { Push } from "./ipc/frame.ts";
import { alertText, type NoteAccount, type Notifier } from "./notifier.ts";
import type { Quotes } from "./quotes.ts";

const MAX_UNSEEN = 20;

/** What the experts told and the user hasn't seen yet. */
export class Unseen {
  readonly #push: Push;
  #alerts: UnseenAlert[] = [];
  /** The last expert that found every account slot taken. */
  conflict: AccountConflict | undefined;

  constructor(push: Push) {
    this.#push = push;
  }

  get alerts(): UnseenAlert[] {
    return this.#alerts;
  }

  add(text: string, at = Date.now()): void {
    this.#keep([...this.#alerts, { text, at }].slice(-MAX_UNSEEN));
  }

  clear(): void {
    this.#keep([]);
  }

  #keep(alerts: UnseenAlert[]): void {
    this.#alerts = alerts;
    this.#push("onAlertsUnseen", alerts);
  }
}

interface BridgeEventsHooks {
  notifier: Pick<Notifier, "event" | "connected" | "disconnected">;
  unseen: Unseen;
  quotes: Pick<Quotes, "connected">;
  push: Push;
  pushStatus: () => void;
  /** A sign of life only: the status' figures of age change. */
  pushHeartbeat: () => void;
  log: (...parts: unknown[]) => void;
}

/** Carries what the experts tell to the desktop notes and the window. */
export function followBridge(rt: Runtime, hooks: BridgeEventsHooks): void {
  const { notifier, unseen, quotes, push, pushStatus, pushHeartbeat, log } = hooks;
  const { bridge, book } = rt;
  const currencies = new Map<string, string>();

  const who = (key: string): NoteAccount => {
    const known = book.get(key);
    const label = known?.alias || known?.login || key.slice(key.lastIndexOf(":") + 1) || key;
    return { key, label, currency: known?.last?.currency ?? currencies.get(key) ?? "" };
  };
  const learnCurrency = async (account: string) => {
    const info = await rt.accounts.get(account)?.broker.getAccount();
    if (info) currencies.set(account, info.currency);
  };

  bridge.on("event", (event, account) => {
    const whose = who(account);
    notifier.event(event, whose);
    if (event.event !== "alert") return;
    unseen.add(t("{text} Akun {label}.", { text: alertText(event), label: whose.label }));
  });
  bridge.on("quote", (quote, account) => {
    if (account === rt.active) push("onQuote", quote as unknown as QuoteEvent);
  });
  bridge.on("connected", (_, account) => {
    quotes.connected(account);
    notifier.connected(who(account));
    // Its last snapshot tells the currency when this doesn't.
    learnCurrency(account).catch(() => {});
    const { conflict } = unseen;
    if (conflict && `${conflict.server}:${conflict.login}` === account) unseen.conflict = undefined;
    pushStatus();
  });
  bridge.on("disconnected", (account) => {
    notifier.disconnected(who(account));
    pushStatus();
  });
  bridge.on("rejected", ({ reason, login, server }) => {
    log("EA rejected:", reason, `(login ${login || "?"})`);
    unseen.conflict = { login, server, at: Date.now() };
    pushStatus();
  });
  bridge.on("heartbeat", pushHeartbeat);
}
