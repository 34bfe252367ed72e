/*
 * Words what became of a scheduled task or of an order that waits for a condition, and why a
 * request about one was turned down. An entry gives `wording` the same facts told three ways: `ai`
 * in English for a model, often naming the tool to call next, `id` in Indonesian and `en` in
 * English for the user. Plain texts are mostly templates with the facts' names in braces; a text
 * that drops a part or picks between sentences is a function of the facts. task_left_out also
 * takes `say`, through which causeOf turns nested reasons into text in the reader's language.
 * Nothing is kept between calls.
 */
import { quotable } from "../outside-ai.ts";
import { errorIn, whyLeftOut } from "../task-result.ts";
import { wibMoment } from "../wib.ts";
import { moment, type Reason, wording } from "./wording.ts";

/**
 * The facts of task_left_out, which its three texts use unevenly: `ai` reads `result` and `again`
 * but not `why`, while `id` and `en` read `why` and leave `again` out. A fact added here shows up
 * nowhere until a text names it.
 */
export interface LeftOutTask {
  number: number;
  prompt: string;
  /** Older events don't have it. */
  due?: string;
  /**
   * Goes word for word into the brackets of the `ai` text. Users don't get it directly: causeOf
   * hands it to whyLeftOut, and to errorIn as well when there is no `why`.
   */
  result: string;
  /**
   * Absent and empty are not the same. Without a list causeOf falls back on errorIn(result); an
   * empty list joins to "", which `??` lets through, so that fallback is not taken.
   */
  why?: readonly Reason[];
  /**
   * Picks only the last part of the `ai` text: whether a next run is still to come, or the task
   * won't run by itself any more.
   */
  again: boolean;
}

/** Within a sentence that goes on. */
const bracketed = (text: string): string => (text ? ` (${text.replace(/\.$/, "")})` : "");

/**
 * The optional chain ends as a whole when `why` is undefined, so `??` then takes errorIn(result).
 * Two reasons are said one after the other with a space between, and whyLeftOut makes the final
 * cause from that text and `result`. An empty cause leaves no brackets behind, so the sentence
 * around it reads on without a gap. `say` has to be the one handed to the same text, or the cause
 * would come out in another language than its sentence.
 */
const causeOf = ({ result, why }: LeftOutTask, say: (reason: Reason) => string): string =>
  bracketed(whyLeftOut(result, why?.map(say).join(" ") ?? errorIn(result)));

