/*
 * Answers the window's requests about accounts: their risk limits, names, colours, which one is
 * active, and forgetting them. Requests that need an answer wait for the runtime and go through
 * attempt, and those naming an account are checked by onAccount first. One-way messages about
 * closes, waiting clicks and refused orders take the runtime as it is now and are dropped if the
 * account is unknown. Changes that show in the window end with a push of the status.
 */
import { z } from "zod";
import { lastingName } from "../../core/call/call.ts";
import { noteCloses } from "../../core/risk/cut-closes.ts";
import type { Runtime } from "../../core/runtime.ts";
import { CH } from "../../shared/channels.ts";
import { t } from "../../shared/i18n/t.ts";
import { recordOf } from "../../shared/is-record.ts";
import { CLICK_NOTE, WAITING_CLICK } from "../../shared/orders.ts";
import type { AccountRisk } from "../../shared/risk.ts";
import { AI_ACTOR } from "../../shared/ui-control.ts";
import { applySettings, settingsOf } from "../settings/in-force.ts";
import type { Shell } from "../shell.ts";
import { callerOf } from "./by-click.ts";
import { attempt, type Ipc } from "./ipc.ts";

export function registerAccountsIpc(ipc: Ipc, shell: Shell): void {
  const { status, log } = shell;

  /** Runs the work on a known account's key. */
  const onAccount = <T>(key: unknown, work: (rt: Runtime, account: string) => T | Promise<T>) =>
    attempt(async () => {
      const rt = await shell.service("runtime");
      // The key comes from the window and may be anything. Past this line it is a string that the
      // runtime knows, which riskOf relies on when it takes the account without a check.
      if (typeof key !== "string" || !rt.accounts.has(key)) throw new Error(t("Akun tidak dikenal."));
      return work(rt, key);
    });

  // Sets the account's own limits beside the default and those its guard holds now. The guard's
  // are spread into a new object, so that the answer is not the guard's own.
  const riskOf = (rt: Runtime, account: string): AccountRisk => ({
    override: rt.riskFile().accounts[account] ?? {},
    usual: rt.riskFile().default,
    effective: { ...rt.accounts.get(account)!.guard.limits },
  });

  ipc.handle(CH.journalTags, () => attempt(async () => (await shell.service("runtime")).journal.tags()));
  ipc.handle(CH.riskGet, () => attempt(async () => (await shell.service("runtime")).riskFile().default));
  ipc.handle(CH.riskSave, (limits) =>
    attempt(async () => {
      const rt = await shell.service("runtime");
      const saved = rt.saveDefaultLimits(limits);
      log("risk limits saved and applied", JSON.stringify(saved));
      // The experts are told after the save, so they can't hear of limits that failed to be
      // stored.
      await rt.tellExperts();
      return saved;
    }),
  );
  ipc.handle(CH.riskAccountGet, (key) => onAccount(key, riskOf));
  ipc.handle(CH.riskAccountSave, (key, own) =>
    onAccount(key, async (rt, account) => {
      rt.saveAccountLimits(account, own);
      // Read back from the file's data instead of taken from the message, so the log shows what
      // was kept. Null means the account has no limits of its own.
      const stored = rt.riskFile().accounts[account] ?? null;
      log("account risk limits saved and applied", JSON.stringify({ account, own: stored }));
      status.push();
      await rt.tellExperts();
      return riskOf(rt, account);
    }),
  );

  ipc.on(CH.closing, (key, press, tickets) => {
    const account = shell.services.runtime?.accounts.get(String(key));
    // While the program ends, the window only hears that nothing can be sent: the next start looks what was closed.
    if (!account || shell.quit.stopping) return;
    // The tickets are parsed before noteCloses is called. A list with anything but numbers throws,
    // and then no close is noted.
    noteCloses(account.guard, String(press), z.array(z.number()).parse(tickets));
  });

  ipc.on(CH.clicksWait, (key, note, clicks, since) => {
    const account = shell.services.runtime?.accounts.get(String(key));
    // While the program ends, the window only hears that nothing can be sent: what it drops by that was never sent.
    if (!account || shell.quit.stopping) return;
    // A start time that is not a number is left out and does not spoil the note.
    const begun = typeof since === "number" ? since : undefined;
    shell.clicks.note(account, CLICK_NOTE.parse(note), WAITING_CLICK.array().parse(clicks), begun);
  });

  ipc.on(CH.orderRefused, (key, symbol, why, actor) => {
    const guard = shell.services.runtime?.accounts.get(String(key))?.guard;
    // An unknown account has no guard and stops here as well, since undefined is not LIVE.
    if (guard?.mode !== "LIVE" || !Array.isArray(why)) return;
    // The window may send null for no actor, which the optional schema would refuse, so it becomes
    // undefined. The trouble is then told without an AI's name.
    const clicker = AI_ACTOR.optional().parse(actor ?? undefined);
    const ai = clicker && lastingName(callerOf(clicker));
    guard.opts.onTrouble?.({ event: "refused", symbol: String(symbol), why, ai });
  });

  ipc.handle(CH.accountActive, (key) =>
    onAccount(key, (rt, account) => {
      rt.setActive(account);
      status.push();
      return true as const;
    }),
  );
  ipc.handle(CH.accountsAllShown, (shown) =>
    attempt(async () => {
      // Anything but true counts as false.
      (await shell.service("runtime")).allShown = shown === true;
      return true as const;
    }),
  );
  ipc.handle(CH.accountUpdate, async (key, patch) => {
    const answer = await onAccount(key, ({ book }, account) => {
      // A field left undefined stays as it is. A null alias is passed on to the book, but a null
      // colour is skipped.
      const { alias, color } = recordOf(patch);
      if (alias !== undefined) {
        if (alias !== null && typeof alias !== "string") throw new Error(t("Nama akun harus berupa teks."));
        book.setAlias(account, alias);
      }
      if (color !== undefined && color !== null) book.setColor(account, color as number);
      return true as const;
    });
    status.push();
    return answer;
  });
  ipc.handle(CH.accountForget, (key) =>
    onAccount(key, (rt, account) => {
      const { team } = settingsOf(shell);
      // Should it ever return, the team sends nothing there until its user allows it anew.
      if (team.sendAccounts.includes(account)) {
        // With A and B allowed, forgetting A stores only B. An account that is not in the list
        // causes no write of the settings.
        const sendAccounts = team.sendAccounts.filter((one) => one !== account);
        applySettings(shell, { team: { ...team, sendAccounts } });
      }
      // Comes after the settings, so that if saving them throws, the account is still known and
      // can be forgotten again.
      rt.forget(account);
      log(`account forgotten: ${account}`);
      status.push();
      return true as const;
    }),
  );
}
