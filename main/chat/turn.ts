import { randomUUID } from "node:crypto";
import { once } from "node:events";
import { isDeepStrictEqual } from "node:util";
import type Anthropic from "@anthropic-ai/sdk";
import { AnthropicError, APIConnectionError, APIError, APIUserAbortError } from "@anthropic-ai/sdk";
import type { MessageStream } from "@anthropic-ai/sdk/lib/MessageStream";
import type {
  ContentBlockParam,
  Message,
  ToolResultBlockParam,
  ToolUseBlock,
  Usage,
} from "@anthropic-ai/sdk/resources/messages";
import type { TradingAccount } from "../../core/accounts/trading-account.ts";
import { begin, type Thread } from "../../core/call/call.ts";
import { sleepCount, steadyNow } from "../../core/steady-clock.ts";
import type { UserWish } from "../../core/store/context/records.ts";
import { changedWishes, noteWishes } from "../../core/tools/changed-wishes.ts";
import { CORE_TOOLS, LEADING_TOOLS } from "../../core/tools/rights.ts";
import type { ChatSettingsView, ChatStreamEvent, ChatTranscriptItem, ToolStep } from "../../shared/chat.ts";
import { t } from "../../shared/i18n/t.ts";
import { recordOf } from "../../shared/is-record.ts";
import type { SlipOffer, TradePreview } from "../../shared/orders.ts";
import { refuse } from "../../shared/refusals/refusals.ts";
import type { Reason } from "../../shared/refusals/wording.ts";
import { failed, type IpcResult } from "../../shared/result.ts";
import { accountOf } from "../ai/activity-outcome.ts";
import { anthropicClient, providerClient } from "../providers/client.ts";
import { explain, explainOther, withoutKey } from "../providers/errors.ts";
import { otherPrice, usageRow } from "../providers/prices.ts";
import type { ProviderInUse } from "../providers/provider.ts";
import { isWholeInput } from "../providers/tool-input.ts";
import type { ToolHost } from "../tool-host.ts";
import type { Arranged } from "./arranged.ts";
import { claimedEnds, claimsDeed, isBareYes, wantsDeed, wantsOrders } from "./claims.ts";
import {
  type ChatContext,
  changedWishesNote,
  contextNote,
  cutShortNote,
  FROM_APP,
  nothingDoneNote,
  putBackNote,
} from "./context.ts";
import { sendable, writtenLately } from "./history.ts";
import { historyWindow } from "./history-window.ts";
import { overLimit } from "./limits.ts";
import { type OutcomeOf, ordersNote, withOutcomes } from "./prepared.ts";
import { systemPrompt } from "./prompt.ts";
import { resultText } from "./result-text.ts";
import { type ChatMessage, type ChatStore, type CutShort, whyCut } from "./store.ts";
import { endOf, hasActed, hasTraded, lastAnswer, toItems } from "./transcript.ts";

const MAX_CALLS = 16;
const MAX_TOKENS = 16_000;
const MAX_TITLE = 48;
/** What its user has written earlier may be about something else. */
const LATELY_MS = 60 * 60_000;
/** A request that is too long goes out again with less: no service tells beforehand how much it takes. */
const MAX_SHORTENED = 3;
/** How many replies in a row may break off and be asked for again. */
const MAX_BROKEN = 2;

export interface TurnHooks {
  tools: Pick<ToolHost, "chatTools" | "call">;
  store: ChatStore;
  /** The address of Anthropic's API, if it is another. */
  baseURL?: string;
  settings: () => ChatSettingsView;
  emit: (event: ChatStreamEvent) => void;
  /** Told of every finished tool call. */
  called: (tool: string, input: Record<string, unknown>, answer: IpcResult) => void;
  /** Shows the user the order that was prepared, wherever they are in the window. */
  offer: (offer: SlipOffer) => void;
  /** What became of a previewed order; undefined while its user may still answer it. */
  outcomeOf: OutcomeOf;
  context: () => Promise<ChatContext>;
  /** What the user wishes now, on all accounts. */
  wishes: () => readonly UserWish[];
  /** What the conversations have set going. */
  arranged: Pick<Arranged, "stop" | "heed" | "heedClaim" | "goesOn" | "waiting" | "note">;
  /** The one that its user has in mind, if it is clear which. */
  account: () => TradingAccount | undefined;
}

