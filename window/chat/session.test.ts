/*
 * Drives a real `ChatSession` against a fake API, with frames and the clock under the test's
 * control. `opened` starts a session, waits for its first transcript and hands back levers to send
 * stream events, run a frame or hold back a load. The tests then interleave these with user
 * actions and check the shown state, the API calls and the window events. Drafts and the account
 * key live outside the session, so they carry over from test to test unless reset.
 */
import { expect, test, vi } from "vitest";
import type { ChatStreamEvent, ChatTranscriptItem, ConversationView } from "../../shared/chat.ts";
import { setCurrentAccountKey } from "../base/state/account-key.ts";
import { listen } from "../base/state/events.ts";
import { type ChatOutside, ChatSession, chatDraft } from "./session.ts";

const COSTS = { costConv: 0.1, costToday: 0.3 };
const user = (text: string): ChatTranscriptItem => ({ kind: "user", text });
const view = (...items: ChatTranscriptItem[]): ConversationView => ({ items, busy: false, ...COSTS });
const summary = (id: number) => ({ id, title: `Talk ${id}`, updated_at: "2026-01-01T00:00:00Z" });
/**
 * A timer fires after the pending promise callbacks, so loads that the fake API answers at once
 * are finished by then.
 */
const settled = () => new Promise((done) => setTimeout(done));

/** Conversation N holds the one question "N"; the first of `ids` is shown. */
async function opened(ids = [1, 2]) {
  type Api = ChatOutside["api"];
  // Work waits here until `frame` is called, so a test decides whether text is drawn before or
  // after another event.
  const frames: (() => void)[] = [];
  const api = {
    chatList: async () => ids.map(summary),
    chatLoad: vi.fn<Api["chatLoad"]>(async (id) => view(user(`${id}`))),
    chatCreate: vi.fn(async () => summary(9)),
    chatSend: vi.fn<Api["chatSend"]>(async () => ({ ok: true })),
    chatStop: vi.fn<Api["chatStop"]>(),
    chatRename: vi.fn<Api["chatRename"]>(),
    chatDelete: vi.fn<Api["chatDelete"]>(),
    chatDeleteAll: vi.fn<Api["chatDeleteAll"]>(),
    openReport: vi.fn<Api["openReport"]>(),
    onChat: vi.fn<Api["onChat"]>(() => () => {}),
  };
  const chat = new ChatSession({ api, nextFrame: (work) => frames.push(work), now: () => 0 });
  const close = chat.start();
  await settled();
  return {
    api,
    close,
    chat,
    shown: () => chat.state.get(),
    // Calls the listener that `start` registered, as the main process would.
    hear: (event: ChatStreamEvent) => api.onChat.mock.calls[0]?.[0](event),
    frame: () => {
      // `splice(0)` empties the queue before the work runs, so work that is queued meanwhile waits
      // for the next frame.
      for (const work of frames.splice(0)) work();
    },
    // Holds back the next `chatLoad` only, so it has to be called before the action that loads.
    // The promise's executor runs at once, so `load` has the real `resolve` and `reject` when it
    // is returned.
    holdLoad: () => {
      const load = { resolve: (_view: ConversationView) => {}, reject: (_error: Error) => {} };
      api.chatLoad.mockReturnValueOnce(new Promise((resolve, reject) => Object.assign(load, { resolve, reject })));
      return load;
    },
  };
}

test.each(["transcript", "failure"])("a late %s of a conversation that was left is dropped", async (late) => {
  const { chat, shown, holdLoad } = await opened();
  const load = holdLoad();
  // Not awaited here: it can't finish before the held load does. Choosing 1 meanwhile starts a
  // newer load, which makes this one stale.
  const left = chat.choose(2);
  await chat.choose(1);
  if (late === "failure") load.reject(new Error("Locked"));
  else load.resolve({ ...view(user("2")), busy: true });
  await left;
  expect(shown()).toMatchObject({ current: 1, items: [user("1")], busy: false, error: undefined });
});

test("why the last question has no answer is read with its conversation, but hides nothing newer", async () => {
  const { api, chat, shown } = await opened();
  // `choose` clears the error first, so the stored one may be shown. After the refused question
  // the same transcript is loaded again, but "Limit reached" already stands there and is kept.
  api.chatLoad.mockImplementation(async () => ({ ...view(user("1")), error: "Overloaded" }));
  await chat.choose(1);
  expect(shown().error).toBe("Overloaded");
  api.chatSend.mockResolvedValueOnce({ ok: false, error: "Limit reached" });
  await chat.send("Go on");
  expect(shown().error).toBe("Limit reached");
});

