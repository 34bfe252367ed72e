import { z } from "zod";
import { recordAppAlert } from "../../core/accounts/recording.ts";
import { keepWanted } from "../../core/automation/blocked.ts";
import { alertLogRecord } from "../../shared/app-alerts.ts";
import { CH } from "../../shared/channels.ts";
import { t } from "../../shared/i18n/t.ts";
import { failed } from "../../shared/result.ts";
import type { TelegramStoreStatus } from "../../shared/telegram.ts";
import { AI_ACTOR } from "../../shared/ui-control.ts";
import type { Program } from "../program.ts";
import { applySettings, settingsOf, settingsView } from "../settings/in-force.ts";
import { accountSummary } from "../status.ts";
import { callerOf } from "./by-click.ts";
import { attempt, type Ipc } from "./ipc.ts";

/** Brokers put blanks and signs of all kinds into their names ("Volatility 75 Index", "EURUSD+"): any text may be one. */
const MAX_SYMBOL = 64;

const DESKTOP_NOTE = z.object({
  title: z.string(),
  body: z.string(),
  route: z.string(),
  account: z.string().optional(),
  tag: z.string().optional(),
});

const NO_BOT: TelegramStoreStatus = { present: false, last4: null, chatId: null, encryption: false };

const isText = (value: unknown, longest: number): value is string =>
  typeof value === "string" && value.length <= longest;

export function registerAppIpc(ipc: Ipc, shell: Program): void {
  const { ai, status, updates, unseen, quotes, asking, offers, quit } = shell;
  /** Not offered to users yet. */
  const telegramSoon = !shell.switches.telegram;
  const telegram = () => shell.service("telegram").catch(() => undefined);

  let seen = false;
  ipc.handle(CH.statusGet, () => {
    if (!seen) {
      seen = true;
      shell.log("renderer ready");
      shell.emit("ready");
    }
    return status.status();
  });
  ipc.handle(CH.accountSummary, () => attempt(async () => accountSummary(await shell.service("runtime"))));
  ipc.handle(CH.settingsGet, () => settingsView(shell));
  ipc.handle(CH.settingsSave, (patch, actor) =>
    attempt(async () => {
      const view = ai.followSettings(AI_ACTOR.nullish().parse(actor), () => applySettings(shell, patch));
      await shell.services.runtime?.expertsTold;
      return view;
    }),
  );
  ipc.handle(CH.appRelaunch, () => quit.relaunch());

  ipc.handle(CH.quoteWatch, (symbol) => quotes.watch(isText(symbol, MAX_SYMBOL) && symbol ? symbol : null));
  ipc.handle(CH.alertsUnseen, () => unseen.alerts);
  ipc.handle(CH.alertsSeen, () => unseen.clear());
  ipc.handle(CH.droppedSeen, (tickets) => {
    if (Array.isArray(tickets)) shell.services.runtime?.waitingOrders.told(tickets.filter(Number.isSafeInteger));
    status.push();
  });
  ipc.handle(CH.keepConditionals, (ids) =>
    attempt(async () => {
      keepWanted(await shell.service("runtime"), z.array(z.int()).parse(ids));
      return true as const;
    }),
  );
  ipc.handle(CH.unsureKnown, (token) => {
    const outcome = shell.services.runtime?.outcomeOf(String(token));
    return outcome && (outcome.ok || outcome.fate !== "unknown") ? outcome : undefined;
  });
  ipc.on(CH.hearsRequests, () => asking.heard());
  ipc.on(CH.loadAnew, () => shell.window.reload());
  ipc.on(CH.alertsReply, (id, reply) => asking.reply(id, reply));
  ipc.on(CH.alertFired, (account, fired) => {
    const rt = shell.services.runtime;
    if (rt) void recordAppAlert(rt, String(account), alertLogRecord.parse(fired));
  });
  ipc.on(CH.desktopNote, (note) => {
    if (settingsOf(shell).notifications) shell.showNote(DESKTOP_NOTE.parse(note));
  });
  ipc.on(CH.alertsOwed, (owed) => {
    shell.alertsOwed = owed === true;
  });
  ipc.handle(CH.slipWaiting, () => offers.waiting);
  ipc.handle(CH.slipDecline, (token, how) => {
    const notMeant = (["replaced", "unread", "cut", "paused", "gone", "over"] as const).find((one) => one === how);
    return shell.services.runtime?.decline(String(token), notMeant) ?? false;
  });
  ipc.on(CH.slipClosed, (token) => offers.closed(token));
  ipc.on(CH.slipAside, (token) => offers.putAside(token));
  ipc.on(CH.slipRead, (token) => {
    for (const { guard } of shell.services.runtime?.accounts.values() ?? []) guard.unsure.read(String(token));
  });

  ipc.on(CH.slipShown, (token) => {
    // A page that works at full speed takes itself for visible.
    if (shell.window.ready?.minimized || shell.window.power.screenLocked) return;
    for (const { guard } of shell.services.runtime?.accounts.values() ?? []) guard.slipShown(String(token));
  });
  ipc.on(CH.declinedToAi, (actor, symbols, closes) => {
    const tickets = z.array(z.number()).optional().parse(closes);
    const closing = tickets && ({ does: "end", tickets } as const);
    const deed = { symbols: z.array(z.string()).parse(symbols), risky: !closing, ...closing };
    shell.services.runtime?.detached.guard.declined.add(callerOf(AI_ACTOR.parse(actor)), deed);
  });

  ipc.handle(CH.telegramStatus, async () => ({
    ...((await telegram())?.status() ?? NO_BOT),
    soon: telegramSoon,
  }));
  ipc.handle(CH.telegramSave, async (token, chatId) => {
    if (telegramSoon) return failed(t("Telegram segera hadir; belum tersedia di versi ini."));
    const store = await telegram();
    if (!store || !isText(token, 200) || !isText(chatId, 64)) {
      return failed(t("Token atau chat ID tidak dikenali."));
    }
    return store.save(token, chatId);
  });
  ipc.handle(CH.telegramRemove, async () => (await telegram())?.remove() ?? NO_BOT);
  ipc.handle(CH.telegramSend, async (text) => {
    if (telegramSoon) return { ok: true };
    const store = await telegram();
    if (!store || !isText(text, 4000) || text.trim() === "") {
      return failed(t("Pesan Telegram tidak bisa dikirim."));
    }
    return store.send(text);
  });

  ipc.handle(CH.aiActivity, () => ({ ok: true, data: shell.ai.activity() }));

  ipc.handle(CH.updateGet, () => updates.state);
  ipc.handle(CH.updateCheck, () => updates.check());
}
