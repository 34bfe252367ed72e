import { holdAgainst } from "../../core/automation/blocked.ts";
import type { ConditionalRow } from "../../core/automation/outcome.ts";
import { begin, OWNER } from "../../core/call/call.ts";
import { isWorkAgainst } from "../../core/desks/own-words.ts";
import type { Runtime } from "../../core/runtime.ts";
import { sendsYet, stopBeforeOrder } from "../../core/team/to-advisor.ts";
import { ct } from "../../core/text/ct.ts";
import { isOnlyAtWork } from "../../core/tools/agent/started.ts";
import { pauseTask } from "../../core/tools/agent/tasks.ts";
import { t } from "../../shared/i18n/t.ts";
import { oneLine } from "../../shared/one-line.ts";
import { entryNow, type Watch } from "../../shared/watch.ts";
import { quoted } from "../fences.ts";

const MOST_QUOTED = 100;

const workOf = ({ config }: Watch) => `${config.symbols.join(", ")}: ${config.brief}`;

/** What a conversation has set going since a time (ISO), and what goes on without it: scheduled tasks, cases of the team, watches. */
export class Arranged {
  readonly #rt: Runtime;

  constructor(rt: Runtime) {
    this.#rt = rt;
  }

  /** Its user has stopped what they had asked for. Answers what waits for them now, in their words. */
  stop(talk: number, since: string): string[] {
    return this.#hold(talk, since, () => true);
  }

  /** The same for what they no longer want by what they write now, and for the conditional orders that AIs have set elsewhere. */
  heed(talk: number, since: string, said: string): string[] {
    const held = this.#hold(talk, since, (work) => isWorkAgainst(work, said));
    const orders = holdAgainst(this.#rt, said);
    const unheard = orders.some(
      ({ account, data }) => data.runner === "ea" && !this.#rt.bridge.isConnected(account ?? ""),
    );
    return [
      ...held,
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

  /** The same for what an answer says to have ended, though it has done nothing: its user counts on it. */
  heedClaim(talk: number, since: string, claimed: string): string[] {
    return this.#hold(talk, since, (work) => isWorkAgainst(work, claimed));
  }

  /** For the model: it would say "I won't", and its task would all the same. */
  note(talk: number, since: string): string {
    const { tasks, cases, watches } = this.#of(talk, since);
    const lines = [
      ...tasks.map(({ id, status, due_at, data }) => {
        const when = { pending: `berjalan ${due_at}`, paused: "dijeda, hanya berjalan bila dilanjutkan" }[status];
        return `tugas terjadwal ${id} (${when ?? "sedang dikerjakan AI di Terminal"}): ${quoted(data.prompt, MOST_QUOTED)}`;
      }),
      ...cases.map((one) => {
        const how = sendsYet(one) ? "ordernya dikirim sendiri" : "ordernya menunggu Eksekusi pengguna";
        return `peluang tim ${one.id} (${how}): ${quoted(`${one.symbol}: ${one.request}`, MOST_QUOTED)}`;
      }),
      ...watches.map((watch) => {
        const how = entryNow(watch) === "ask" ? "ordernya menunggu pengguna" : "ordernya dikirim sendiri";
        return `pantauan ${quoted(watch.name)} (${how}): ${quoted(workOf(watch), MOST_QUOTED)}`;
      }),
    ];
    const own =
      lines.length > 0
        ? ` Yang Anda atur di percakapan ini dan belum selesai: ${lines.join("; ")}. Semuanya berjalan tanpa Anda: yang tidak diinginkan pengguna lagi harus dibatalkan dengan cancel_automation atau cancel_team_case, pantauan dimatikan dengan switch_watch, tidak cukup dengan kata-kata.`
        : "";
    return own + this.#heldNote();
  }

  #heldNote(): string {
    const held = this.#rt.automations
      .list("conditional", { status: "pending" })
      .flatMap((row) =>
        row.data.against ? [`${row.id} (${this.#which(row)}): ${quoted(row.data.against, MOST_QUOTED)}`] : [],
      );
    if (held.length === 0) return "";
    return ` Order bersyarat yang ditahan karena tulisan pengguna sampai mereka menekan "Tetap pasang" di Otomasi: ${held.join("; ")}. Yang tidak diinginkan lagi dibatalkan dengan cancel_automation.`;
  }

  #which({ account, data: { order } }: ConditionalRow): string {
    const whose = this.#rt.book.noteName(account);
    return `${order.side} ${order.volume} ${order.symbol}${whose ? `, ${whose}` : ""}`;
  }

  #of(talk: number, since: string) {
    const { automations, team, watches } = this.#rt;
    const made = ["pending", "paused", "done"]
      .flatMap((status) => automations.list("task", { status }))
      .filter(({ data, created_at }) => data.talk === talk && created_at >= since);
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

  #hold(talk: number, since: string, isMeant: (work: string) => boolean): string[] {
    // Whatever the conversation's own call is, this is its user's decision.
    return begin(OWNER, () => {
      const { tasks, cases, watches } = this.#of(talk, since);
      const paused = tasks.filter((row) => isMeant(row.data.prompt) && pauseTask(this.#rt, row));
      const left = cases.filter((one) => sendsYet(one) && isMeant(`${one.symbol}: ${one.request}`));
      const why = ct("Anda menghentikannya di AI Chat, jadi order peluang ini menunggu Eksekusi Anda.");
      for (const { id } of left) this.#rt.team.move(id, stopBeforeOrder(why));
      const asking = watches.filter((watch) => entryNow(watch) !== "ask" && isMeant(workOf(watch)));
      for (const watch of asking) this.#rt.watches.askFirst(watch, Date.now());
      if (asking.length > 0) this.#rt.hooks.onWatchesChanged();
      return [
        ...paused.map(({ id, data }) =>
          t('Tugas terjadwal #{id} ("{prompt}") dijeda dan menunggu Anda di Otomasi.', {
            id,
            prompt: oneLine(data.prompt, MOST_QUOTED),
          }),
        ),
        ...left.map(({ id, symbol }) =>
          t("Order peluang tim #{id} ({symbol}) tidak dikirim sebelum Anda menekan Eksekusi.", { id, symbol }),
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
}
