import { holdAgainst } from "../../core/automation/blocked.ts";
import type { ConditionalRow } from "../../core/automation/outcome.ts";
import type { AutomationOf } from "../../core/automation/records.ts";
import { begin, OWNER } from "../../core/call/call.ts";
import { isWorkAgainst } from "../../core/desks/own-words.ts";
import type { Runtime } from "../../core/runtime.ts";
import { sendsYet, stopBeforeOrder } from "../../core/team/to-advisor.ts";
import { ct } from "../../core/text/ct.ts";
import { isOnlyAtWork } from "../../core/tools/agent/started.ts";
import { pauseTask } from "../../core/tools/agent/tasks.ts";
import { dayAndTime } from "../../shared/day-and-time.ts";
import { locale, t } from "../../shared/i18n/t.ts";
import { onlyEnds } from "../../shared/no-order.ts";
import { oneLine } from "../../shared/one-line.ts";
import { mayEnter } from "../../shared/takes-back.ts";
import { entryNow, type Watch } from "../../shared/watch.ts";
import { quoted } from "../fences.ts";

const MOST_QUOTED = 100;

const workOf = ({ config }: Watch) => `${config.symbols.join(", ")}: ${config.brief}`;

/** The model would cancel for one account what its user has asked for on another. */
const ELSEWHERE =
  " Pesan ini ditulis untuk akun aktif: yang di akun lain hanya diubah atau dibatalkan bila pengguna menyebut akun itu atau semua akun. Bila pesan ini hanya cocok dengan yang di akun lain, tanyakan dulu apakah itu yang dimaksud.";

/**
 * What a conversation has set going since a time (ISO), and what goes on without it: scheduled tasks, cases of the team, watches.
 * `inView`: the account on which its user has asked, or none while they saw all.
 */
export class Arranged {
  readonly #rt: Runtime;

  constructor(rt: Runtime) {
    this.#rt = rt;
  }

  /**
   * Its user has stopped what they had asked for: all of it, whichever account they see by now. Answers what waits for them now, in
   * their words.
   */
  stop(talk: number, since: string): string[] {
    return this.#hold(talk, since, () => true);
  }