/** Everything that answers one question: calls of the model, and of the tools that it asks for. */
export class ChatTurn {
  readonly #hooks: TurnHooks;
  readonly #conv: number;
  readonly #key: string;
  readonly #provider: ProviderInUse | undefined;
  readonly #client: Anthropic;
  /** The user may look at another one before the answer is there. */
  readonly #account: TradingAccount | undefined;
  readonly #thread: Thread;
  /** What its user has written of late, the question last. */
  #written: readonly string[] = [];
  /** The question alone has had something wait, and says so. */
  #hasHeld = false;
  #messages: ChatMessage[] = [];
  #shortened = 0;
  #stream: MessageStream | undefined;
  /** What the reply on its way has taken so far. */
  #unpaid: { model: string; usage: Usage } | undefined;
  #said = "";
  /** The orders that this answer has prepared. */
  readonly #prepared: { name: string; input: object }[] = [];
  readonly #stop = new AbortController();
  readonly #sleeps = sleepCount();
  readonly begun = new Date().toISOString();

  /** The key and the service stay the same until the answer is there. */
  constructor(hooks: TurnHooks, conv: number, thread: Thread, key: string, provider: ProviderInUse | undefined) {
    this.#hooks = hooks;
    this.#conv = conv;
    this.#thread = thread;
    this.#key = key;
    this.#provider = provider;
    this.#account = hooks.account();
    this.#client = provider ? providerClient(provider.baseURL, key) : anthropicClient(key, hooks.baseURL);
  }

  get stopped(): boolean {
    return this.#stop.signal.aborted;
  }

  /** The text of the reply on its way, which isn't stored yet. */
  get said(): string {
    return this.#said;
  }

  /** A tool that runs goes on, and its result is stored; but no click is made that is still on its way. */
  stop(): void {
    this.#stop.abort();
    this.#stream?.abort();
    this.#pay();
    this.#keepSaid();
  }

