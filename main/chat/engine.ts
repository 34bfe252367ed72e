import type { Thread } from "../../core/call/call.ts";
import { steadyNow } from "../../core/steady-clock.ts";
import type { ChatSettingsView, ChatTranscriptItem } from "../../shared/chat.ts";
import { t } from "../../shared/i18n/t.ts";
import { asSeen } from "../../shared/one-line.ts";
import type { UndoReport } from "../ai/undo.ts";
import type { ProviderInUse } from "../providers/provider.ts";
import { nearLimit, overLimit } from "./limits.ts";
import { withOutcomes } from "./prepared.ts";
import type { ChatStore, CutShort } from "./store.ts";
import { toItems } from "./transcript.ts";
import { ChatTurn, type TurnHooks } from "./turn.ts";

interface ChatHooks extends TurnHooks {
  /** The key of the service that answers now. */
  apiKey: () => string | undefined;
  /** None while Anthropic answers. */
  provider: () => ProviderInUse | undefined;
  /** The model has looked for all its orders whose answers were lost. */
  looked: () => void;
}

/** Answers the user's questions, one at a time in each conversation. */
export class ChatEngine {
  readonly #hooks: ChatHooks;
  readonly #turns = new Map<number, ChatTurn>();
  /** Of each conversation's last question. */
  readonly #threads = new Map<number, Thread>();

  constructor(hooks: ChatHooks) {
    this.#hooks = hooks;
  }

  /** Its conversations. */
  get store(): ChatStore {
    return this.#hooks.store;
  }

  /** Starts an answer, which then goes out as events; or answers why not. */
  send(conv: number, text: string): string | undefined {
    const { store, apiKey, provider, settings, looked } = this.#hooks;
    const since = store.get(conv)?.created_at;
    if (!since) return t("Percakapan tidak ditemukan.");
    if (this.busy(conv)) return t("Asisten masih menjawab. Tunggu atau tekan Hentikan.");
    const key = apiKey();
    if (!key) return t("Belum ada API key. Isi API key Anthropic Anda dulu.");
    const limit = overLimit(settings(), store);
    if (limit) return limit;
    const question = asSeen(text).trim();
    if (!question) return t("Pesan kosong.");
    const { renamed, unheard, looks = new Map(), wishes = store.wishes(conv) } = this.#threads.get(conv) ?? {};
    const thread: Thread = { talk: conv, since, asked: steadyNow(), renamed, unheard, looks, looked, wishes };
    this.#threads.set(conv, thread);
    const turn = new ChatTurn(this.#hooks, conv, thread, key, provider());
    this.#turns.set(conv, turn);
    void this.#follow(conv, turn, question);
    return undefined;
  }

  /** The answer ends for its user at once, so that the next question need not wait for a tool that still runs. */
  stop(conv: number): void {
    const { arranged, store } = this.#hooks;
    this.#end(conv, ({ begun }) => {
      const held = arranged.stop(conv, begun);
      if (held.length === 0) return undefined;
      const notice = [t("Dihentikan."), ...held].join(" ");
      store.noteCutShort(conv, { notice });
      return notice;
    });
  }

  stopAll(): void {
    for (const conv of [...this.#turns.keys()]) this.stop(conv);
  }

  /** The program ends. What was arranged goes on with its next start: nobody has said no to that. */
  quit(): void {
    for (const conv of [...this.#turns.keys()]) this.#end(conv);
  }

  /** Whether an answer is on its way in any conversation. */
  get answers(): boolean {
    return this.#turns.size > 0;
  }

  busy(conv: number): boolean {
    return this.#turns.has(conv);
  }

  /** The conversation as the window shows it, with what the answer on its way has said since the last stored message. */
  items(conv: number): ChatTranscriptItem[] {
    const { store, outcomeOf } = this.#hooks;
    const items = withOutcomes(toItems(store.messages(conv), this.busy(conv)), outcomeOf);
    const text = this.#turns.get(conv)?.said;
    return text ? [...items, { kind: "assistant", text }] : items;
  }

  /** Why its last question has no whole answer, for a window that hasn't heard it or was loaded anew. */
  cutShort(conv: number): CutShort | undefined {
    const why = this.busy(conv) ? undefined : this.#hooks.store.cutShort(conv);
    return why && !why.notice && !why.error ? { notice: t("Dihentikan.") } : why;
  }

  /** The heads-up before a spending limit. */
  warning(settings: ChatSettingsView): string | undefined {
    return nearLimit(settings, this.#hooks.store);
  }

  /** The model would take for there what its user has put back. */
  notePutBack({ talks, parts, later, chart, settings }: UndoReport): void {
    const { store } = this.#hooks;
    const done = [...parts, ...(chart ? ["chart"] : []), ...settings];
    const back = [...done, ...(later.length > 0 ? ["alerts"] : [])];
    for (const conv of talks) {
      store.notePutBack(conv, [...new Set([...store.putBack(conv), ...back])]);
      if (done.length > 0) store.markPutBack(conv, done);
    }
  }

  #end(conv: number, hold?: (turn: ChatTurn) => string | undefined): void {
    const turn = this.#turns.get(conv);
    if (!turn) return;
    let notice: string | undefined;
    try {
      turn.stop();
    } finally {
      // The answer ends for its user even if what it has said and cost can't be written down.
      try {
        notice = hold?.(turn);
      } finally {
        this.#done(conv, notice ?? t("Dihentikan."));
      }
    }
  }

  async #follow(conv: number, turn: ChatTurn, question: string): Promise<void> {
    try {
      const notice = await turn.answer(question);
      if (!turn.stopped) this.#done(conv, notice);
    } catch (error) {
      if (turn.stopped) return;
      this.#turns.delete(conv);
      this.#hooks.emit({ conv, type: "error", message: (error as Error).message, ...this.#costs(conv) });
    }
  }

  #done(conv: number, notice: string | undefined): void {
    this.#turns.delete(conv);
    const warning = this.warning(this.#hooks.settings());
    this.#hooks.emit({ conv, type: "done", ...this.#costs(conv), notice, warning });
  }

  #costs(conv: number): { costConv: number; costToday: number } {
    const { store } = this.#hooks;
    try {
      return { costConv: store.costOf(conv), costToday: store.costToday() };
    } catch {
      // The window must hear of the end even when the store fails.
      return { costConv: 0, costToday: 0 };
    }
  }
}