  /**
   * The same for what they no longer want by what they write now, and for the conditional orders that AIs have set elsewhere. Work
   * that only closes or protects never waits for words.
   */
  heed(talk: number, since: string, said: string, inView: string | undefined): string[] {
    const held = this.#hold(talk, since, this.#opensAgainst(said, inView), true);
    const elsewhere = this.#pause(this.#elsewhere(talk, since), this.#opensAgainst(said, inView, true), true);
    const orders = holdAgainst(this.#rt, said, inView);
    const unheard = orders.some(
      ({ account, data }) => data.runner === "ea" && !this.#rt.bridge.isConnected(account ?? ""),
    );
    return [
      ...held,
      ...elsewhere,
      ...orders.map((row) =>
        t('Order bersyarat #{id} ({what}) tidak dikirim sebelum Anda menekan "Tetap pasang" di Otomasi.', {
          id: row.id,
          what: this.#which(row),
        }),
      ),
      ...(unheard
        ? [
            t(
              "Order bersyarat yang dijaga EA di MT5 baru ditarik saat MT5 itu tersambung lagi, dan bisa terkirim sebelum itu.",
            ),
          ]
        : []),
    ];
  }

  /**
   * What goes on all the same after an answer: of the closing work, what they may have taken back by this. Where the answer was
   * words alone, all that trades, however they have written and on whichever account: they may count on its end, or on its run.
   */
  goesOn(talk: number, since: string, said: string, inView: string | undefined, inWords: boolean): string[] {
    const isAgainst = this.#isAgainst(said, inView);
    const { tasks, watches } = this.#of(talk, since);
    const isMeant = ({ data: { prompt }, account }: AutomationOf<"task">) =>
      inWords ? onlyEnds(prompt) || mayEnter(prompt) : onlyEnds(prompt) && isAgainst(prompt, account);
    const on = tasks.filter((row) => row.status === "pending" && isMeant(row));
    const paused = tasks.filter((row) => inWords && row.status === "paused" && isMeant(row));
    const trading = watches.filter((watch) => inWords && entryNow(watch) !== "ask");
    return [
      ...on.map((row) =>
        t("Tugas terjadwal #{id} ({what}) tetap berjalan: {when}. Anda bisa menjedanya di Otomasi.", {
          id: row.id,
          what: this.#task(row),
          when: dayAndTime(Date.parse(row.due_at), locale()),
        }),
      ),
      ...paused.map((row) =>
        t("Tugas terjadwal #{id} ({what}) masih dijeda. Anda bisa melanjutkannya di Otomasi.", {
          id: row.id,
          what: this.#task(row),
        }),
      ),
      ...trading.map(({ name }) => t('Pantauan "{name}" tetap mengirim order sendiri.', { name })),
    ];
  }

  /** The conditional orders of AIs that leave by themselves, for whoever may count on their end. */
  waiting(): string[] {
    const rows = this.#rt.automations
      .list("conditional", { status: "pending" })
      .filter(({ created_by, data }) => created_by !== "user" && !data.against);
    if (rows.length === 0) return [];
    const which = rows.map((row) => `#${row.id} (${this.#which(row)})`).join(", ");
    return [t("Order bersyarat yang tetap terpasang: {which}.", { which })];
  }

  /**
   * What an answer says to have ended, though it has done nothing, waits: its user counts on it. Where something of the
   * conversation was ended before, it tells of that.
   */
  heedClaim(talk: number, since: string, claimed: string, inView: string | undefined): string[] {
    if (this.#made(talk, since, ["cancelled", "paused"]).length > 0) return [];
    return this.#hold(talk, since, this.#isAgainst(claimed, inView), true);
  }

  /** For the model: it would say "I won't", and its task would all the same. */
  note(talk: number, since: string, inView: string | undefined): string {
    const { tasks, cases, watches } = this.#of(talk, since);
    const held = this.#rt.automations.list("conditional", { status: "pending" }).filter(({ data }) => data.against);
    const lines = [
      ...tasks.map(({ id, status, due_at, data, account }) => {
        const when = { pending: `berjalan ${due_at}`, paused: "dijeda, hanya berjalan bila dilanjutkan" }[status];
        const how = this.#on(account, when ?? "sedang dikerjakan AI di Terminal");
        return `tugas terjadwal ${id} (${how}): ${quoted(data.prompt, MOST_QUOTED)}`;
      }),
      ...cases.map((one) => {
        const how = sendsYet(one) ? "ordernya dikirim sendiri" : "ordernya menunggu Eksekusi pengguna";
        const work = quoted(`${one.symbol}: ${one.request}`, MOST_QUOTED);
        return `peluang tim ${one.id} (${this.#on(one.account, how)}): ${work}`;
      }),
      ...watches.map((watch) => {
        const how = entryNow(watch) === "ask" ? "ordernya menunggu pengguna" : "ordernya dikirim sendiri";
        return `pantauan ${quoted(watch.name)} (${this.#on(watch.account, how)}): ${quoted(workOf(watch), MOST_QUOTED)}`;
      }),
    ];
    const own =
      lines.length > 0
        ? ` Yang Anda atur di percakapan ini dan belum selesai: ${lines.join("; ")}. Semuanya berjalan tanpa Anda: yang tidak diinginkan pengguna lagi harus dibatalkan dengan cancel_automation atau cancel_team_case, pantauan dimatikan dengan switch_watch, tidak cukup dengan kata-kata.`
        : "";
    const isElsewhere = [...tasks, ...cases, ...watches, ...held].some(
      ({ account }) => inView && account && account !== inView,
    );
    return own + this.#heldNote(held) + (isElsewhere ? ELSEWHERE : "");
  }

  #heldNote(held: readonly ConditionalRow[]): string {
    if (held.length === 0) return "";
    const lines = held.map((row) => `${row.id} (${this.#which(row)}): ${quoted(row.data.against ?? "", MOST_QUOTED)}`);
    return ` Order bersyarat yang ditahan karena tulisan pengguna sampai mereka menekan "Tetap pasang" di Otomasi: ${lines.join("; ")}. Yang tidak diinginkan lagi dibatalkan dengan cancel_automation.`;
  }

  #isAgainst(said: string, inView: string | undefined, elsewhere?: true) {
    const { book } = this.#rt;
    return (work: string, on: string | null) => book.isFor(said, on, inView) && isWorkAgainst(work, said, elsewhere);
  }

