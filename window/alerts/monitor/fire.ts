import { eaAlertTag } from "../../../shared/alert-kinds.ts";
import { t } from "../../../shared/i18n/t.ts";
import { isFor } from "../../../shared/refusals/refusals.ts";
import { failed } from "../../../shared/result.ts";
import { MAX_TEAM_REQUEST } from "../../../shared/team.ts";
import { accountName } from "../../account/account.ts";
import { hidesAccountNumbers } from "../../account/hidden-numbers.ts";
import { windowApi } from "../../base/api.ts";
import { asActor } from "../../base/data/actor.ts";
import { callTool } from "../../base/data/call-tool.ts";
import { localMoment } from "../../base/format.ts";
import { joined } from "../../base/joined.ts";
import { currentAccountKey } from "../../base/state/account-key.ts";
import { type AlertLogEntry, type AlertNotify, newAlertId, type PriceAlert } from "../records.ts";
import { logToolRecord } from "../requests/tool-records.ts";
import { alertLog, noteSpent, patchAlert, saveAlertLog } from "../store.ts";
import { alertTitle, unseenText, withSymbol } from "../texts.ts";
import { teamAccountUnknownText, withoutTeam } from "../words.ts";
import { closeAlertToast, retellAlertToast, showAlertToast, soundAlert } from "./toasts.ts";

/** Longer than the main process waits for a broken line before it refuses a case. */
const OPENING_MS = 15 * 60_000;

/** The log's entries that this page sees to. */
const inHand = new Set<string>();

interface Fired extends Pick<AlertLogEntry, "alert" | "name" | "symbol" | "account" | "text" | "price"> {
  notify: AlertNotify;
  /** When it happened, unless that is now. */
  at?: number;
  /** What tells that it happened a while ago. */
  late?: string;
  /** The prices that it watches, if it goes by the price alone. */
  levels?: number[];
  /** The number of its copy at the account's expert, which tells of the same. */
  copy?: number;
  /** The last team case that it has opened, and since when its condition has gone on holding. */
  earlier?: { case: number; since: number };
}

/** The title of a notice outside of the window. It names the account where several are known. */
async function titleOn(account: string | undefined, name: string): Promise<string> {
  const { accounts } = await windowApi.getStatus();
  const whose = accounts.length > 1 ? accounts.find(({ key }) => key === account) : undefined;
  return whose ? `${name} (${accountName(whose, hidesAccountNumbers())})` : name;
}

/** Tells that an alert may have missed what it waits for. That is no firing: it rings with no sound, and wakes no AI. */
export async function tellUnseen(alert: PriceAlert): Promise<void> {
  const { id, notify } = alert;
  const account = alert.account ?? currentAccountKey();
  const [name, text] = [withSymbol(alert, alertTitle(alert)), unseenText(alert) ?? ""];
  const tag = `unseen ${id}`;
  closeAlertToast(tag);
  showAlertToast({ id: tag, title: name, account, text, sound: "", seconds: 0, stays: true });
  const title = await titleOn(account, name).catch(() => name);
  if (notify.system) windowApi.desktopNote({ title, body: text, route: "alert", account, tag });
}

function patchEntry(id: string, fields: Partial<AlertLogEntry>): void {
  saveAlertLog(alertLog.get().map((entry) => (entry.id === id ? { ...entry, ...fields } : entry)));
}

