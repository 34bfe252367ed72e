import { lastingName, theCall } from "../../core/call/call.ts";
import type { Question } from "../../core/call/may.ts";
import { CLI_NAMES } from "../../shared/ai-clients.ts";
import { locale, type Phrase, t } from "../../shared/i18n/t.ts";
import type { Held } from "../../shared/no-order.ts";
import { outsideAi } from "../../shared/outside-ai.ts";
import { isFor, refuse, toUser } from "../../shared/refusals/refusals.ts";
import type { Reason } from "../../shared/refusals/wording.ts";
import type { UiSource } from "../../shared/settings.ts";
import { labelOf } from "../../shared/tool-labels.ts";
import type { AskWindow } from "../page/ask-window.ts";
import { lastAgent } from "../terminal/last-agent.ts";
import { whileWanted } from "./caller.ts";

const ASK_LIMIT_MS = 70_000;

interface Words {
  ask: Phrase;
  /** Of a tool that deletes or cancels. */
  delete?: Phrase;
  /** The same for several things at once. */
  deleteMany?: Phrase;
}

/** What a control does under these two permissions, the window itself asks about. */
const OPENS_CASE: Words = { ask: "Buka peluang tim, yang ordernya dikirim dan dijaga tanpa klik Anda:{q}" };

const WAITING: Words = { ...OPENS_CASE, delete: "Batalkan order atau rencana yang masih menunggu:{q}" };

const WATCHLIST: Words = { ask: "Ubah watchlist{q}", delete: "Hapus watchlist{q}" };

const NOTE: Words = { ask: "Tulis catatan jurnal{q}", delete: "Hapus catatan jurnal{q}" };

const QUESTIONS: Partial<Record<Question, Words>> = {
  watchlist: WATCHLIST,
  alert: { ask: "Pasang atau ubah alert{q}", delete: "Hapus alert{q}", deleteMany: "Hapus {n} alert sekaligus{q}" },
  journal: NOTE,
  drawing: { ask: "Ubah gambar chart milik Anda{q}", delete: "Hapus gambar chart milik Anda{q}" },
  export: { ask: "Ekspor berkas ke folder ZUV{q}" },
  language: { ask: "Ganti bahasa aplikasi" },
  look: { ask: "Ubah tampilan atau suara aplikasi" },
  chart: { ask: "Ubah chart (tata letak, gaya, atau indikator)" },
  scheduled: { ask: "Mengoperasikan ZUV dari tugas terjadwal" },
  silence: { ask: "Matikan notifikasi desktop, juga saat posisi kena SL atau TP" },
  task: {
    ask: "Beri tugas ke AI di Terminal, yang bisa mengirim order tanpa klik Anda kecuali setelan Anda melarangnya:{q}",
  },
  order: OPENS_CASE,
  position: WAITING,
  declined: { ask: "Kirim order{q}" },
  locked: { ask: "Ubah gambar chart yang Anda kunci{q}", delete: "Hapus gambar chart yang Anda kunci{q}" },
  made: NOTE,
  paused: { ask: "Lanjutkan tugas terjadwal{q}" },
  put_back: WAITING,
};

/** They are under the chart's permission, too. */
const ROUTINE: Words = { ask: "Ubah rutinitas{q}", delete: "Hapus rutinitas{q}" };

const WATCH: Words = { ask: "Ubah pantauan{q}", delete: "Hapus pantauan{q}" };

/** What `update_task` does to a task that somebody else has set up. */
function taskWords({ paused, run_now }: Record<string, unknown>): Words {
  if (run_now) return { ask: "Jalankan tugas terjadwal sekarang{q}" };
  if (paused === undefined) return { ask: "Ubah jadwal tugas{q}" };
  return { ask: paused ? "Jeda tugas terjadwal{q}" : "Lanjutkan tugas terjadwal{q}" };
}

const NEW_SCRIPT: Words = { ask: "Tambah skrip chart{q}" };
const SCRIPT: Words = { ask: "Ubah skrip chart{q}", delete: "Hapus skrip chart{q}" };
const NEW_STRUCTURE: Words = { ask: "Ganti {n} gambar struktur chart{q}" };
const STRUCTURE: Words = {
  ask: "Ubah {n} gambar struktur chart{q}",
  delete: "Hapus {n} gambar struktur chart{q}",
};

