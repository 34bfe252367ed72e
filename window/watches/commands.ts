import type { WindowApi } from "../../shared/api.ts";
import type { WatchBoardFinding, WatchBoardWatch } from "../../shared/desks.ts";
import { t } from "../../shared/i18n/t.ts";
import { failed, type IpcResult } from "../../shared/result.ts";
import { asksForAccount } from "../account/choice.ts";
import type { CallTool } from "../base/data/tools.ts";
import { executionMode } from "../base/state/execution-mode.ts";
import { unlessHeld } from "../base/state/held-presses.ts";
import { store } from "../base/state/store.ts";
import type { SlipRequest } from "../slip/open-slip.ts";
import { ask, confirm } from "../slip/without-slip.ts";
import { sideText } from "./texts.ts";
import { writtenByAi } from "./written-by-ai.ts";

export interface BoardView {
  error?: string;
  note?: string;
  /** How many commands are under way. */
  running: number;
  editor?: WatchBoardWatch | "new";
  /** `as_of`: the watch's last change when its user was asked. */
  question?: { watch: number; about: "on" | "delete"; as_of?: string };
  /** The findings whose correction was begun from their history line. */
  corrected: readonly number[];
  brief?: { name: string; text: string };
}

interface BoardOutside {
  /** Named in every call: another account may have a watch of the same name, or an order of the same number. */
  account: string | undefined;
  call: CallTool;
  api: Pick<WindowApi, "watchLiftQuota" | "watchRate" | "watchLearn" | "watchBrief" | "watchRunNow">;
  openSlip(request: SlipRequest): void;
  /** Asks for the PIN where that guards the watches that trade by themselves. */
  mayTrade(): Promise<boolean>;
  refresh(): void;
}

type Done = IpcResult & { note?: string };
type Rating = Parameters<WindowApi["watchRate"]>[1];
type RatingOptions = Parameters<WindowApi["watchRate"]>[2];
type Finding = Pick<WatchBoardFinding, "id" | "ticket">;

/** All that the user can do on one account's board. Nothing is changed here: the board is read again afterwards. */
export function boardCommands({ account, call, api, openSlip, mayTrade, refresh }: BoardOutside) {
  const view = store<BoardView>({ running: 0, corrected: [] });
  const show = (change: Partial<BoardView>) => view.set({ ...view.get(), ...change });

  async function run(command: () => Promise<Done>): Promise<boolean> {
    show({ error: undefined, note: undefined, running: view.get().running + 1 });
    const done: Done = await unlessHeld(command).catch(failed);
    show({ running: view.get().running - 1, ...(done.ok ? { note: done.note } : { error: done.error }) });
    refresh();
    return done.ok;
  }

  async function switchTo({ name, updated_at, config }: WatchBoardWatch, enabled: boolean) {
    // One that is on opens orders by itself.
    if (enabled && asksForAccount()) return;
    // An AI may change the watch while its user reads.
    const as_of = enabled ? (view.get().question?.as_of ?? updated_at) : undefined;
    show({ question: undefined });
    if (enabled && config.entry !== "ask" && !(await mayTrade())) return;
    await run(() => call("switch_watch", { account, name, enabled, as_of }));
  }

  /** What an AI is told that trades by itself is guarded like the watch's own settings. */
  const mayTeach = async (watch: WatchBoardWatch | undefined) =>
    !watch?.enabled || watch.config.entry === "ask" || mayTrade();

  async function cancelOrder(ticket: number): Promise<Done> {
    const pressed = executionMode();
    const preview = await ask(call("preview_cancel_order", { account, ticket }));
    const answer = preview.ok ? await confirm({ call }, preview.data, pressed) : preview;
    if (!answer.ok) return { ok: false, error: answer.reason };
    const what = answer.data.executed
      ? "Order {ticket} dibatalkan."
      : "Mode simulasi: pembatalan order {ticket} divalidasi broker, tidak dikirim.";
    return { ok: true, note: t(what, { ticket }) };
  }

  return {
    view,
    show,
    switchTo,
    /**
     * What an AI has written in a watch is asked about before it is switched on. `warns`: so is one that enters by itself, since
     * here it sends real orders, or can't send any.
     */
    async toggle(watch: WatchBoardWatch, warns: boolean) {
      const { id, enabled, updated_at: as_of } = watch;
      const asks = !enabled && (sendsReal(watch, warns) || writtenByAi(watch).length > 0);
      show({ question: asks ? { watch: id, about: "on", as_of } : undefined });
      if (!asks) await switchTo(watch, !enabled);
    },
    remove({ name }: WatchBoardWatch) {
      show({ question: undefined });
      return run(() => call("delete_watch", { account, name }));
    },
    runNow: (watch: WatchBoardWatch) =>
      run(async () => ({ ...(await api.watchRunNow(watch.id)), note: onlyLooksText(watch) })),
    /** Shows the order as it would go now; its slip sends it. */
    send: ({ id, side, symbol }: WatchBoardFinding) =>
      openSlip({
        tool: "preview_watch_finding",
        args: { account, id },
        title: t("Kirim order {side} {symbol}?", { side: sideText(side), symbol }),
      }),
    skip: ({ id }: Finding) => run(() => call("skip_watch_finding", { account, id })),
    cancel: ({ ticket }: Finding) => run(() => cancelOrder(ticket ?? 0)),
    /** `watch`: the finding's, where this changes its corrections. */
    async rate(id: number, rating: Rating, options: RatingOptions = {}, watch?: WatchBoardWatch) {
      if (!(await mayTeach(watch))) return false;
      return run(() => api.watchRate(id, rating, options));
    },
    correct: ({ id }: Finding) => show({ corrected: [...view.get().corrected, id] }),
    async learn(watch: WatchBoardWatch, lesson: Parameters<WindowApi["watchLearn"]>[1]) {
      if (lesson.corrections && !(await mayTeach(watch))) return false;
      return run(() => api.watchLearn(watch.id, lesson));
    },
    liftQuota: () => run(() => api.watchLiftQuota()),
    async openBrief({ id, name }: WatchBoardWatch) {
      const answer = await api.watchBrief(id).catch(failed);
      show(answer.ok ? { brief: { name, text: answer.data ?? "" } } : { error: answer.error });
    },
  };
}

export type BoardCommands = ReturnType<typeof boardCommands>;

/** Whether it sends real orders without asking, once it is on. */
export const sendsReal = ({ config }: WatchBoardWatch, real: boolean): boolean => real && config.entry === "auto";

/** What a watch that is off leaves to its user can still be sent. */
export const onlyLooksText = ({ enabled }: WatchBoardWatch): string | undefined =>
  enabled
    ? undefined
    : t("Pantauan ini mati: AI hanya menganalisa. Tidak ada yang dikirim, diserahkan ke Tim, diubah, atau ditutup.");