/** Logs a firing and tells it in every way that the alert asks for. A way that fails leaves a note in the log. */
export async function fireAlert({
  notify,
  at = Date.now(),
  late,
  levels,
  copy,
  earlier,
  ...told
}: Fired): Promise<void> {
  const { name, symbol, account } = told;
  // The name is shown above the text, and often says the same.
  const withMore = (more: string) => joined("\n", told.text !== name && told.text, late, more);
  const text = late ? withMore("") : told.text;
  const fired = { ...told, text };
  const { sound, seconds } = notify;
  const id = newAlertId();
  const asked = notify.team?.trim();
  const telling = asked || notify.telegram ? { notify, since: Date.now() } : undefined;
  const entry = { id, ...fired, at, read: false, telling };
  inHand.add(id);
  saveAlertLog([entry, ...alertLog.get()]);
  const leaveNote = (note: string) => patchEntry(id, { note });

  // An alert without an account watches the active one's prices.
  const watched = account ?? currentAccountKey();
  if (watched) windowApi.alertFired(watched, { ...logToolRecord(entry), copy });
  const toast = { id, title: name, account: watched, text, sound, seconds };
  if (notify.toast) showAlertToast(toast);
  else soundAlert(sound, seconds);
  // A notice without the account is better than none.
  const title = await titleOn(watched, name).catch(() => name);
  const tag = watched && copy !== undefined ? eaAlertTag(watched, copy) : id;
  const notice = { title, body: text, route: "alert", account: watched, tag };
  if (notify.system) windowApi.desktopNote(notice);

  if (notify.telegram) {
    const sent = await windowApi
      .telegramSend(`\u{1F514} ${title}\n${text}`)
      .catch(() => failed(t("Telegram tidak bisa dihubungi.")));
    if (!sent.ok) leaveNote(t("Telegram tidak terkirim: {error}", { error: sent.error }));
  }

  const leaveTeamOut = (note: string) => {
    leaveNote(note);
    void patchAlert(told.alert, { noTeam: true });
    const more = withMore(note);
    if (notify.toast) retellAlertToast({ ...toast, text: more });
    if (notify.system) windowApi.desktopNote({ ...notice, body: more });
  };
  // If the alert names no account, the team isn't asked: it may trade, and the active account may be the wrong one.
  if (asked && symbol && account === undefined) leaveTeamOut(teamAccountUnknownText());
  else if (asked && symbol) {
    // Its user may have written into the name what they want of the team.
    const what = joined("\n", name, told.text !== name && told.text, late);
    const request = `${asked} (${t("alert terpicu")}: ${what})`.slice(0, MAX_TEAM_REQUEST);
    // The alert opens the case by itself, whoever used the window last.
    const reached = levels && { price: told.price, levels };
    const open = () => callTool("open_team_case", { symbol, request, origin: "alert", account, reached, earlier });
    const opened = await asActor(undefined, open).catch(failed);
    if (!opened.ok) {
      leaveTeamOut(t("Peluang tim tidak dibuka: {error}", { error: opened.error }));
      if (isFor(opened.why, "team_alert_holds_on")) noteSpent(told.alert);
    } else if ("id" in opened.data) void patchAlert(told.alert, { case: opened.data.id });
  }
  if (telling) patchEntry(id, { telling: undefined });
  inHand.delete(id);
}

async function tellAgain({ id, telling, note, read, ...fired }: AlertLogEntry): Promise<void> {
  if (!telling) return;
  const { alert, symbol, account, at } = fired;
  const { notify, since } = telling;
  const { app } = await windowApi.getStatus();
  // For a page that is gone, the main process may still be opening the case.
  if (since > app.since) await new Promise((over) => setTimeout(over, since + OPENING_MS - Date.now()));
  const asked = notify.team?.trim();
  if (asked) {
    const listed = await asActor(undefined, () => callTool("list_team_cases", { account, limit: 100 }));
    // Left for when the account next connects.
    if (!listed.ok) return void inHand.delete(id);
    const opened = listed.data.cases.find((one) => one.symbol === symbol && Date.parse(one.created_at) >= since);
    void patchAlert(alert, opened ? { case: opened.id } : { noTeam: true });
    if (opened) return patchEntry(id, { telling: undefined });
  }
  const cut = t("Terpicu {time}, tepat sebelum jendela ZUV tertutup.", { time: localMoment(at) });
  saveAlertLog(alertLog.get().filter((entry) => entry.id !== id));
  await fireAlert({ ...fired, ...withoutTeam({ notify, late: cut }) });
}

/**
 * Tells those of the account's firings again that the window's end has kept from Telegram or the team. An order would come
 * too late, so the team isn't put to work any more.
 */
export function tellCutShort(account: string | undefined): void {
  for (const entry of alertLog.get()) {
    if (!entry.telling || entry.account !== account || inHand.has(entry.id)) continue;
    inHand.add(entry.id);
    void tellAgain(entry).catch(reportError);
  }
}