  #opensAgainst(said: string, inView: string | undefined, elsewhere?: true) {
    const isAgainst = this.#isAgainst(said, inView, elsewhere);
    return (work: string, on: string | null) => !onlyEnds(work) && isAgainst(work, on);
  }

  #task({ account, data }: AutomationOf<"task">): string {
    return this.#on(account, `"${oneLine(data.prompt, MOST_QUOTED)}"`);
  }

  #which({ account, data: { order } }: ConditionalRow): string {
    return this.#on(account, `${order.side} ${order.volume} ${order.symbol}`);
  }

  /** With the account's name, where several are known. */
  #on(account: string | null, what: string): string {
    const whose = this.#rt.book.noteName(account);
    return whose ? `${what}, ${whose}` : what;
  }

  /** The tasks that AIs have made in other conversations, or outside of any. */
  #elsewhere(talk: number, since: string): AutomationOf<"task">[] {
    return this.#rt.automations
      .list("task", { status: "pending" })
      .filter(
        ({ created_by, data, created_at }) => created_by !== "user" && (data.talk !== talk || created_at < since),
      );
  }

  #made(talk: number, since: string, statuses: readonly string[]): AutomationOf<"task">[] {
    return statuses
      .flatMap((status) => this.#rt.automations.list("task", { status }))
      .filter(({ data, created_at }) => data.talk === talk && created_at >= since);
  }

  #of(talk: number, since: string) {
    const { team, watches } = this.#rt;
    const made = this.#made(talk, since, ["pending", "paused", "done"]);
    const opened = new Set(made.map(({ data }) => data.case));
    return {
      tasks: made.filter((row) => row.status !== "done" || isOnlyAtWork(this.#rt, row)),
      cases: team
        .running()
        .filter(
          ({ id, hand, execution, created_at }) =>
            !execution && created_at >= since && (hand.talk === talk || opened.has(id)),
        ),
      watches: watches.ofTalk(talk, since),
    };
  }

  #hold(
    talk: number,
    since: string,
    isMeant: (work: string, account: string | null) => boolean,
    overWords?: true,
  ): string[] {
    // Whatever the conversation's own call is, this is its user's decision.
    return begin(OWNER, () => {
      const { tasks, cases, watches } = this.#of(talk, since);
      const left = cases.filter((one) => sendsYet(one) && isMeant(`${one.symbol}: ${one.request}`, one.account));
      const why = ct("Dihentikan di AI Chat, jadi order peluang ini menunggu Eksekusi Anda.");
      for (const { id } of left) this.#rt.team.move(id, stopBeforeOrder(why));
      const asking = watches.filter((watch) => entryNow(watch) !== "ask" && isMeant(workOf(watch), watch.account));
      for (const watch of asking) this.#rt.watches.askFirst(watch, Date.now());
      if (asking.length > 0) this.#rt.hooks.onWatchesChanged();
      return [
        ...this.#pause(tasks, isMeant, overWords),
        ...left.map(({ id, account, symbol }) =>
          t("Order peluang tim #{id} ({what}) tidak dikirim sebelum Anda menekan Eksekusi.", {
            id,
            what: this.#on(account, symbol),
          }),
        ),
        ...asking.map(({ name }) =>
          t(
            'Pantauan "{name}" kini bertanya dulu sebelum tiap order baru, sampai Anda mengubahnya di Otomasi > Pantau.',
            { name },
          ),
        ),
      ];
    });
  }

  #pause(
    tasks: readonly AutomationOf<"task">[],
    isMeant: (work: string, account: string | null) => boolean,
    overWords?: true,
  ): string[] {
    return begin(OWNER, () =>
      tasks
        .filter((row) => isMeant(row.data.prompt, row.account) && pauseTask(this.#rt, row, overWords))
        .map((row) =>
          t("Tugas terjadwal #{id} ({what}) dijeda dan menunggu Anda di Otomasi.", {
            id: row.id,
            what: this.#task(row),
          }),
        ),
    );
  }
}