/** What is set to happen later: scheduled tasks, and orders that wait for a condition. */
export const TASK_REASONS = {
  task_gone: wording<{ number: number }>({
    ai: "no scheduled task {number}",
    id: "Tugas terjadwal #{number} sudah tidak ada.",
    en: "Scheduled task #{number} is no longer there.",
  }),
  tasks_full: wording<{ most: number }>({
    ai: "{most} tasks are already scheduled; cancel one first",
    id: "Sudah ada {most} tugas terjadwal. Batalkan satu dulu di Otomasi.",
    en: "There are already {most} scheduled tasks. Cancel one first, in Automation.",
  }),
  routine_without_schedule: wording<{ most: number }>({
    ai: "the routine is saved, but {most} tasks are already scheduled; cancel one first to schedule it",
    id: "Rutinitas tersimpan, tetapi belum terjadwal: sudah ada {most} tugas terjadwal. Batalkan satu dulu di Otomasi.",
    en: "The routine is saved but not scheduled: there are already {most} scheduled tasks. Cancel one first, in Automation.",
  }),
  task_over: wording<{ number: number; status: string }>({
    // Only the model is given the raw status word; the two user texts take `number` alone, so a
    // new status needs no translation here.
    ai: ({ number, status }) => `task ${number} is not waiting any more (status ${status})`,
    id: ({ number }) => `Tugas terjadwal #${number} sudah tidak menunggu.`,
    en: ({ number }) => `Scheduled task #${number} is no longer waiting.`,
  }),
  task_begun: wording<{ number: number }>({
    ai: "task {number} was started already and may still be at work, so it was NOT run a second time. If the user wants it twice, they run it again in Automation",
    id: "Tugas ini sudah dimulai. Bila dijalankan lagi sekarang, tugas ini berjalan dua kali.",
    en: "This task has started already. If you run it again now, it runs twice.",
  }),
  task_stopped: wording<{ number: number }>({
    ai: "the user has stopped scheduled task {number}, which you were given, so whatever is still to be sent, closed, changed or scheduled for it is refused. Do not go on with it unless they ask. If they have asked you for this since then, call again.",
    id: "Tidak dilakukan: Anda sudah menghentikan tugas terjadwal #{number}.",
    en: "Not done: you have stopped scheduled task #{number}.",
  }),
  task_not_paused: wording<{ number: number }>({
    ai: "task {number} is not paused",
    id: "Tugas terjadwal #{number} tidak sedang dijeda.",
    en: "Scheduled task #{number} isn't paused.",
  }),
  task_already_paused: wording<{ number: number }>({
    ai: "task {number} is already paused",
    id: "Tugas terjadwal #{number} sudah dijeda.",
    en: "Scheduled task #{number} is already paused.",
  }),
  /** `users`: it waits for its user's word, and an AI wants it to run. */
  task_paused: wording<{ number: number; users: boolean }>({
    // `users` decides who may resume. When true, the model is told to leave that to the user in
    // Automation; when false, it is told to resume the task first. The user's own texts are the
    // same in both cases.
    ai: ({ number, users }) =>
      users
        ? `task ${number} is paused until the user wants it to go on, so it was not run. Tell them; they resume it in Automation`
        : `task ${number} is paused; resume it first`,
    id: "Tugas terjadwal #{number} sedang dijeda. Lanjutkan dulu.",
    en: "Scheduled task #{number} is paused. Resume it first.",
  }),
  /** `why`: what is known beside the `result`. `again`: it has a later run. */
  task_left_out: wording<LeftOutTask>({
    // `due` is parsed to milliseconds for wibMoment, and the zone is written after it here. An
    // absent or empty `due` gives "at its time" instead, which keeps Date.parse from being called
    // without a date. The prompt stands between double quotes in the middle of the text, with
    // instructions after it, so it goes through quotable first.
    ai: ({ number, prompt, due, result, again }) =>
      `scheduled task ${number} did NOT run ${due ? `at ${wibMoment(Date.parse(due))} WIB` : "at its time"} (${result}): "${quotable(prompt)}". ${again ? "Its next run is still to come" : "It won't run by itself any more"}: tell the user. schedule_task sets it for another time`,
    // Here `moment` gets the `due` string itself, unparsed, and no zone is added. The cause comes
    // before the colon and the prompt last, so a long prompt can't split the sentence. Without
    // `due`, "waktunya" completes "pada".
    id: (facts, say) =>
      `Tugas terjadwal #${facts.number} tidak berjalan pada ${facts.due ? moment(facts.due) : "waktunya"}${causeOf(facts, say)}: ${facts.prompt}`,
    en: (facts, say) =>
      `Scheduled task #${facts.number} did not run ${facts.due ? `on ${moment(facts.due)}` : "at its time"}${causeOf(facts, say)}: ${facts.prompt}`,
  }),
  task_cut: wording<{ number: number; prompt: string }>({
    // A function because of quotable, which a template has no place for. The model is told to look
    // at what is left undone before run_now, since the cut run may have done part of its work
    // already.
    ai: ({ number, prompt }) =>
      `scheduled task ${number} was cut short, as the app or its AI ended first, and may be unfinished: "${quotable(prompt)}". Look at what is left undone, and tell the user; update_task with run_now runs it again`,
    id: "Tugas terjadwal #{number} terputus dan mungkin belum selesai, karena ZUV atau AI-nya berhenti lebih dulu: {prompt}",
    en: "Scheduled task #{number} was cut short and may be unfinished, since ZUV or its AI ended first: {prompt}",
  }),
  /** Its AI was `refused` that, or has only prepared it, and hasn't done it since: told in its user's words. */
  task_refused: wording<{ number: number; prompt: string; refused: string }>({
    ai: 'scheduled task {number} ran, but its AI has not done all of it ({refused}): "{prompt}"',
    // `bracketed` lets the sentence go on to its colon: "The market is closed." becomes " (The
    // market is closed)", without its full stop. An empty `refused` adds nothing at all.
    id: ({ number, prompt, refused }) =>
      `Tugas terjadwal #${number} berjalan, tetapi ada yang belum terlaksana${bracketed(refused)}: ${prompt}`,
    en: ({ number, prompt, refused }) =>
      `Scheduled task #${number} ran, but something was not done${bracketed(refused)}: ${prompt}`,
  }),
  /** The first and the last of the runs that were missed before its newest, which may still be made. */
  task_runs_missed: wording<{ number: number; prompt: string; from: string; to: string }>({
    // `from` and `to` are compared as strings, so a single missed run must come with both ends
    // written the same way; otherwise it is told as a range.
    ai: ({ number, prompt, from, to }) => {
      // Keeps the order of the pair, so `first` belongs to `from` and `last` to `to`. Each gets
      // its own WIB, as a range names both.
      const [first, last] = [from, to].map((at) => `${wibMoment(Date.parse(at))} WIB`);
      // With equal ends only `first` is used: "at A WIB". With two it reads "at any of its times
      // from A WIB to B WIB", which covers the runs in between without listing them.
      const when = from === to ? `at ${first}` : `at any of its times from ${first} to ${last}`;
      return `scheduled task ${number} did NOT run ${when} (the app was closed, the computer slept, or it could not start): "${quotable(prompt)}". Tell the user. This isn't about its later runs: list_automations tells how the last one went`;
    },
    // Makes the same choice between one run and a range as `ai`, but leaves out the advice on
    // list_automations, which is a tool of the model.
    id: ({ number, prompt, from, to }) => {
      const when = from === to ? `pada ${moment(from)}` : `dari ${moment(from)} sampai ${moment(to)}`;
      return `Tugas terjadwal #${number} tidak berjalan ${when} (ZUV tidak terbuka, komputer tidur, atau tugasnya belum bisa dimulai): ${prompt}`;
    },
    en: ({ number, prompt, from, to }) => {
      const when = from === to ? `on ${moment(from)}` : `from ${moment(from)} to ${moment(to)}`;
      return `Scheduled task #${number} did not run ${when} (ZUV was not open, the computer was asleep, or it could not start yet): ${prompt}`;
    },
  }),
  task_elsewhere: wording<{ number: number; account: string }>({
    ai: 'scheduled task {number} belongs to account "{account}", not to the one that you named, so nothing was changed. list_automations tells the account of each',
    id: "Tugas terjadwal #{number} milik akun {account}, jadi tidak ada yang diubah.",
    en: "Scheduled task #{number} belongs to account {account}, so nothing was changed.",
  }),
  task_without_run: wording<{ number: number }>({
    ai: "task {number} has no run left: its date has passed. Give it a new schedule, or cancel it",
    id: "Jadwal tugas #{number} sudah lewat. Beri jadwal baru, atau batalkan.",
    en: "The date of task #{number} has passed. Give it a new schedule, or cancel it.",
  }),

  automation_gone: wording<{ number: number }>({
    ai: "no conditional order or scheduled task {number}",
    id: "Order bersyarat atau tugas #{number} sudah tidak ada.",
    en: "There is no conditional order or task #{number} any more.",
  }),
  /** Nothing is left to cancel; `doubt` tells of an order that may have been sent, `case` of one that the task opened. */
  automation_over: wording<{ number: number; status: string; order?: string; doubt?: string; case?: number }>({
    // `case` is a reserved word and can't name a variable, hence `open`. The two additions are
    // independent here, so the model can get both. Number 7 with status "done" and case 3 gives "7
    // is not waiting any more (status done). Team case 3, which it opened, goes on:
    // cancel_team_case stops it".
    ai: ({ number, status, doubt, case: open }) =>
      `${number} is not waiting any more (status ${status})${doubt ? `: ${doubt}` : ""}${open ? `. Team case ${open}, which it opened, goes on: cancel_team_case stops it` : ""}`,
    // Unlike `ai`, this tells one outcome only, and the order of the checks decides which: doubt,
    // then an open case, then the status.
    id: ({ number, status, order, doubt, case: open }) => {
      // `order` also tells the two kinds apart: with it the subject is a conditional order,
      // without it a scheduled task.
      const over = `${order ? `Order bersyarat ${order}` : "Tugas terjadwal"} (#${number}) sudah tidak menunggu`;
      // Has to come before the check of the status, or an order that only may have gone out could
      // be told as sent, or as nothing to cancel. `doubt` serves as a mere flag here; its words go
      // to the model alone.
      if (doubt) return `${over}, dan order-nya MUNGKIN sudah terkirim. Periksa posisi dan order pending.`;
      if (open) return `${over}, tetapi peluang #${open} yang dibukanya tetap berjalan. Lihat di Tim.`;
      return status === "sent"
        ? `${over}: order-nya sudah terkirim. Periksa posisi dan order pending.`
        : `${over}, jadi tidak ada yang dibatalkan.`;
    },
    // Follows the same order of checks as `id`; a change to one has to be made in both, or the two
    // languages would tell different outcomes.
    en: ({ number, status, order, doubt, case: open }) => {
      const over = `${order ? `The conditional order ${order}` : "The scheduled task"} (#${number}) is no longer waiting`;
      if (doubt) return `${over}, and its order MAY have been sent. Check the positions and pending orders.`;
      if (open) return `${over}, but case #${open}, which it opened, goes on. Look at it in Team.`;
      // Reached only without doubt and without an open case. For number 12 with an order and
      // status "sent", the user is told that the order has been sent and where to look; with
      // another status, that there is nothing to cancel.
      return status === "sent"
        ? `${over}: its order has been sent. Check the positions and pending orders.`
        : `${over}, so there is nothing to cancel.`;
    },
  }),
  conditional_order_leaving: wording<{ number: number; order: string }>({
    ai: "conditional order {number} ({order}) has met its condition and is being sent right now, so it cannot be cancelled any more; list_automations with only_waiting false tells what became of it",
    id: "Order bersyarat {order} (#{number}) sedang dikirim, jadi tidak bisa dibatalkan lagi. Lihat sebentar lagi di posisi dan order pending.",
    en: "The conditional order {order} (#{number}) is being sent right now, so it can't be cancelled any more. Look at the positions and pending orders in a moment.",
  }),
  conditional_orders_full: wording<{ most: number }>({
    ai: "{most} conditional orders are already waiting on this account; cancel one first",
    id: "Sudah ada {most} order bersyarat yang menunggu di akun ini. Batalkan satu dulu di Otomasi.",
    en: "There are already {most} conditional orders waiting on this account. Cancel one first, in Automation.",
  }),
  conditional_order_elsewhere: wording<{ number: number }>({
    ai: "conditional order {number} belongs to another account",
    id: "Order bersyarat #{number} milik akun lain. Pilih akun itu dulu.",
    en: "Conditional order #{number} belongs to another account. Choose that account first.",
  }),
  conditional_order_out_of_reach: wording<{ number: number }>({
    ai: "conditional order {number} is kept by the EA in MT5, and MT5 is not connected: it is NOT cancelled and can still send its order. Open MT5 and cancel it again, or remove the EA from the chart",
    id: "Order bersyarat #{number} dijaga EA di MT5, dan MT5 tidak terhubung, jadi belum bisa dibatalkan. Buka MT5 lalu batalkan lagi, atau lepas EA dari chart.",
    en: "Conditional order #{number} is kept by the EA in MT5, and MT5 isn't connected, so it can't be cancelled yet. Open MT5 and cancel it again, or take the EA off its chart.",
  }),
  condition_already_true: wording<{ bid: number }>({
    ai: "the condition is already true (bid {bid}); it would send at once. Use preview_order for an order now",
    id: "Syaratnya sudah terpenuhi (bid {bid}), jadi order akan langsung terkirim. Buat order biasa saja.",
    en: "The condition is already true (bid {bid}), so the order would go out at once. Place an ordinary order instead.",
  }),
};