test("an answer in a conversation that was left changes only its title, and can be stopped from another", async () => {
  const { api, chat, shown, hear, frame } = await opened();
  hear({ conv: 1, type: "start" });
  hear({ conv: 1, type: "text", delta: "not drawn yet" });
  await chat.choose(2);
  hear({ conv: 1, type: "text", delta: "late" });
  // Events of other conversations still count here, though their text is dropped.
  expect(shown().answering).toEqual([1]);
  await chat.stop(1);
  expect(api.chatStop).toHaveBeenCalledWith(1);
  hear({ conv: 1, type: "title", title: "Gold" });
  hear({ conv: 1, type: "error", message: "Overloaded", ...COSTS });
  // The frame requested before the change still comes; `choose` has emptied the waiting text, so
  // nothing of conversation 1 lands in 2.
  frame();
  // A tool that had begun ends after the stop.
  hear({ conv: 1, type: "tool", id: "a", name: "get_positions", input: {}, status: "ok" });
  expect(shown()).toMatchObject({ items: [user("2")], busy: false, answering: [], error: undefined });
  expect(shown().conversations.map(({ title }) => title)).toEqual(["Gold", "Talk 2"]);
});

test("text and steps keep their order within a frame, and a stop ends in the stored transcript", async () => {
  const { api, chat, shown, hear, frame } = await opened();
  const step = { id: "a", name: "get_positions", input: {} };
  hear({ conv: 1, type: "start" });
  hear({ conv: 1, type: "text", delta: "Let me " });
  hear({ conv: 1, type: "text", delta: "look." });
  hear({ conv: 1, type: "tool", ...step, status: "running" });
  hear({ conv: 1, type: "tool", ...step, status: "ok" });
  // The text is already drawn by now: the running step flushed "Let me look." before adding
  // itself, so the frame finds nothing left. The second tool event updated that step instead of
  // adding another.
  frame();
  expect(shown().items).toMatchObject([user("1"), { text: "Let me look." }, { id: "a", status: "ok" }]);

  hear({ conv: 1, type: "text", delta: "It is" });
  hear({ conv: 1, type: "again" });
  // "It is" was drawn as a fourth item and removed at once, which leaves the question, the first
  // text and the step.
  expect(shown().items).toHaveLength(3);

  // While an answer is under way, `send` only announces an interruption and returns.
  await chat.send("Too early");
  await chat.stop();
  expect(api.chatSend).not.toHaveBeenCalled();
  expect(api.chatStop).toHaveBeenCalledWith(1);
  hear({ conv: 1, type: "done", notice: "Dihentikan.", ...COSTS });
  await settled();
  // The reload replaces the streamed items with the stored ones. It brings no notice of its own,
  // and the one from the `done` event stays.
  expect(shown()).toMatchObject({ items: [user("1")], busy: false, notice: "Dihentikan.", error: undefined });

  // A tool that went on tells its end in its own step.
  api.chatLoad.mockResolvedValueOnce(view(user("1"), { kind: "tool", ...step, status: "error", error: "Dihentikan." }));
  await chat.choose(1);
  // No step with this id is running, so the ended step replaces the one shown as an error.
  hear({ conv: 1, type: "tool", ...step, status: "ok" });
  expect(shown().items).toMatchObject([user("1"), { id: "a", status: "ok" }]);
});

test.each([
  ["refused", async () => ({ ok: false as const, error: "Limit" })],
  ["lost", () => Promise.reject(new Error("Limit"))],
])("a %s question says why, leaves the transcript and returns to the input", async (_how, answer) => {
  const { api, chat, shown } = await opened();
  api.chatSend.mockImplementationOnce(answer);
  // No account is set, so the session uses the draft without an account.
  chatDraft(undefined).set("Buy?");
  await chat.send();
  // The question is put on the screen before it is sent; the reload after the failure takes it off
  // again.
  expect(shown()).toMatchObject({ items: [user("1")], error: "Limit" });
  expect(chatDraft(undefined).get()).toBe("Buy?");
});