/** Asked under the alerts' permission, as an alert hangs on the drawing or script that this changes. */
const isWatched = (kind: Question, name: string): boolean => kind === "alert" && !name.endsWith("_alert");

function wordsOf(kind: Question, name: string, args: Record<string, unknown>): Words | undefined {
  const { id, paused } = args;
  const wasRefused = kind === "declined" || kind === "paused";
  if (wasRefused && args.for === "team") return OPENS_CASE;
  if (wasRefused && args.for === "terminal") return QUESTIONS.task;
  if (name === "pause_alert") return { ask: paused === false ? "Lanjutkan alert{q}" : "Jeda alert{q}" };
  if (name.endsWith("_watch")) return WATCH;
  // Where it leaves a case to the team, the question tells that.
  if (QUESTIONS[kind] === WAITING && name === "update_task" && args.for !== "team") return taskWords(args);
  if ((kind === "chart" || kind === "made") && name.endsWith("_routine")) return ROUTINE;
  if (name.endsWith("_watchlist")) return WATCHLIST;
  if (name.endsWith("_chart_script")) return id === undefined ? NEW_SCRIPT : SCRIPT;
  if (name === "draw_chart_analysis") return NEW_STRUCTURE;
  if (name === "update_chart_analysis") return STRUCTURE;
  return QUESTIONS[isWatched(kind, name) ? "drawing" : kind];
}

const withReasons = (text: string, why: readonly Reason[]): string =>
  why.length > 0 ? `${text}. ${why.map(toUser).join(" ")}` : text;

/** For a question: prices and positions go on while it stands there. */
export function asOfNow(why: readonly Reason[]): string {
  const time = new Date().toLocaleTimeString(locale(), { hourCycle: "h23" });
  return t("Per {time}: {why}", { time, why: why.map(toUser).join(" ") });
}

/** What the user reads when an AI wants to do this. `beside`: what they must know before a yes. */
export function askWords(
  kind: Question,
  name: string,
  args: Record<string, unknown>,
  beside: readonly Reason[] = [],
): string {
  const what = workWords(kind, name, args);
  const asked =
    kind === "declined"
      ? t("{what}. Baru saja Anda menolak, membatalkan, atau menjeda permintaan dari AI ini", { what })
      : kind === "paused"
        ? t("{what}. Tugas ini sedang dijeda, dan izin Anda menjalankannya lagi", { what })
        : kind === "put_back"
          ? t("{what}. Anda telah mengembalikannya setelah diubah atau dibatalkan AI", { what })
          : what;
  const whole = args.staysPaused ? t("{what}. Tugas ini sedang dijeda, dan tetap dijeda", { what: asked }) : asked;
  return withReasons(whole, beside);
}

/** Its user is told beforehand whether a task's orders go out without them, and which of their words say so. */
const heldTask = ({ said, by }: Held, q: string) =>
  by === "user"
    ? t(
        'Beri tugas ke AI di Terminal, yang order barunya akan menunggu Anda (penutupan tidak), karena Anda menulis "{said}":{q}',
        {
          said,
          q,
        },
      )
    : t("Beri tugas ke AI di Terminal, yang order barunya akan menunggu Anda (penutupan tidak) menurut isinya:{q}", {
        q,
      });

