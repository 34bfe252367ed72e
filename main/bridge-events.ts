import type { Runtime } from "../core/runtime.ts";
import { t } from "../shared/i18n/t.ts";
import type { QuoteEvent } from "../shared/status.ts";
import { alertText, type NoteAccount, type Notifier } from "./notices/notifier.ts";
import type { Unseen } from "./notices/unseen.ts";
import type { Push } from "./page/push.ts";
import type { Quotes } from "./quotes.ts";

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
    // If this fails, the account's last snapshot tells the currency.
    learnCurrency(account).catch(() => {});
    unseen.connected(account);
    pushStatus();
  });
  bridge.on("disconnected", (account) => {
    notifier.disconnected(who(account));
    pushStatus();
  });
  bridge.on("rejected", ({ reason, code, login, server }) => {
    log("EA rejected:", reason, `(login ${login || "?"})`);
    unseen.conflicting({ code, login, server, at: Date.now() });
    pushStatus();
  });
  bridge.on("taking_turns", ({ login, server }) => {
    unseen.conflicting({ code: "taking_turns", login, server, at: Date.now() });
    pushStatus();
  });
  bridge.on("heartbeat", pushHeartbeat);
}