test("a first question asked twice at once makes one conversation and goes once", async () => {
  const { api, chat, shown } = await opened([]);
  // With no conversation nothing has been loaded yet, so this empty transcript goes to the new
  // conversation 9.
  api.chatLoad.mockResolvedValueOnce(view());
  // The second call returns early because the first is still sending.
  await Promise.all([chat.send("Hi"), chat.send("Hi")]);
  expect(api.chatSend.mock.calls).toEqual([[9, "Hi"]]);
  expect(shown()).toMatchObject({ conversations: [{ id: 9 }], items: [user("Hi")] });
});

test("a question that waited for its transcript doesn't go to another conversation", async () => {
  const { api, chat, holdLoad } = await opened();
  const load = holdLoad();
  void chat.choose(2);
  chatDraft(undefined).set("Close it");
  const sent = chat.send();
  await chat.choose(1);
  // `send` waits for the load that was under way when it was called, then finds 1 shown instead of
  // 2 and gives up.
  load.resolve(view());
  await sent;
  expect(api.chatSend).not.toHaveBeenCalled();
  expect(chatDraft(undefined).get()).toBe("Close it");
});

test("a question that waited while its user went on to another account goes back to its own, and isn't sent", async () => {
  setCurrentAccountKey("Demo:1");
  const { api, chat, holdLoad } = await opened();
  const load = holdLoad();
  void chat.choose(2);
  chatDraft("Demo:1").set("Close it");
  const sent = chat.send();
  setCurrentAccountKey("Real:2");
  // The conversation is still the same, so only the changed account stops the question. `send`
  // picked its draft before waiting, so the text returns to "Demo:1".
  load.resolve(view());
  await sent;
  expect(api.chatSend).not.toHaveBeenCalled();
  expect(["Demo:1", "Real:2"].map((account) => chatDraft(account).get())).toEqual(["Close it", ""]);
  // The key is shared by the whole module; left set, it would change which draft the later tests
  // use.
  setCurrentAccountKey(undefined);
});

test("a question keeps the account that it was asked on while it is being answered", async () => {
  setCurrentAccountKey("Demo:1");
  const { chat, shown } = await opened();
  chatDraft("Demo:1").set("How is it?");
  await chat.send();
  // A question that was taken causes no reload, so this is the item that `send` itself added.
  expect(shown().items?.at(-1)).toEqual({ kind: "user", text: "How is it?", account: "Demo:1" });
  setCurrentAccountKey(undefined);
});

test("a failed deletion keeps the conversation; a done one shows the next", async () => {
  const { api, chat, shown } = await opened();
  // The rejection comes before the list is touched or the deletion is announced.
  api.chatDelete.mockRejectedValueOnce(new Error("Locked"));
  await chat.remove(1);
  expect(shown()).toMatchObject({ current: 1, conversations: [{ id: 1 }, { id: 2 }], error: "Locked" });
  await chat.remove(1);
  expect(shown()).toMatchObject({ current: 2, conversations: [{ id: 2 }], items: [user("2")], error: undefined });
});

test("the slips hear of a message at once, also of one that has to wait for the answer under way", async () => {
  const { api, chat, hear, holdLoad } = await opened();
  const heard: string[] = [];
  const stops = (["zuv:chat-asked", "zuv:chat-interrupted"] as const).map((name) =>
    listen(name, () => heard.push(name)),
  );
  hear({ conv: 1, type: "start" });
  await chat.send("No, sell");
  expect([heard, api.chatSend.mock.calls]).toEqual([["zuv:chat-interrupted"], []]);
  // This load never ends, so the event must come before `send` waits for it.
  holdLoad();
  hear({ conv: 1, type: "done", ...COSTS });
  void chat.send("No, sell");
  expect(heard).toEqual(["zuv:chat-interrupted", "zuv:chat-asked"]);
  for (const stop of stops) stop();
});

test("the slips hear which conversation is read, and which has gone", async () => {
  const { chat, close } = await opened();
  const heard: unknown[] = [];
  const stops = (["zuv:chat-opened", "zuv:chat-deleted"] as const).map((name) =>
    listen(name, (talk) => heard.push([name, talk])),
  );
  await chat.create();
  await chat.remove(9);
  // Closing announces that nothing is read any more, the first `undefined` in the list;
  // `removeAll` then adds its own two events.
  close();
  await chat.removeAll();
  for (const stop of stops) stop();
  expect(heard).toEqual([
    ["zuv:chat-opened", 9],
    ["zuv:chat-deleted", 9],
    ["zuv:chat-opened", 1],
    ["zuv:chat-opened", undefined],
    ["zuv:chat-deleted", undefined],
    ["zuv:chat-opened", undefined],
  ]);
});
