import { replaceEqualDeep } from "@tanstack/react-query";
import { z } from "zod";
import type { WindowApi } from "../../shared/api.ts";
import type { ChatStreamEvent, ChatTranscriptItem, ConversationSummary } from "../../shared/chat.ts";
import { errorText } from "../../shared/error-text.ts";
import { failed } from "../../shared/result.ts";
import { currentAccountKey } from "../base/state/account-key.ts";
import { emit } from "../base/state/events.ts";
import { store } from "../base/state/store.ts";
import { storedBy } from "../base/state/stored.ts";
import { withoutText, withStep, withText } from "./transcript.ts";

interface ChatState {
  /** Newest first. */
  conversations: readonly ConversationSummary[];
  current: number | undefined;
  /** None while they are on their way. */
  items: readonly ChatTranscriptItem[] | undefined;
  busy: boolean;
  /** The conversations whose answer is on its way, the shown one too. */
  answering: readonly number[];
  costConv: number;
  costToday: number;
  error?: string;
  notice?: string;
  warning?: string;
}

/** The question as it is being typed, by the account on the screen: whoever goes on to another may be another person. */
export const chatDraft = storedBy(
  (account: string | undefined) => `zuv.chat.draft${account ? `.${account}` : ""}` as const,
  z.string(),
  "",
);

export interface ChatOutside {
  api: Pick<
    WindowApi,
    `chat${"List" | "Load" | "Create" | "Send" | "Stop" | "Rename" | "Delete" | "DeleteAll"}` | "onChat" | "openReport"
  >;
  nextFrame(work: () => void): void;
  now(): number;
}

/**
 * What the open panel shows. The conversations themselves live in the main process, which goes on answering without it.
 * Nothing here rejects: a failure becomes the shown error.
 */
export class ChatSession {
  readonly state = store<ChatState>({
    conversations: [],
    current: undefined,
    items: undefined,
    busy: false,
    answering: [],
    costConv: 0,
    costToday: 0,
  });
  readonly #outside: ChatOutside;
  /** Counts the loads: only the newest one's answer is used. */
  #loads = 0;
  #loading: Promise<void> | undefined;
  #sending = false;
  /** Text that came since the last frame: a model may write many times between two. */
  #unshown = "";

  constructor(outside: ChatOutside) {
    this.#outside = outside;
  }

