import { setTimeout as sleep } from "node:timers/promises";
import { sum } from "../core/analysis/sum.ts";
import type { Application, QuitQuestion } from "../desktop/application.ts";
import type { MessageBox } from "../desktop/dialogs.ts";
import { errorText } from "../shared/error-text.ts";
import { t } from "../shared/i18n/t.ts";
import { countOf, type Strayed, type Waiting } from "./awake.ts";

interface QuitHooks {
  app: Pick<Application, "quit" | "relaunch">;
  /** What would be cut off by a quit now, as a question to the user; none when nothing is. */
  question: () => MessageBox | undefined;
  ask: (box: MessageBox) => Promise<number>;
  /** While orders or changes leave in several steps: settled once they are through. */
  sends: () => Promise<unknown> | undefined;
  /** While the window closes positions: waits until that is through, and answers how many are open all the same. */
  closes: () => (() => Promise<number>) | undefined;
  /** What the window must still do through the services before they stop; nothing when nothing is on its way. */
  lastWork: () => ((limitMs: number) => Promise<unknown>) | undefined;
  /** The user keeps the program open. */
  stay: () => void;
  log: (...parts: unknown[]) => void;
}

const STAY = 0;
const LEAVE = 1;
/** Most closes are through by then, and nobody has to read of them. */
const SOON_MS = 1000;
/**
 * A service that hangs must not leave a program without a window, which would keep every later start away. A forced quit
 * has ten seconds for both, and needs the last of them to close the window.
 */
const LAST_WORK_LIMIT_MS = 4500;
const STOP_LIMIT_MS = 4500;

const usualBox = () => ({
  kind: "warning" as const,
  buttons: [t("Tetap buka"), t("Keluar")],
  default: STAY,
  cancel: STAY,
});

function strayedText({ label, stops, targets, alerts }: Strayed): string {
  const what = [
    stops > 0 && `${t("stop otomatis yang tidak berjalan")} ${stops}`,
    targets > 0 && `${t("target grid yang tidak berjalan")} ${targets}`,
    alerts > 0 && `${t("alert EA yang tidak dipantau")} ${alerts}`,
  ];
  return t("Di akun {label}: {what}.", { label, what: what.filter(Boolean).join(", ") });
}

/** What becomes of all that waits, and how to put the window away instead. */
function afterQuit(waiting: Waiting, closable: boolean): string {
  const { plans, watchedHere, inExperts, unsent, unheard, removals, strayed } = waiting;
  const sent = inExperts - unsent;
  const parts = [
    removals > 0 &&
      t(
        "{n} order bersyarat yang sudah dibatalkan masih harus dihapus dari EA di MT5, dan MUNGKIN terkirim sebelum itu. ZUV baru bisa menghapusnya bila terbuka saat MT5 menjawab lagi.",
        { n: removals },
      ),
    watchedHere > 0 &&
      t("{n} order bersyarat yang dijaga ZUV tidak dikirim selama ZUV tertutup, juga bila syaratnya terpenuhi.", {
        n: watchedHere,
      }),
    unsent > 0 &&
      t(
        "{n} order bersyarat yang dijaga EA tidak dikirim selama order AI dijeda atau mode simulasi. Yang terpicu selama itu habis terpakai.",
        { n: unsent },
      ),
    sent > 0 && t("{n} order bersyarat yang dijaga EA tetap berjalan selama MT5 terbuka.", { n: sent }),
    unheard > 0 &&
      t(
        "{n} di antaranya mungkin bertentangan dengan yang Anda tulis sesudahnya. ZUV baru menariknya bila terbuka saat MT5 itu tersambung lagi, dan order itu bisa terkirim sebelumnya.",
        { n: unheard },
      ),
    strayed.length > 0 &&
      [
        ...strayed.map(strayedText),
        t("Kalau ZUV tertutup saat MT5 kembali ke akun itu, semuanya tetap tidak berjalan sampai ZUV dibuka lagi."),
      ].join(" "),
    plans > 0 && t("Jika keluar, tugas terjadwal dan pantauan berhenti sampai ZUV dibuka lagi."),
    closable
      ? t("Untuk menyingkirkan jendela tanpa menghentikan apa pun, tutup jendelanya saja.")
      : t("Untuk menyingkirkan jendela tanpa menghentikan apa pun, minimalkan saja jendelanya."),
  ];
  return parts.filter(Boolean).join("\n\n");
}

/**
 * What the user is asked before a quit. `cases` counts the AI team's running ones, `clicks` the quick orders whose turn is still
 * to come. `closable` says whether the program works on without its window.
 */
export function quitQuestion(waiting: Waiting, cases: number, closable: boolean, clicks = 0): MessageBox | undefined {
  const box = usualBox();
  if (clicks > 0) {
    const other = quitQuestion(waiting, cases, closable);
    const detail = [
      t(
        "ZUV mengirimnya satu per satu selama terbuka. Yang belum mendapat giliran saat ZUV keluar tidak dikirim lagi.",
      ),
      ...(other ? [`${other.message}.`, other.detail] : []),
    ];
    const message = t("{n} klik Beast masih antre", { n: clicks });
    return { ...box, message, detail: detail.join("\n\n") };
  }
  const n = countOf(waiting) + sum(waiting.strayed, ({ stops, targets, alerts }) => stops + targets + alerts);
  if (n > 0) return { ...box, message: t("{n} otomasi masih menunggu", { n }), detail: afterQuit(waiting, closable) };
  if (cases === 0) return undefined;
  const detail = t(
    "Peluang yang belum mengirim order akan dihentikan dan tidak dilanjutkan saat ZUV dibuka lagi. Order dan posisi yang sudah ada tetap di MT5 dengan SL dan TP-nya, tetapi tim baru menjaganya lagi setelah ZUV dibuka.",
  );
  const message = t("{n} peluang Tim Trading AI masih berjalan", { n: cases });
  return { ...box, message, detail };
}