  /** Answers why it ended early, if it did. Its errors are worded for the user. */
  async answer(question: string): Promise<string | undefined> {
    const since = new Date(Date.now() - LATELY_MS).toISOString();
    const { store, outcomeOf } = this.#hooks;
    this.#written = writtenLately(withOutcomes(toItems(store.messages(this.#conv, since)), outcomeOf), question);
    await this.#ask(question);
    try {
      const notice = await this.#work();
      this.#noteEnd(notice === undefined ? undefined : { notice });
      return notice;
    } catch (failure) {
      const why = this.#provider ? explainOther(this.#provider.name, failure) : explain(failure);
      const error = withoutKey(why, this.#key);
      this.#noteEnd({ error });
      throw new Error(error, { cause: failure });
    } finally {
      this.#keepSaid();
    }
  }

  async #ask(question: string): Promise<void> {
    const { store, context, outcomeOf, arranged } = this.#hooks;
    const { since = "" } = this.#thread;
    this.#emit({ type: "start" });
    // Before anything that takes time: it may be due.
    const held = arranged.heed(this.#conv, since, question, this.#account?.key);
    this.#hasHeld = held.length > 0;
    this.#messages = store.messages(this.#conv);
    const isFirst = this.#messages.length === 0;
    const items = toItems(this.#messages);
    const orders = ordersNote(withOutcomes(items, outcomeOf)) + nothingDoneNote(items);
    // A slow terminal must not keep a stopped question from the conversation.
    const stopped = once(this.#stop.signal, "abort").then(() => "");
    const state = await Promise.race([context().then(contextNote), stopped]);
    const wishes = this.#changedWishes();
    const cutShort = store.cutShort(this.#conv);
    const note = [
      state,
      wishes,
      cutShortNote(cutShort),
      putBackNote(store.putBack(this.#conv)),
      orders,
      arranged.note(this.#conv, since, this.#account?.key),
    ].join("");
    if (cutShort) store.markTold(this.#conv, whyCut(cutShort));
    this.#keep({
      role: "user",
      content: [
        { type: "text", text: note },
        { type: "text", text: question },
      ],
      account: this.#account?.key,
    });
    if (held.length > 0) store.markTold(this.#conv, held.join(" "));
    store.notePutBack(this.#conv, []);
    // Holds until the answer is there, also after a stop or a kill.
    store.noteCutShort(this.#conv, {});
    if (!isFirst) return;
    const title = question.length > MAX_TITLE ? `${question.slice(0, MAX_TITLE - 1)}…` : question;
    store.rename(this.#conv, title);
    this.#emit({ type: "title", title });
  }

  /** An earlier answer may go by what its user has changed since. */
  #changedWishes(): string {
    const { wishes } = this.#hooks;
    if (!this.#thread.wishes) return "";
    const [now, key] = [wishes(), this.#account?.key];
    const changed = changedWishes(this.#thread, now, key);
    noteWishes(this.#thread, now, key);
    return changedWishesNote(changed);
  }

  /** A stopped one was told as such, and the next question may be under way. */
  #noteEnd(why: CutShort | undefined): void {
    if (!this.stopped) this.#hooks.store.noteCutShort(this.#conv, why);
  }

  async #work(): Promise<string | undefined> {
    const { store, settings: settingsNow } = this.#hooks;
    let broken = 0;
    let cleaned = false;
    for (let call = 0; call < MAX_CALLS && !this.stopped; call++) {
      const settings = settingsNow();
      const why = overLimit(settings, store);
      if (why) return t("Berhenti. {why}", { why });

      let reply: Message;
      this.#thread.read = steadyNow();
      try {
        reply = await this.#reply(settings);
        broken = 0;
      } catch (error) {
        if (!cleaned && isStaleThinking(error)) {
          cleaned = true;
          if (store.dropThinking(this.#conv) === 0) throw error;
          this.#messages = store.messages(this.#conv);
        } else if (isTooLong(error)) {
          if (!this.#shorten(settings)) throw error;
        } else if (!this.#brokeOff(error) || ++broken > MAX_BROKEN) throw error;
        continue;
      }
      // What the reply had said was stored when it was stopped.
      if (this.stopped) return undefined;

      const uses = reply.content.filter((block) => block.type === "tool_use");
      if (isCutOff(reply)) {
        return t("Jawaban terpotong karena terlalu panjang. Coba minta bagian yang lebih kecil.");
      }
      if (reply.stop_reason === "refusal") return t("Asisten tidak melanjutkan permintaan ini.");
      this.#said = "";
      nameApart(uses);
      this.#keep({ role: "assistant", content: reply.content });
      if (reply.stop_reason === "pause_turn") continue;
      if (uses.length === 0) {
        const answer = lastAnswer(toItems(this.#messages, true));
        this.#heedEnd(answer);
        const isBlank = answer.at(-1)?.kind !== "assistant" && !hasActed(answer);
        return isBlank ? t("Asisten tidak menulis jawaban. Coba tanyakan lagi.") : undefined;
      }

      for (const use of uses) {
        // Kept one by one: after a stop or a kill, an order that went out must not be told as stopped.
        this.#keep(
          this.#withPutBack(this.stopped ? failure(use, t("Dihentikan oleh pengguna.")) : await this.#run(use)),
        );
      }
    }
    if (this.stopped) return undefined;
    return t('Asisten berhenti setelah {n} langkah dan mungkin belum selesai. Tulis "lanjutkan" untuk meneruskan.', {
      n: MAX_CALLS,
    });
  }

  /** What the answer only says to have ended waits, and its user reads what goes on, though they may not want it any more. */
  #heedEnd(answer: ChatTranscriptItem[]): void {
    const { store, arranged } = this.#hooks;
    const { since = "" } = this.#thread;
    const key = this.#account?.key;
    const said = answer.map((item) => (item.kind === "assistant" ? item.text : "")).join("\n");
    const ended = claimedEnds(said);
    const inWords = !hasActed(answer);
    // What was prepared or changed tells of itself, and asked for again it would come twice.
    const held = ended && inWords ? arranged.heedClaim(this.#conv, since, ended, key) : [];
    const asked = this.#written.at(-1) ?? "";
    const isOpen = !this.#hasHeld && held.length === 0 && wantsDeed(asked);
    const isYes = isOpen && inWords && isBareYes(said.trim());
    const hasLooked = answer.some(({ kind }) => kind === "tool");
    // "Both are off" may stand behind the end of one.
    const hasEnded = answer.some((item) => item.kind === "tool" && item.name === "cancel_automation");
    // "Cancel my limit and set an alert": only the alert may have been set.
    const isAside = isOpen && !inWords && !hasTraded(answer) && wantsOrders(asked);
    const told = [
      ...held,
      ...arranged.goesOn(this.#conv, since, asked, key, isOpen && (inWords || hasEnded)),
      ...(isYes ? arranged.waiting() : []),
      // A clear claim of a deed is told in any case.
      ...(isYes && !claimsDeed(said, hasLooked)
        ? [t("Jawaban ini sendiri tidak menyiapkan dan tidak mengubah apa pun.")]
        : []),
      ...(isAside ? [t("Jawaban ini sendiri tidak menyiapkan dan tidak mengubah order atau posisi.")] : []),
    ];
    if (told.length > 0) store.markTold(this.#conv, told.join(" "));
  }

  async #reply(settings: ChatSettingsView): Promise<Message> {
    const provider = this.#provider;
    const { chatTools } = this.#hooks.tools;
    if (this.#said) {
      this.#said = "";
      this.#emit({ type: "again" });
    }
    const model = provider?.chatModel ?? settings.model;
    const stream = this.#client.messages.stream({
      model,
      max_tokens: MAX_TOKENS,
      system: systemPrompt(),
      tools: chatTools.filter(({ name }) => !provider?.core || CORE_TOOLS.has(name)),
      messages: sendable(this.#window(settings), !provider),
      ...(!provider && { cache_control: { type: "ephemeral" }, output_config: { effort: settings.effort } }),
    });
    this.#stream = stream;
    const inputs: string[] = [];
    stream.on("streamEvent", (event, { usage }) => {
      if (!this.stopped) this.#unpaid = { model, usage };
      if (event.type !== "content_block_delta" || event.delta.type !== "input_json_delta") return;
      inputs[event.index] = (inputs[event.index] ?? "") + event.delta.partial_json;
    });
    stream.on("text", (delta) => {
      if (this.stopped) return;
      this.#said += delta;
      this.#emit({ type: "text", delta });
    });
    try {
      const reply = await stream.finalMessage();
      if (!isCutOff(reply) && !inputs.every(isWholeInput)) {
        throw new AnthropicError(t("jawaban dari layanan AI terputus"));
      }
      return reply;
    } finally {
      this.#pay();
    }
  }

  #window({ historyTurns }: ChatSettingsView): ChatMessage[] {
    return historyWindow(this.#messages, historyTurns, this.#shortened);
  }

  /** Answers whether the next request has less than the last one. */
  #shorten(settings: ChatSettingsView): boolean {
    const refused = this.#window(settings);
    while (this.#shortened < MAX_SHORTENED) {
      this.#shortened++;
      if (!isDeepStrictEqual(this.#window(settings), refused)) return true;
    }
    return false;
  }

  /** Replies that were stopped or broke off cost as well. */
  #pay(): void {
    const unpaid = this.#unpaid;
    if (!unpaid) return;
    this.#unpaid = undefined;
    this.#hooks.store.addUsage(
      this.#conv,
      usageRow(unpaid.model, unpaid.usage, this.#provider && otherPrice(this.#provider)),
    );
  }

  /** The reply had begun, and its line or its service failed: another try may go well. */
  #brokeOff(error: unknown): boolean {
    if (!(error instanceof APIError)) return error instanceof AnthropicError;
    if (error instanceof APIUserAbortError || !this.#stream?.response) return false;
    return error instanceof APIConnectionError || error.type === "api_error";
  }

  /** Answers its result as a message. */
  async #run(use: ToolUseBlock): Promise<ToolResult> {
    const { id, name } = use;
    const input = recordOf(use.input);
    const step = (rest: Omit<ToolStep, "id" | "name" | "input">) =>
      this.#emit({ type: "tool", id, name, input, ...rest });

    step({ status: "running" });
    const answer = await this.#call(name, input);
    this.#hooks.called(name, input, answer);
    if (!answer.ok) {
      const { error, why } = answer;
      const account = accountOf(name, { ...answer, text: error });
      step({ status: "error", error, why, account });
      return { ...failure(use, error, why), account };
    }
    const end = endOf(name, () => answer.data);
    step(end);
    if (end.preview !== undefined && hasToken(answer.data) && !this.stopped) {
      this.#prepared.push({ name, input });
      this.#hooks.offer({ client: "chat", ai: "chat", talk: this.#conv, tool: name, preview: answer.data });
    }
    return resultOf(use, { content: resultText(answer.data) });
  }

  /** The model would go on as if what its user has put back meanwhile were still there. */
  #withPutBack(result: ToolResult): ChatMessage {
    const { store } = this.#hooks;
    const note = putBackNote(store.putBack(this.#conv));
    if (!note) return result;
    store.notePutBack(this.#conv, []);
    return { ...result, content: [...result.content, { type: "text", text: `${FROM_APP}${note}` }] };
  }

  async #call(name: string, input: Record<string, unknown>): Promise<IpcResult> {
    // An order that the user asked for before a sleep of the computer would go out at the prices of after it.
    if (LEADING_TOOLS.has(name) && sleepCount() !== this.#sleeps) return failed(refuse("slept_since_asked"));
    // A model that repeats itself would have its user close half a position twice.
    if (this.#prepared.some((order) => isDeepStrictEqual(order, { name, input }))) {
      return failed(refuse("prepared_before"));
    }
    return begin({ kind: "ai", client: "chat" }, () => this.#hooks.tools.call(name, input), {
      account: this.#account,
      thread: this.#thread,
      signal: this.#stop.signal,
      said: this.#written,
    });
  }

  /** What the user has read of a reply that doesn't come to its end stays. Later, neither they nor the model take it for a whole one. */
  #keepSaid(): void {
    const said = this.#said.trimEnd();
    this.#said = "";
    if (!said) return;
    const text = `${said}\n\n${t("(Jawaban terputus di sini.)")}`;
    this.#keep({ role: "assistant", content: [{ type: "text", text }] });
  }

  #keep(message: ChatMessage): void {
    const { store } = this.#hooks;
    store.append(this.#conv, message);
    if (this.#thread.wishes) store.noteWishes(this.#conv, this.#thread.wishes);
    this.#messages.push(message);
  }

  #emit(event: WithoutConv<ChatStreamEvent>): void {
    this.#hooks.emit({ conv: this.#conv, ...event });
  }
}

const isCutOff = ({ stop_reason: reason }: Message): boolean =>
  reason === "max_tokens" || reason === "model_context_window_exceeded";

/** Some services give all calls of a reply the same id: the result of one would be taken for another's. */
function nameApart(uses: ToolUseBlock[]): void {
  const ids = new Set<string>();
  for (const use of uses) {
    if (ids.has(use.id)) use.id = `call_${randomUUID()}`;
    ids.add(use.id);
  }
}

const hasToken = (preview: unknown): preview is TradePreview => typeof recordOf(preview).confirm_token === "string";

type WithoutConv<Event> = Event extends unknown ? Omit<Event, "conv"> : never;

type ToolResult = ChatMessage & { content: ContentBlockParam[] };

const resultOf = ({ id }: ToolUseBlock, result: Pick<ToolResultBlockParam, "content" | "is_error">): ToolResult => ({
  role: "user",
  content: [{ type: "tool_result", tool_use_id: id, ...result }],
});

const failure = (use: ToolUseBlock, content: string, why?: readonly Reason[]): ToolResult => ({
  ...resultOf(use, { content, is_error: true }),
  ...(why && { why: { [use.id]: why } }),
});

/** Thinking is bound to the request that it came from; an update that changes the tools may make it void. */
const isStaleThinking = (error: unknown): boolean =>
  error instanceof APIError &&
  error.status === 400 &&
  /thinking/i.test(error.message) &&
  /signature|bound to a different conversation/i.test(error.message);

/** Each service says it in its own words. */
const isTooLong = (error: unknown): boolean =>
  error instanceof APIError &&
  (error.status === 413 ||
    ((error.status === 400 || error.status === 422) &&
      /too long|context (length|window|size|limit)|(input|prompt|max) (length|tokens?)|token (count|limit)/i.test(
        error.message,
      )));