/** What an AI wants to do, as its user reads it. */
export function workWords(kind: Question, name: string, args: Record<string, unknown>): string {
  const question = wordsOf(kind, name, args);
  if (!question) return name;
  // A task is read whole: what matters may stand at its end.
  const title = kind === "export" ? labelOf(name, args) : (args.name ?? args.title ?? args.symbol ?? "");
  const named = String(title).slice(0, 40);
  // A routine is named, with the task that it leaves to an AI. That alone is for one account.
  const prompt = question === ROUTINE && !args.for ? undefined : args.prompt;
  const subject = question === ROUTINE && prompt ? `${named}: ${prompt}` : String(prompt ?? named);
  // Its account may not be the one on the screen. Scripts and routines are for all.
  const isForAll = (question === ROUTINE && !prompt) || name.endsWith("_chart_script");
  const whose = args.account && !isForAll ? ` (${t("akun {account}", { account: String(args.account) })})` : "";
  const q = (subject && ` "${subject}"`) + whose;
  const n = Number(args.count ?? 1);
  const deletes = (n > 1 && question.deleteMany) || question.delete;
  const isDeleting =
    (/^(delete|cancel)_/.test(name) && args.put_back !== true) || (question === STRUCTURE && args.action === "remove");
  const held = question === QUESTIONS.task ? (args.held as Held | undefined) : undefined;
  const what = held ? heldTask(held, q) : t((isDeleting && deletes) || question.ask, { q, n });
  if (name === "save_routine" && args.rules !== undefined) {
    return args.rules
      ? t("{what}. Aturannya: {rules}", { what, rules: String(args.rules) })
      : t("{what}. Tanpa aturan", { what });
  }
  return isWatched(kind, name) ? t("{what}. Ada alert yang memakainya", { what }) : what;
}

/** What the user reads when they have said yes to this, and it was not done all the same. `isSure`: nothing of it was. */
export function undoneWords(
  kind: Question,
  name: string,
  args: Record<string, unknown>,
  why: readonly Reason[],
  isSure: boolean,
): string {
  const what = workWords(kind, name, args);
  return withReasons(isSure ? t("Tidak dilakukan: {what}", { what }) : what, why);
}

/** The window's bar has room for 24 letters. */
const LONGEST_NAME = 19;

/** The name under which the window shows an AI; `client` is what an outside one calls itself. */
export function uiLabel(source: UiSource, userData: string, client?: string): string {
  if (source === "chat") return "AI Chat";
  if (source === "mcp") return client ? outsideAi(client, LONGEST_NAME) : t("AI luar");
  const cli = lastAgent(userData);
  return cli ? CLI_NAMES[cli] : t("AI di Terminal");
}

/** Whose work it is, for the window's AI bar. */
export function workerInBar(source: UiSource, userData: string) {
  const { by } = theCall();
  const { session, name: client } = by.kind === "ai" ? by : {};
  return { by: source, session, client, label: uiLabel(source, userData, client) };
}

export type AskUser = (
  source: UiSource,
  kind: Question,
  name: string,
  args: Record<string, unknown>,
  beside?: readonly Reason[],
) => Promise<void>;

interface AskUserHooks {
  asking: Pick<AskWindow, "ask">;
  userData: string;
  /** How the window shows an AI's steps. */
  cursor: () => string;
  /** Whether the window is locked, so that nobody is there who may say yes. */
  locked: () => boolean;
  /** The user let the present scheduled run operate the window. */
  scheduledAllowed: () => void;
}

/** Puts an AI's wish to the user, in the window. */
export function makeAskUser({ asking, userData, cursor, locked, scheduledAllowed }: AskUserHooks): AskUser {
  return async (source, kind, name, args, beside) => {
    // What they have declined isn't asked again at each new price.
    const lasting = beside?.filter((reason) => !isFor([reason], "order_costs"));
    const same = askWords(kind, name, args, lasting);
    const what = beside?.length ? `${askWords(kind, name, args)}. ${asOfNow(beside)}` : same;
    const worker = { ...workerInBar(source, userData), who: lastingName() };
    // Only work that is left to others has a schedule. The window puts it into words.
    // A yes to all that is like a change of a drawing must not free the alerts: that is no permission of its own.
    const like = isWatched(kind, name) ? name : kind;
    const question = { op: "ui_ask", kind: like, what, same, schedule: args.schedule, ...worker, cursor: cursor() };
    const ask = whileWanted(
      (request, limitMs) => asking.ask("chart", "screen", request, limitMs),
      question,
      ASK_LIMIT_MS,
    );
    // Whoever locks the window has neither agreed nor declined.
    await ask.finally(() => {
      if (locked()) throw refuse("window_locked");
    });
    if (kind === "scheduled") scheduledAllowed();
  };
}