  /** Answers how to stop listening. */
  start(): () => void {
    const { api } = this.#outside;
    this.#loading = this.#attempt(async () => {
      const conversations = await api.chatList();
      this.state.patch({ conversations });
      await this.choose(conversations[0]?.id);
    });
    const stop = api.onChat((event) => this.#hear(event));
    return () => {
      stop();
      // What is prepared from now on finds its user wherever they are.
      emit("zuv:chat-opened", undefined);
    };
  }

  async choose(current: number | undefined): Promise<void> {
    this.#unshown = "";
    const items = current === undefined ? [] : undefined;
    this.state.patch({ current, items, busy: false, costConv: 0, error: undefined, notice: undefined });
    emit("zuv:chat-opened", current);
    await this.#load();
  }

  create = (): Promise<void> =>
    this.#attempt(async () => {
      const made = await this.#outside.api.chatCreate();
      this.#list((conversations) => [made, ...conversations]);
      await this.choose(made.id);
    });

  /** Sends the draft, or a ready-made question. */
  async send(question?: string): Promise<void> {
    const draft = chatDraft(currentAccountKey());
    const text = question ?? draft.get();
    if (!text.trim() || this.#sending) return;
    if (this.state.get().busy) return emit("zuv:chat-interrupted");
    this.#sending = true;
    if (question === undefined) draft.clear();
    const taken = await this.#ask(text);
    this.#sending = false;
    // A question that was refused goes back into the draft.
    if (!taken && question === undefined) draft.update((since) => text + since);
  }

  /** A limit has changed, or what became of an order is known. An answer under way brings both when it ends. */
  refresh(): void {
    const { items, busy } = this.state.get();
    if (items && !busy && !this.#sending) void this.#load();
  }

  /** The answer of the shown conversation, or of another. */
  stop(conv = this.state.get().current): Promise<void> {
    emit("zuv:chat-stopped");
    return this.#attempt(async () => conv !== undefined && this.#outside.api.chatStop(conv));
  }

  rename(id: number, title: string): Promise<void> {
    return this.#attempt(async () => {
      await this.#outside.api.chatRename(id, title);
      this.#retitle(id, title);
    });
  }

  remove(id: number): Promise<void> {
    return this.#attempt(async () => {
      await this.#outside.api.chatDelete(id);
      emit("zuv:chat-deleted", id);
      this.#list((conversations) => conversations.filter((conversation) => conversation.id !== id));
      const { current, conversations } = this.state.get();
      if (current === id) await this.choose(conversations[0]?.id);
    });
  }

  removeAll(): Promise<void> {
    return this.#attempt(async () => {
      await this.#outside.api.chatDeleteAll();
      emit("zuv:chat-deleted", undefined);
      this.#list(() => []);
      await this.choose(undefined);
    });
  }

  async openReport(file: string): Promise<void> {
    const answer = await this.#outside.api.openReport(file).catch(failed);
    if (!answer.ok) this.fail(answer.error);
  }

  fail = (error: unknown): void => this.state.patch({ error: errorText(error) });

  /** Answers whether the engine took the question. */
  async #ask(text: string): Promise<boolean> {
    const askedIn = this.state.get().current;
    const askedOn = currentAccountKey();
    // At once: what was prepared before opens as soon as its user has stopped typing.
    emit("zuv:chat-asked");
    // A transcript that is still on its way would wipe the question off the screen.
    await this.#loading;
    // The user has changed to another conversation since they asked.
    if (askedIn !== undefined && askedIn !== this.state.get().current) return false;
    if (this.state.get().current === undefined) await this.create();
    const { current, items = [], notice, error } = this.state.get();
    // It would be answered about another account than the one that they asked on.
    if (current === undefined || (askedOn && askedOn !== currentAccountKey())) return false;
    const told = error ?? notice;
    const before = told ? [...items, { kind: "told" as const, text: told }] : items;
    this.state.patch({
      items: [...before, { kind: "user", text: text.trim(), account: askedOn }],
      notice: undefined,
      error: undefined,
    });
    const answer = await this.#outside.api.chatSend(current, text).catch(failed);
    if (answer.ok) return true;
    this.fail(answer.error);
    await this.#load();
    return false;
  }

  #load(): Promise<void> {
    const load = ++this.#loads;
    const { current } = this.state.get();
    this.#loading = this.#attempt(async () => {
      if (current === undefined) return;
      const loaded = await this.#outside.api.chatLoad(current).catch((error: unknown) => {
        if (load === this.#loads) throw error;
      });
      if (!loaded || load !== this.#loads) return;
      const { items, warning, notice, error, ...view } = loaded;
      const shown = this.state.get();
      // The loaded transcript already contains this text.
      this.#unshown = "";
      // Items that haven't changed stay the same objects, so they aren't drawn again.
      this.state.patch({ ...view, warning, items: replaceEqualDeep(shown.items, items) });
      // What has just gone wrong is newer than what the last question ended with.
      if (!shown.notice && !shown.error) this.state.patch({ notice, error });
    });
    return this.#loading;
  }

  #hear(event: ChatStreamEvent): void {
    this.#noteAnswering(event);
    if (event.type === "title") this.#retitle(event.conv, event.title);
    if (event.conv !== this.state.get().current) return;
    if (event.type === "text") {
      if (!this.#unshown) this.#outside.nextFrame(this.#showText);
      this.#unshown += event.delta;
      return;
    }
    this.#showText();
    const { items = [] } = this.state.get();
    if (event.type === "start") {
      this.state.patch({ busy: true, error: undefined, notice: undefined });
      this.#moveUp(event.conv);
    } else if (event.type === "again") {
      this.state.patch({ items: withoutText(items) });
    } else if (event.type === "tool") {
      const { type, conv, ...step } = event;
      this.state.patch({ items: withStep(items, step) });
    } else if (event.type === "done" || event.type === "error") {
      const said = event.type === "done" ? { notice: event.notice, warning: event.warning } : { error: event.message };
      this.state.patch({ busy: false, costConv: event.costConv, costToday: event.costToday, ...said });
      void this.#load();
    }
  }

  /** A tool that had begun still ends after a stop: only what begins tells that an answer is on its way. */
  #noteAnswering(event: ChatStreamEvent): void {
    const { answering } = this.state.get();
    const { conv, type } = event;
    const begins = type === "start" || type === "text" || (type === "tool" && event.status === "running");
    if (begins && !answering.includes(conv)) this.state.patch({ answering: [...answering, conv] });
    if (type === "done" || type === "error") this.state.patch({ answering: answering.filter((id) => id !== conv) });
  }

  #showText = (): void => {
    const delta = this.#unshown;
    this.#unshown = "";
    if (delta) this.state.patch({ items: withText(this.state.get().items ?? [], delta) });
  };

  #retitle(id: number, title: string): void {
    this.#list((conversations) => conversations.map((one) => (one.id === id ? { ...one, title } : one)));
  }

  #moveUp(id: number): void {
    const updated_at = new Date(this.#outside.now()).toISOString();
    this.#list((conversations) => [
      ...conversations.filter((one) => one.id === id).map((one) => ({ ...one, updated_at })),
      ...conversations.filter((one) => one.id !== id),
    ]);
  }

  #list(change: (conversations: readonly ConversationSummary[]) => ConversationSummary[]): void {
    this.state.patch({ conversations: change(this.state.get().conversations) });
  }

  #attempt(work: () => Promise<unknown>): Promise<void> {
    return work().then(() => {}, this.fail);
  }
}