const sendingQuestion = (): MessageBox => ({
  ...usualBox(),
  message: t("ZUV masih mengirim ke MT5"),
  detail: t("ZUV keluar sendiri begitu semuanya terkirim. Kalau keluar sekarang, sisanya tidak dikirim."),
});

const closingQuestion = (): MessageBox => ({
  ...usualBox(),
  message: t("ZUV masih menutup posisi"),
  detail: t(
    "ZUV keluar sendiri begitu semuanya ditutup. Kalau keluar sekarang, yang belum ditutup bisa tetap terbuka.",
  ),
});

const unclosedQuestion = (n: number): MessageBox => ({
  ...usualBox(),
  message: t("{n} posisi belum ditutup", { n }),
  detail: t("ZUV tidak menutupnya sendiri. Alasannya ada di kuitansi di jendela ini, yang hilang saat ZUV keluar."),
});

/** The way out: the user agrees, the services stop side by side, then the program ends. */
export class Quit {
  readonly #hooks: QuitHooks;
  readonly #stops = new Map<string, () => unknown>();
  #asking = false;
  #confirmed = false;
  #state: "running" | "finishing" | "stopping" | "stopped" = "running";
  #relaunch = false;

  constructor(hooks: QuitHooks) {
    this.#hooks = hooks;
  }

  /** From here on no window opens any more. */
  get begun(): boolean {
    return this.#confirmed;
  }

  /** From here on nothing that the window asks can be sent. */
  get stopping(): boolean {
    return this.#state === "stopping" || this.#state === "stopped";
  }

  /** What a service must do before the process ends; waited for when it answers a promise. */
  atEnd(name: string, stop: () => unknown): void {
    this.#stops.set(name, stop);
  }

  /** Starts the program again after the quit, unless the user keeps it open. */
  relaunch(): void {
    this.#relaunch = true;
    this.#hooks.app.quit();
  }

  /** Whether the window may close at once; otherwise the user is asked in it. */
  mayClose(): boolean {
    const { app, question, sends, lastWork } = this.#hooks;
    if (this.#confirmed || !(this.#asking || question() || sends() || lastWork())) return true;
    app.quit();
    return false;
  }

  /** For the program's "before-quit", which comes again after the services have stopped. */
  asked(question: QuitQuestion): void {
    const { app, log } = this.#hooks;
    if (!question.forced && !this.#confirmed) {
      const box = this.#hooks.question();
      if (this.#asking || box || this.#hooks.sends() || this.#hooks.closes()) {
        question.hold();
        if (!this.#asking) void this.#ask(box);
        return;
      }
    }
    this.#confirmed = true;
    if (this.#state === "stopped") {
      log("quit: second pass, quitting");
      return;
    }
    question.hold();
    if (this.#state !== "running") return;
    this.#state = "finishing";
    void this.#stop().then(() => {
      this.#state = "stopped";
      if (this.#relaunch) app.relaunch();
      else app.quit();
    });
  }

  async #ask(box: MessageBox | undefined): Promise<void> {
    const { app, stay, log } = this.#hooks;
    this.#asking = true;
    const answer = await this.#answerTo(box).catch((error) => {
      log("quit: could not ask:", error);
      return STAY;
    });
    this.#asking = false;
    if (answer === STAY) {
      this.#relaunch = false;
      stay();
    } else {
      this.#confirmed = true;
      app.quit();
    }
  }

  /** What is being sent or closed is finished first, unless its user leaves all the same. */
  async #answerTo(box: MessageBox | undefined): Promise<number> {
    const { ask, closes, sends } = this.#hooks;
    const [sent, closed] = [sends(), closes()?.()];
    if (box && (await ask(box)) === STAY) return STAY;
    let answer: number | undefined;
    if (sent !== undefined) answer = await this.#finish(sent, sendingQuestion());
    if (answer === undefined && closed !== undefined) answer = await this.#finish(closed, closingQuestion());
    if (answer !== undefined) return answer;
    const left = (await closed) ?? 0;
    return left > 0 ? ask(unclosedQuestion(left)) : LEAVE;
  }

  /** Its user's answer, if they give one before the work is through. */
  #finish(work: Promise<unknown>, question: MessageBox): Promise<number | undefined> {
    const isDue = () => Promise.race([work.then(() => false), sleep(SOON_MS, true)]);
    const asked = this.#hooks.ask({ ...question, isDue, passed: work });
    return Promise.race([work.then(() => undefined), asked]);
  }

  async #stop(): Promise<void> {
    const { log, lastWork } = this.#hooks;
    const started = performance.now();
    const ms = () => Math.round(performance.now() - started);
    const work = lastWork();
    if (work) {
      await work(LAST_WORK_LIMIT_MS).catch((error) => log("quit: the window hasn't finished:", errorText(error)));
      log(`quit: waited ${ms()} ms for the window's last work`);
    }
    this.#state = "stopping";
    log("quit: stopping", [...this.#stops.keys()].join(", "));
    const stopping = [...this.#stops].map(async ([name, stop]) => {
      try {
        await stop();
        log(`quit: ${name} stopped after ${ms()} ms`);
      } catch (error) {
        log(`quit: ${name} failed after ${ms()} ms: ${(error as Error).message}`);
      }
    });
    const late = new Promise((resolve) => setTimeout(resolve, STOP_LIMIT_MS, "late").unref());
    if ((await Promise.race([Promise.all(stopping), late])) === "late") log(`quit: not waiting after ${ms()} ms`);
  }
}
