import { join } from "node:path";
import { afterAll, afterEach, beforeAll, beforeEach, expect, onTestFinished, test, vi } from "vitest";
import { keepWanted } from "../../core/automation/blocked.ts";
import { begin, OWNER, theCall } from "../../core/call/call.ts";
import type { ChatSettingsView, ChatStreamEvent } from "../../shared/chat.ts";
import type { SlipOffer } from "../../shared/orders.ts";
import type { IpcResult } from "../../shared/result.ts";
import { type AnthropicStep, SimulatedAnthropic } from "../../sim/providers/anthropic.ts";
import { SimulatedOpenAi } from "../../sim/providers/openai.ts";
import { startCore } from "../../test/core-runtime.ts";
import { freshFolder } from "../../test/fresh-folder.ts";
import { goldWatch } from "../../test/watch-plan.ts";
import { OpenAiBridge } from "../providers/openai-bridge.ts";
import type { ProviderInUse } from "../providers/provider.ts";
import { ToolHost } from "../tool-host.ts";
import { Arranged } from "./arranged.ts";
import { accountInView, type ChatContext, chatContext } from "./context.ts";
import { ChatEngine } from "./engine.ts";
import { ChatStore } from "./store.ts";
import { toItems } from "./transcript.ts";

const folder = freshFolder();
let core: Awaited<ReturnType<typeof startCore>>;
let terminal: Awaited<ReturnType<typeof core.terminal>>;
let host: ToolHost;
beforeAll(async () => {
  core = await startCore();
  terminal = await core.terminal({ login: 7, currency: "USC" });
  host = new ToolHost(core.rt);
  await host.start();
});
afterAll(async () => {
  await core.stop();
});

let files = 0;
let settings: ChatSettingsView;
let model: SimulatedAnthropic;
let store: ChatStore;
let chat: ReturnType<typeof start>;
let conv: number;
beforeEach(async () => {
  files++;
  settings = { model: "claude-sonnet-5-5", effort: "medium", dailyLimitUsd: 0, monthlyLimitUsd: 0, historyTurns: 20 };
  model = await new SimulatedAnthropic().listen();
  chat = start();
  conv = store.create().id;
});
afterEach(() => model.close());

type Ended = Extract<ChatStreamEvent, { type: "done" | "error" }>;

interface Options {
  provider?: ProviderInUse;
  call?: (name: unknown, input: unknown) => Promise<IpcResult>;
  context?: () => Promise<ChatContext>;
}

/** A program that was started on the files of the last one. */
function start({ provider, call, context }: Options = {}) {
  const opened = new ChatStore(join(folder, `${files}.sqlite`));
  onTestFinished(() => opened.close());
  store = opened;
  const events: ChatStreamEvent[] = [];
  const offers: SlipOffer[] = [];
  const calls: { tool: string; answer: IpcResult }[] = [];
  const looks: number[] = [];
  const listeners: ((event: ChatStreamEvent) => void)[] = [];
  const engine = new ChatEngine({
    tools: { chatTools: host.chatTools, call: call ?? ((name, input) => host.call(name, input)) },
    store,
    baseURL: model.url,
    apiKey: () => provider?.key ?? "sk-ant-test",
    provider: () => provider,
    settings: () => settings,
    context: context ?? (() => chatContext(core.rt)),
    wishes: () => core.rt.context.wishes(),
    arranged: new Arranged(core.rt),
    account: () => accountInView(core.rt),
    offer: (offer) => offers.push(offer),
    called: (tool, _, answer) => calls.push({ tool, answer }),
    outcomeOf: core.rt.outcomeOf,
    looked: () => looks.push(conv),
    emit(event) {
      events.push(event);
      for (const listener of listeners.splice(0)) listener(event);
    },
  });
  const next = async <Type extends ChatStreamEvent["type"]>(...types: Type[]) => {
    for (;;) {
      const event = await new Promise<ChatStreamEvent>((heard) => listeners.push(heard));
      if (types.includes(event.type as Type)) return event as Extract<ChatStreamEvent, { type: Type }>;
    }
  };
  const ask = (text: string): Promise<Ended> => {
    const ended = next("done", "error");
    expect(engine.send(conv, text)).toBeUndefined();
    return ended;
  };
  const text = () => events.flatMap((event) => (event.type === "text" ? [event.delta] : [])).join("");
  return { engine, events, offers, calls, looks, next, ask, text };
}

const CUT = "\n\n(Jawaban terputus di sini.)";
const NOTHING = "Jawaban ini sendiri tidak menyiapkan dan tidak mengubah apa pun.";
const use = (name: string, input = {}) => ({ name, input });

test("a question that needs two tools is answered, streamed, stored and priced", async () => {
  model.script.push(
    {
      text: "Let me look.",
      tools: [use("get_positions"), use("get_account_summary")],
      usage: { input: 1000, cacheWrite: 2000, cacheRead: 10_000, output: 500 },
    },
    ({ body }) => ({ text: `In ${JSON.parse(body.messages.at(-1).content[1].content).currency}.` }),
  );
  const end = await chat.ask("How much do I have?");
  expect(chat.text()).toBe("Let me look.In USC.");
  expect(end).toMatchObject({ type: "done", notice: undefined });
  expect(end.costConv).toBeCloseTo(0.013 + 0.0004, 10);
  const steps = chat.events.flatMap((event) => (event.type === "tool" ? [`${event.name} ${event.status}`] : []));
  expect(steps).toEqual([
    "get_positions running",
    "get_positions ok",
    "get_account_summary running",
    "get_account_summary ok",
  ]);
  expect(toItems(store.messages(conv))).toMatchObject([
    { kind: "user", text: "How much do I have?" },
    { kind: "assistant", text: "Let me look." },
    { kind: "tool", name: "get_positions", status: "ok" },
    { kind: "tool", name: "get_account_summary", status: "ok" },
    { kind: "assistant", text: "In USC." },
  ]);
  expect(store.get(conv)?.title).toBe("How much do I have?");
  const [first] = model.messages;
  expect(first).toMatchObject({
    max_tokens: 16_000,
    cache_control: { type: "ephemeral" },
    output_config: { effort: "medium" },
  });
  expect(first.messages[0].content[0].text).toContain('akun aktif "7 di Zuvara-Demo", mata uang "USC"');
  expect(first.tools.map(({ name }: { name: string }) => name)).not.toContain("confirm_trade");
});

test("an order goes to the account that was talked about, also when its user asks for it with another one open", async () => {
  const [first, second] = ["Zuvara-Demo:7", "Zuvara-Demo:8"];
  const other = await core.terminal({ login: 8 });
  onTestFinished(async () => {
    core.rt.setActive(first);
    await other.offline();
    await expect.poll(() => core.rt.bridge.isConnected(second)).toBe(false);
    core.rt.forget(second);
  });
  const ask = async (account: string, tool: string, input = {}) => {
    core.rt.setActive(account);
    model.script.push({ tools: [use(tool, input)] }, ({ body }) => ({ text: body.messages.at(-1).content[0].content }));
    await chat.ask("Go on.");
    return String(
      toItems(store.messages(conv))
        .flatMap((item) => (item.kind === "assistant" ? [item.text] : []))
        .at(-1),
    );
  };
  const order = { symbol: "XAUUSD", side: "BUY", volume: 0.01 };
  expect(await ask(second, "get_positions")).toContain(second);
  expect(await ask(first, "preview_order", order)).toContain(
    `would go to "${first}", while you were working on "${second}"`,
  );
  expect(await ask(first, "preview_order", { ...order, account: first })).toContain("confirm_token");
  // What is refused there isn't taken for the one on the screen either.
  await ask(first, "preview_order", { ...order, volume: 5, account: second });
  const refused = toItems(store.messages(conv)).findLast(({ kind }) => kind === "tool");
  expect(refused).toMatchObject({ status: "error", account: second });
  expect(chat.calls.at(-1)?.answer).toMatchObject({ ok: false, account: second });
});

test("while the window shows all accounts, none is taken for the one that its user means", async () => {
  core.rt.allShown = true;
  onTestFinished(() => {
    core.rt.allShown = false;
  });
  const order = { symbol: "XAUUSD", side: "BUY", volume: 0.01 };
  model.script.push({
    tools: [use("preview_order", order), use("get_candles", { symbol: "XAUUSD", timeframe: "H1" })],
  });
  model.script.push({ text: "Which one?" });
  await chat.ask("Buy 0.01 gold");
  const [{ messages }] = model.messages;
  expect(messages[0].content[0].text).toMatch(/menampilkan semua akun bersama(?!.*akun aktif "|.*, aktif\))/);
  const [refused, candles] = model.messages.at(-1).messages.at(-1).content;
  expect(refused).toMatchObject({ is_error: true, content: expect.stringContaining("shows all accounts together") });
  expect(JSON.parse(candles.content).account).toBe(core.rt.active);
});

test("what was asked for before the computer slept isn't bought on waking", async () => {
  vi.useFakeTimers({ toFake: ["Date"] });
  onTestFinished(() => void vi.useRealTimers());
  const called: unknown[] = [];
  const waking = start({
    async call(name) {
      called.push(name);
      return { ok: true, data: {} };
    },
  });
  const sleeping = () => {
    vi.setSystemTime(Date.now() + 60_000);
    return { tools: [use("ui_click", { ref: "e1" }), use("get_quotes")] };
  };
  model.script.push(sleeping, ({ body }) => ({ text: body.messages.at(-1).content[0].content }));
  await waking.ask("Buy gold now");
  expect(called).toEqual(["get_quotes"]);
  expect(waking.text()).toContain("the computer has slept since the user asked for this");
});

test("a kill in the middle of a tool leaves a conversation that goes on, with what was done before", async () => {
  let reached = () => {};
  const inTool = new Promise<void>((resolve) => {
    reached = resolve;
  });
  const dying = start({
    call(name, input) {
      if (name !== "get_quotes") return host.call(name, input);
      reached();
      return new Promise(() => {});
    },
  });
  model.script.push({ text: "One moment.", tools: [use("get_positions"), use("get_quotes", { symbols: ["EURUSD"] })] });
  expect(dying.engine.send(conv, "Prices?")).toBeUndefined();
  await inTool;

  const next = start();
  expect(toItems(store.messages(conv)).at(-1)).toMatchObject({ status: "error", error: "Dihentikan." });
  expect(toItems(store.messages(conv), true).at(-1)).toMatchObject({ status: "running" });
  model.script.push({ text: "Here I am again." });
  expect(await next.ask("Still there?")).toMatchObject({ type: "done" });
  const sent = model.messages.at(-1).messages;
  expect(sent.map(({ role }: { role: string }) => role)).toEqual(["user", "assistant", "user"]);
  expect(sent[2].content).toMatchObject([
    { type: "tool_result", content: expect.stringContaining("positions") },
    { type: "tool_result", is_error: true, content: expect.stringContaining("Mungkin sudah terjadi") },
    { type: "text" },
    { type: "text", text: "Still there?" },
  ]);
});

test("the same chat through a service that speaks chat completions", async () => {
  const service = await new SimulatedOpenAi([
    {
      text: "Let me look.",
      tools: [
        { name: "get_positions", arguments: {} },
        { name: "get_account_summary", arguments: {} },
      ],
    },
    ({ body }) => ({ text: `In ${JSON.parse(body.messages.at(-1).content).currency}.` }),
  ]).listen();
  const bridge = new OpenAiBridge(() => ({ baseURL: service.url, key: "the real key" }), console.log);
  await bridge.start();
  const provider = { model: "big", fastModel: "small", chatModel: "small", priceIn: 1, priceOut: 10, core: true };
  const other = start({ provider: { ...provider, name: "Other", baseURL: bridge.url!, key: bridge.secret } });
  const end = await other.ask("How much do I have?");
  expect(end).toMatchObject({ type: "done" });
  expect(other.text()).toBe("Let me look.In USC.");
  expect(end.costConv).toBeCloseTo((2 * (100 + 20 * 10)) / 1_000_000, 10);
  const [{ body, headers }] = service.asked;
  expect([body.model, headers.authorization]).toEqual(["small", "Bearer the real key"]);
  expect(body.tools.length).toBeLessThan(host.chatTools.length);
  service.script.push({ status: 401 });
  expect(await other.ask("And now?")).toMatchObject({
    type: "error",
    message: expect.stringContaining("API key ditolak oleh Other."),
  });
  await bridge.stop();
  await service.close();
});

test("the model prepares orders, sends none, and reads with the next question what became of them", async () => {
  const order = { symbol: "EURUSD", side: "BUY", volume: 0.1, sl: 1 };
  const grid = { symbol: "EURUSD", side: "BUY", kind: "limit", step: 0.001, orders: 3, volume: 0.1 };
  model.script.push(
    {
      tools: [
        use("preview_order", order),
        use("preview_order", { ...order, volume: 0.2 }),
        use("preview_order", order),
        use("preview_grid", grid),
        use("confirm_trade", { confirm_token: "x" }),
      ],
    },
    { text: "Done, all of it is bought." },
  );
  await chat.ask("Buy");
  const tokens = chat.offers.map(({ preview }) => preview.confirm_token);
  expect(chat.offers.map(({ tool }) => tool)).toEqual(["preview_order", "preview_order", "preview_grid"]);
  expect(chat.offers[0].talk).toBe(conv);
  // The log of the AIs' work reads there whose order it is.
  expect(chat.calls[0]).toMatchObject({ tool: "preview_order", answer: { data: { account: core.rt.active } } });
  const results = model.messages[1].messages.at(-1).content;
  expect(results[0].content).not.toContain("confirm_trade");
  expect(results[2]).toMatchObject({ is_error: true, content: expect.stringContaining("this very request") });
  expect(results[4]).toMatchObject({
    is_error: true,
    content: expect.stringContaining("only the user sends orders here"),
  });
  // The user reads the reasons in their own words, also once the conversation is read back.
  const refused = expect.objectContaining({ status: "error", why: [{ code: "user_sends", facts: {} }] });
  expect(chat.events).toContainEqual(refused);
  expect(toItems(store.messages(conv))).toContainEqual(refused);

  await core.call("confirm_trade", { confirm_token: tokens[0] });
  begin(OWNER, () => core.rt.decline(tokens[1]));
  await core.call("confirm_trade", { confirm_token: tokens[2] });
  const outcomes = start()
    .engine.items(conv)
    .flatMap((item) => (item.kind === "tool" && item.token ? item.outcome : []));
  expect(outcomes).toMatchObject([
    { ok: true, data: { mode: "LIVE", executed: true, result: { order: expect.any(Number) } } },
    { ok: false, fate: "refused", why: [{ code: "declined" }] },
    { ok: true, data: { mode: "LIVE", executed: true, fate: "sent", result: { done: 3, failed: 0 } } },
  ]);
  model.script.push({ text: "I see." });
  await chat.ask("And?");
  const [note] = model.messages.at(-1).messages.at(-1).content;
  expect(note.text).toMatch(
    /"BUY MARKET 0.1 EURUSD" \(SL 1\) di akun "\S+" terkirim ke broker, order #\d+.*; "BUY MARKET 0.2 EURUSD" \(SL 1\) di akun "\S+" tidak terkirim: "the user declined.*"; "GRID .*" terkirim ke broker\./,
  );
});

test("what was about an order goes along until its user has sent it", async () => {
  const said: unknown[] = [];
  const asked = start({
    call: (name, input) => {
      said.push(theCall().said);
      return host.call(name, input);
    },
  });
  const question = "Buy 0.1 euros now, but let me see it first";
  model.script.push(
    { tools: [use("preview_order", { symbol: "EURUSD", side: "BUY", volume: 0.1 })] },
    { text: "Slip ready." },
    ...[1, 2].flatMap(() => [{ tools: [use("get_positions")] }, { text: "One." }]),
  );
  await asked.ask(question);
  await asked.ask("Now?");
  await core.call("confirm_trade", { confirm_token: asked.offers[0].preview.confirm_token });
  await asked.ask("And now?");
  expect(said).toEqual([[question], [question, "Now?"], ["Now?", "And now?"]]);
});

test("nobody has to look any more for an order whose answer was lost once the model has", async () => {
  model.script.push(
    { tools: [use("preview_order", { symbol: "EURUSD", side: "BUY", volume: 0.1 })] },
    { text: "Look." },
  );
  await chat.ask("Buy");
  terminal.fault("trade", { refuse: "rejected: retcode 10012", times: 1, match: ({ dry }) => dry === "0" });
  const [{ preview }] = chat.offers;
  await expect(core.call("confirm_trade", { confirm_token: preview.confirm_token })).rejects.toThrow("MAY");
  model.script.push({ tools: [use("get_positions"), use("get_trade_history")] }, { text: "It is there." });
  await chat.ask("And?");
  expect(chat.looks).toEqual([conv]);
});

test("a stop ends the answer at once, bills it, and lets the next question in", async () => {
  model.script.push({ text: "one two three", pace: 5, usage: { input: 1_000_000 } });
  const ended = chat.ask("Count");
  await chat.next("text");
  const stopped = chat.next("done");
  chat.engine.stop(conv);
  expect(chat.engine.busy(conv)).toBe(false);
  expect(await stopped).toMatchObject({ notice: "Dihentikan.", costConv: expect.closeTo(2, 3) });
  await ended;
  expect(toItems(store.messages(conv)).at(-1)).toEqual({ kind: "assistant", text: `${chat.text()}${CUT}` });

  let finish = (_: IpcResult) => {};
  let caller: AbortSignal | undefined;
  const slow = start({
    call: () =>
      new Promise((done) => {
        finish = done;
        caller = theCall().signal;
      }),
  });
  model.script.push({ tools: [use("get_positions"), use("get_quotes")] }, { text: "Hello." });
  const first = slow.ask("Slow");
  await slow.next("tool");
  slow.engine.stop(conv);
  expect(await first).toMatchObject({ notice: "Dihentikan." });
  expect(slow.engine.busy(conv)).toBe(false);
  expect(caller?.aborted, "the window hears of it before a click is made").toBe(true);
  const second = slow.ask("Next");
  finish({ ok: true, data: "late" });
  expect(await second).toMatchObject({ type: "done", notice: undefined });
  const steps = toItems(store.messages(conv)).filter(({ kind }) => kind === "tool");
  expect(steps).toMatchObject([{ status: "ok" }, { status: "error", error: "Dihentikan oleh pengguna." }]);
  expect(store.costOf(conv)).toBeCloseTo(2 + 3 * 0.0004, 3);
});

test("what failed or was stopped no longer counts as asked for, and stays told in the window", async () => {
  const noted = () => model.messages.at(-1).messages.at(-1).content.at(-2).text;
  model.script.push({ status: 401 });
  await chat.ask("Sell 0.02 now");
  // The window reads it anew once it is loaded anew, and so does a program that was started anew.
  const next = start();
  expect(next.engine.cutShort(conv)).toEqual({ error: expect.stringContaining("API key tidak valid") });
  model.script.push({ text: "one two three", pace: 5 });
  const stopped = next.ask("What did I earn?");
  await next.next("text");
  expect(noted()).toMatch(/sebelum pesan ini tidak selesai dijawab: "API key tidak valid.*tidak berlaku lagi/);
  next.engine.stop(conv);
  await stopped;
  expect(next.engine.cutShort(conv)).toEqual({ notice: "Dihentikan." });
  model.script.push({ text: "Hello." }, { text: "Yes." });
  await next.ask("Hi");
  expect(noted()).toMatch(/sebelum pesan ini dihentikan sebelum selesai.*tidak berlaku lagi/);
  await next.ask("Well?");
  expect([noted(), next.engine.cutShort(conv)]).toEqual([expect.not.stringContaining("sebelum pesan ini"), undefined]);
});

test("what a stopped question has set going waits for its user, and so does what they then write against", async () => {
  const noted = () => model.messages.at(-1).messages.at(-1).content.at(-2).text;
  const task = (prompt: string) => use("schedule_task", { prompt, in_minutes: 60 });
  const status = (id: number) => core.rt.automations.get(id)?.status;
  model.script.push({ tools: [task("Buy 0.01 XAUUSD"), task("Close the XAUUSD buy")] }, { text: "Scheduled." });
  await chat.ask("Buy gold in an hour, and close my other one");
  const [close, buy] = core.rt.automations.list("task").map(({ id }) => id);
  const team = use("open_team_case", { symbol: "EURUSD", request: "Buy a pullback" });
  model.script.push({ tools: [task("Sell 0.01 EURUSD"), team] }, { text: "one two three", pace: 5 });
  const stopped = chat.ask("Sell euros in an hour, or let the team buy them");
  await chat.next("text");
  begin(OWNER, () => chat.engine.stop(conv));
  const [sell] = core.rt.automations.list("task").map(({ id }) => id);
  const [opened] = core.rt.team.running();
  const notice = `Dihentikan. Tugas terjadwal #${sell} ("Sell 0.01 EURUSD") dijeda dan menunggu Anda di Otomasi. Order peluang tim #${opened.id} (EURUSD) tidak dikirim sebelum Anda menekan Eksekusi.`;
  expect(await stopped).toMatchObject({ notice });
  expect([status(buy), status(close), status(sell), opened.mode]).toEqual(["pending", "pending", "paused", "advisor"]);

  model.script.push({ text: "OK, I won't." });
  await chat.ask("no, don't buy gold");
  expect([status(buy), status(close)], "closing never waits").toEqual(["paused", "pending"]);
  expect(noted()).toMatch(
    new RegExp(`tugas terjadwal ${close} \\(berjalan .*tugas terjadwal ${buy} \\(dijeda.*peluang tim ${opened.id} `),
  );
  expect(toItems(store.messages(conv)).slice(-4)).toEqual([
    { kind: "told", text: notice },
    { kind: "user", text: "no, don't buy gold", account: core.rt.active },
    { kind: "told", text: `Tugas terjadwal #${buy} ("Buy 0.01 XAUUSD") dijeda dan menunggu Anda di Otomasi.` },
    { kind: "assistant", text: "OK, I won't." },
  ]);
});

test("work that closes or protects waits for no words but a clear claim that it is off: its user reads that it goes on", async () => {
  const prompts = [
    "Close every open gold position (buy and sell), so that nothing stays open",
    "Move gold's stop to 1900",
  ];
  const tasks = prompts.map((prompt) => use("schedule_task", { prompt, in_minutes: 60 }));
  model.script.push({ tools: tasks }, { text: "OK." });
  await chat.ask("Close my gold in an hour, or protect it");
  const waiting = () =>
    core.rt.automations.list("task", { status: "pending" }).filter(({ data }) => prompts.includes(data.prompt));
  const ids = waiting().map(({ id }) => id);
  const say = async (question: string, text: string) => {
    model.script.push({ text });
    await chat.ask(question);
    const last = toItems(store.messages(conv)).findLast(({ kind }) => kind === "told" || kind === "assistant");
    return [waiting().length, last?.kind === "told" ? last.text : ""];
  };
  const scheduled = "I've scheduled the close, and it can be cancelled at any time.";
  const goesOn = expect.stringMatching(
    new RegExp(
      `^Tugas terjadwal #${ids[0]} .* tetap berjalan: .*#${ids[1]} .* Anda bisa menjedanya di Otomasi\\.(?: ${NOTHING})?$`,
    ),
  );
  expect(await say("Don't let it slip your mind", scheduled)).toEqual([2, goesOn]);
  expect(await say("Is gold up?", "Yes.")).toEqual([2, ""]);
  expect(await say("aku gak mau emas kebuka pas weekend", "Siap.")).toEqual([2, goesOn]);
  const paused = expect.stringMatching(/^Tugas .* dijeda dan menunggu Anda di Otomasi.$/);
  expect(await say("yang itu batalin aja", "Baik, sudah saya batalkan.")).toEqual([0, paused]);
});

test("a watch asks before each new order once its user writes against them where an AI has made it", async () => {
  const noted = () => model.messages.at(-1).messages.at(-1).content.at(-2).text;
  const { schedule } = goldWatch();
  const given = { symbols: ["XAUUSD"], timeframe: "M15", every_min: 5, schedule, brief: "buy small if gold is good" };
  model.script.push({ tools: [use("save_watch", { name: "Gold", ...given })] }, { text: "Saved." });
  await chat.ask("watch gold for me and buy small if it is good");
  onTestFinished(() => core.call("delete_watch", { name: "Gold" }));
  await core.call("switch_watch", { name: "Gold", enabled: true });
  const entry = () => core.rt.watches.byName(core.rt.active!, "Gold")?.config.entry;
  model.script.push({ text: "Calm." }, { text: "OK, no more gold today." });
  await chat.ask("How is gold?");
  expect([entry(), noted()]).toEqual(["auto", expect.stringContaining('pantauan "Gold" (ordernya dikirim sendiri)')]);
  await chat.ask("don't buy any more gold today");
  expect([entry(), noted()]).toEqual(["ask", expect.stringContaining('pantauan "Gold" (ordernya menunggu pengguna)')]);
  expect(toItems(store.messages(conv)).at(-2)).toEqual({
    kind: "told",
    text: 'Pantauan "Gold" kini bertanya dulu sebelum tiap order baru, sampai Anda mengubahnya di Otomasi > Pantau.',
  });
});

test("whoever gets words alone to whatever they have written reads what still trades, or is paused", async () => {
  model.script.push({ tools: [use("schedule_task", { prompt: "Buy 0.01 XAUUSD", in_minutes: 60 })] }, { text: "OK." });
  await chat.ask("Buy gold in an hour");
  const [{ id }] = core.rt.automations.list("task");
  const told = async (question: string) => {
    model.script.push({ text: "Okay, as you wish." });
    await chat.ask(question);
    return toItems(store.messages(conv)).findLast(({ kind }) => kind === "told" || kind === "user");
  };
  const text = (how: string) => expect.stringMatching(new RegExp(`^Tugas terjadwal #${id} .* ${how}`));
  expect(await told("hold off on the nine o'clock thing")).toEqual({ kind: "told", text: text("tetap berjalan: ") });
  await core.call("update_task", { id, paused: true });
  expect(await told("fine, do it after all")).toEqual({ kind: "told", text: text("masih dijeda") });
});

test("whoever reads that both are off learns which one goes on", async () => {
  const tasks = [60, 90].map((in_minutes) => use("schedule_task", { prompt: "Buy 0.01 XAUUSD", in_minutes }));
  model.script.push({ tools: tasks }, { text: "OK." });
  await chat.ask("Buy gold in an hour, and half an hour later");
  const [left, { id }] = core.rt.automations.list("task");
  model.script.push({ tools: [use("cancel_automation", { id })] }, { text: "Both are off." });
  await chat.ask("take both of those off again");
  const text = expect.stringMatching(new RegExp(`^Tugas terjadwal #${left.id} .* tetap berjalan: [^#]*$`));
  expect(toItems(store.messages(conv)).at(-1)).toEqual({ kind: "told", text });
});

test("whoever names gold in a new conversation means what another one has set for it", async () => {
  model.script.push({ tools: [use("schedule_task", { prompt: "Buy 0.01 XAUUSD", in_minutes: 60 })] }, { text: "OK." });
  await chat.ask("Buy gold in an hour");
  const [{ id }] = core.rt.automations.list("task");
  const now = () => core.rt.automations.get(id)?.status;
  conv = store.create().id;
  model.script.push({ text: "Alright." }, { text: "Alright." });
  await chat.ask("never mind");
  expect(now(), "it may be about this conversation").toBe("pending");
  await chat.ask("forget the gold tonight, ping me at 4730 instead");
  expect(now()).toBe("paused");
});

test("a task waits once an answer says that it is off, though nothing has ended it", async () => {
  model.script.push({ tools: [use("schedule_task", { prompt: "Buy 0.01 XAUUSD", in_minutes: 60 })] }, { text: "OK." });
  await chat.ask("Buy gold in an hour");
  const [{ id }] = core.rt.automations.list("task");
  model.script.push({ text: "Gold looks calm." }, { text: "Baik, tugas itu sudah saya matikan." });
  await chat.ask("How is gold?");
  expect(core.rt.automations.get(id)?.status).toBe("pending");
  await chat.ask("Yang pagi itu bikin pusing");
  expect(core.rt.automations.get(id)?.status).toBe("paused");
  expect(toItems(store.messages(conv)).slice(-3)).toEqual([
    { kind: "assistant", text: "Baik, tugas itu sudah saya matikan." },
    { kind: "told", text: `Tugas terjadwal #${id} ("Buy 0.01 XAUUSD") dijeda dan menunggu Anda di Otomasi.` },
    { kind: "nothing done" },
  ]);
});

test("an AI's conditional order waits once its user writes against it in a conversation, until they want it", async () => {
  const order = { symbol: "XAUUSD", condition: "price_below", level: 1900, side: "BUY", volume: 0.01, sl: 1880 };
  const set = () => core.call("set_conditional_order", order);
  const { id } = await begin({ kind: "ai", client: "terminal" }, set, { thread: {} });
  onTestFinished(() => core.call("cancel_automation", { id }));
  const why = async () =>
    (await core.call("list_automations")).conditional_orders.find((one: { id: number }) => one.id === id).why;
  const text = "Pokoknya jangan beli emas lagi ya.";
  model.script.push({ text: "Baik." });
  await chat.ask(text);
  expect(toItems(store.messages(conv))[1]).toEqual({
    kind: "told",
    text: `Order bersyarat #${id} (BUY 0.01 XAUUSD) tidak dikirim sebelum Anda menekan "Tetap pasang" di Otomasi.`,
  });
  expect(model.messages.at(-1).messages.at(-1).content.at(-2).text).toContain(`${id} (BUY 0.01 XAUUSD): "${text}"`);
  expect(await why()).toEqual([{ code: "conditional_unwanted", facts: { text } }]);
  keepWanted(core.rt, [id]);
  expect(await why()).toBeUndefined();
  model.script.push({ text: "Okay." });
  await chat.ask("make it half the size");
  const left = `Order bersyarat yang tetap terpasang: #${id} (BUY 0.01 XAUUSD). ${NOTHING}`;
  expect(toItems(store.messages(conv)).at(-1)).toEqual({ kind: "told", text: left });
});

test("what is written or answered on one account holds nothing of another's, unless it speaks of that one", async () => {
  const [first, second] = ["Zuvara-Demo:7", "Zuvara-Demo:8"];
  const other = await core.terminal({ login: 8 });
  const order = { symbol: "XAUUSD", condition: "price_below", level: 1900, side: "BUY", volume: 0.01, sl: 1880 };
  const set = () => core.call("set_conditional_order", order);
  const { id } = await begin({ kind: "ai", client: "terminal" }, set, { thread: {} });
  onTestFinished(async () => {
    core.rt.setActive(first);
    await core.call("cancel_automation", { id });
    await other.offline();
    await expect.poll(() => core.rt.bridge.isConnected(second)).toBe(false);
    core.rt.forget(second);
  });
  const team = use("open_team_case", { symbol: "XAUUSD", request: "Buy a pullback" });
  model.script.push({ tools: [use("schedule_task", { prompt: "Buy 0.01 XAUUSD", in_minutes: 60 }), team] });
  model.script.push({ text: "Set." });
  await chat.ask("Buy gold in an hour, or let the team do it");
  const [task] = core.rt.automations.list("task");
  const opened = core.rt.team.running().find(({ symbol }) => symbol === "XAUUSD")!;
  const told = () => toItems(store.messages(conv)).flatMap((item) => (item.kind === "told" ? [item.text] : []));

  core.rt.setActive(second);
  model.script.push({ text: "The task is off now, I've cancelled it." }, { text: "OK." });
  await chat.ask("Don't buy any more gold today");
  expect([told(), core.rt.automations.get(task.id)?.status]).toEqual([
    [expect.stringContaining(`#${task.id} ("Buy 0.01 XAUUSD", 7) tetap berjalan`)],
    "pending",
  ]);
  expect(model.messages.at(-1).messages.at(-1).content.at(-2).text).toMatch(
    new RegExp(`tugas terjadwal ${task.id} \\(berjalan [^)]*, 7\\).*Pesan ini ditulis untuk akun aktif`),
  );
  await chat.ask("Don't buy any more gold on 7");
  expect(told().slice(1)).toEqual([
    `Tugas terjadwal #${task.id} ("Buy 0.01 XAUUSD", 7) dijeda dan menunggu Anda di Otomasi. Order peluang tim #${opened.id} (XAUUSD, 7) tidak dikirim sebelum Anda menekan Eksekusi. Order bersyarat #${id} (BUY 0.01 XAUUSD, 7) tidak dikirim sebelum Anda menekan "Tetap pasang" di Otomasi.`,
  ]);
});

const putBack = () => ({
  ...{ talks: [conv], chart: true, data: 2, trades: 0, waiting: 0, running: 0, kept: 0 },
  ...{ heirs: [], later: [], accounts: [], failed: [], rewatched: false, waits: false, settings: ["theme"] },
  parts: ["alerts", "drawings"] as const satisfies string[],
});

test("what its user puts back while the model is at work it reads with the next result, and they where it was", async () => {
  const engine = start({
    async call(name) {
      if (name === "set_alert") chat.engine.notePutBack(putBack());
      return { ok: true, data: {} };
    },
  });
  model.script.push({ tools: [use("set_alert")] }, { tools: [use("get_positions")] }, { text: "One is set." });
  await engine.ask("Set two alerts");
  const results = model.messages
    .at(-1)
    .messages.flatMap(({ role, content }: { role: string; content: object[] }) =>
      role === "user" ? [content.slice(1)] : [],
    );
  expect(results).toEqual([
    [{ type: "text", text: "Set two alerts" }],
    [
      {
        type: "text",
        text: expect.stringMatching(/^\[Konteks dari aplikasi.*\(alert, gambar di chart, tampilan chart/),
      },
    ],
    [],
  ]);
  expect(engine.engine.items(conv).map(({ kind }) => kind)).toEqual(["user", "tool", "put back", "tool", "assistant"]);
});

test("the next question tells the model once what its user has put back", async () => {
  const noted = () => model.messages.at(-1).messages.at(-1).content.at(-2).text;
  model.script.push({ text: "The alert is set." }, { text: "It is gone." }, { text: "Yes." });
  await chat.ask("Set an alert");
  chat.engine.notePutBack(putBack());
  // Also after a new start of the program.
  const next = start();
  await next.ask("Is it still active?");
  expect(noted()).toContain("(alert, gambar di chart, tampilan chart, pengaturan theme)");
  await next.ask("Sure?");
  expect(noted()).not.toContain("Kembalikan");
});

test("the next question tells the model once what its user has changed in their preferences", async () => {
  const noted = () => model.messages.at(-1).messages.at(-1).content.at(-2).text;
  const wish = (text: string) => core.call("set_preference", { key: "gold", text });
  await wish("Gold as you like");
  model.script.push({ tools: [use("get_preferences")] }, { text: "Read." }, { text: "No." }, { text: "No." });
  await chat.ask("Read my rules");
  await wish("No gold at all");
  // Also after a new start of the program.
  const next = start();
  await next.ask("Trade gold as my rules say");
  expect(noted()).toMatch(/Preferensi baru.*"No gold at all".*Tidak berlaku lagi: "Gold as you like"/);
  await next.ask("Sure?");
  expect(noted()).not.toContain("gold");
});

const cut: AnthropicStep = { text: "one two three", breakAfter: 5 };
const stale: AnthropicStep = { status: 400, error: "Invalid signature in thinking block" };
test.each([
  ["two broken replies", [cut, cut, { text: "Done" }], { type: "done" }],
  ["three", [cut, cut, cut], { type: "error", message: expect.stringContaining("Tidak bisa terhubung") }],
  [
    "a service that fails while it answers",
    [{ text: "a", errorEvent: { type: "api_error", message: "x" } }, { text: "b" }],
    { type: "done" },
  ],
  [
    "an overload in the middle of an answer",
    [{ text: "a", errorEvent: { type: "overloaded_error", message: "Overloaded" } }],
    { type: "error", message: expect.stringContaining("Server Anthropic sedang bermasalah") },
  ],
  [
    "thinking that is no longer valid",
    [{ thinking: "hm", tools: [use("get_positions")] }, stale, { text: "Done" }],
    { type: "done" },
  ],
  ["the same without thinking", [stale], { type: "error", message: expect.stringContaining("Permintaan ditolak") }],
  ["a refused key", [{ status: 401 }], { type: "error", message: expect.stringContaining("API key tidak valid") }],
  [
    "a cut call",
    [{ tools: [use("get_positions")], stop: "max_tokens" }],
    { notice: expect.stringContaining("terpotong") },
  ],
  [
    "a call that ends in its arguments",
    [
      { tools: [{ name: "preview_order", input: '{"symbol":"EURUSD","side":"BUY","volume":0.1,"sl":1,"tp":2' }] },
      { text: "Done" },
    ],
    { type: "done", notice: undefined },
  ],
  ["an empty reply", [{}], { notice: "Asisten tidak menulis jawaban. Coba tanyakan lagi." }],
  [
    "nothing written after a look",
    [{ text: "Let me see.", tools: [use("get_positions")] }, {}],
    { notice: "Asisten tidak menulis jawaban. Coba tanyakan lagi." },
  ],
  [
    "nothing written after a change",
    [{ tools: [use("preview_cancel_order", { ticket: 1 })] }, {}],
    { notice: undefined },
  ],
  ["a refusal", [{ text: "No.", stop: "refusal" }], { notice: "Asisten tidak melanjutkan permintaan ini." }],
  ["a pause", [{ text: "Wait", stop: "pause_turn" }, { text: "Done" }], { type: "done", notice: undefined }],
  [
    "tools without end",
    Array(16).fill({ tools: [use("get_positions")] }),
    { type: "done", notice: expect.stringContaining("setelah 16 langkah") },
  ],
] as [string, AnthropicStep[], object][])("every answer ends, whatever comes: %s", async (_, steps, end) => {
  model.script.push(...steps);
  expect(await chat.ask("Go")).toMatchObject(end);
  expect(model.script).toEqual([]);
  expect(chat.calls.map(({ tool }) => tool)).not.toContain("preview_order");
  expect(chat.engine.busy(conv)).toBe(false);
});

test("who reads a bare yes to what they want done learns that it has done nothing", async () => {
  const told = async (question: string, text: string) => {
    model.script.push({ text });
    await chat.ask(question);
    const last = chat.engine.items(conv).at(-1);
    return last?.kind === "told" && last.text;
  };
  expect(await told("make the gold order half", "Okay.")).toBe(NOTHING);
  expect(await told("jangan sampai lewat tengah malam ordernya", "Siap, akan saya perhatikan.")).toBe(NOTHING);
  expect(await told("how is my gold? close it", "It was down 0.20 USD. It is closed.")).toBe(NOTHING);
  expect(await told("could you close my gold?", "Your gold is closed. Anything else?")).toBe(NOTHING);
  expect(await told("make it half", "Which of the two?")).toBe(false);
  expect(await told("berapa saldo saya", "10.000 USD.")).toBe(false);
  expect(await told("Thanks a lot!", "You're welcome.")).toBe(false);
});

test("who reads of an alert and a cancel, where only the alert was set, learns that no order was changed", async () => {
  const alert = use("set_alert", { kind: "price_below", symbol: "XAUUSD", value: 1800 });
  const told = async (question: string) => {
    model.script.push({ tools: [alert] }, { text: "Your buy limit is cancelled and the alert is on." });
    await chat.ask(question);
    return chat.engine.items(conv).at(-1)?.kind;
  };
  expect(await told("Cancel my 1900 buy limit and set an alert at 1800.")).toBe("told");
  expect(await told("Ping me at 1800.")).toBe("assistant");
});

test("who reads that their stop was moved learns that nothing was, and the model with the next question", async () => {
  const told = () => chat.engine.items(conv).filter(({ kind }) => kind === "nothing done").length;
  const done = { text: "Done, your stop is at 1992 now." };
  model.script.push({ tools: [use("get_positions")] }, done);
  await chat.ask("Set the stop of my gold to 1992");
  expect([told(), chat.engine.items(conv).at(-1)]).toEqual([1, { kind: "nothing done" }]);
  model.script.push({ tools: [use("preview_modify_position", { ticket: 1, sl: 1992 })] }, done);
  await chat.ask("Really?");
  expect(told()).toBe(1);
  const note = "padahal Anda tidak memanggil tool";
  expect(JSON.stringify(model.messages.at(-1).messages)).toContain(note);
  model.script.push({ text: "Up." });
  await chat.ask("Gold?");
  expect(told()).toBe(1);
  expect(model.messages.at(-1).messages.at(-1).content[0].text).not.toContain(note);
});

test("a request that the service refuses as too long goes out again with less, and all of its results are told", async () => {
  const reading = start({
    async call() {
      const rows = Array.from({ length: 2000 }, (_, i) => [new Date(Date.now() - i * 60_000).toISOString(), i]);
      return { ok: true, data: { candles: { columns: ["time", "close"], rows } } };
    },
  });
  const tooLong = { status: 400, error: "prompt is too long: 210000 tokens > 200000 maximum" };
  model.script.push({ tools: Array(6).fill(use("get_candles")) }, tooLong, tooLong, { text: "Up." });
  expect(await reading.ask("Compare six symbols")).toMatchObject({ type: "done", notice: undefined });
  const [, less, least] = model.messages.slice(1).map(({ messages }) => messages.at(-1).content);
  for (const [results, most] of [
    [less, 60_000],
    [least, 15_000],
  ]) {
    const texts: string[] = results.map(({ content }: { content: string }) => content);
    expect([texts.length, texts.join("").length < most]).toEqual([6, true]);
    for (const text of texts) {
      const { shortened, shortened_before: before, candles } = JSON.parse(text);
      expect(shortened).not.toBe(before);
      expect([before, candles.rows[0][1]]).toEqual([expect.stringContaining("of 2000 candles"), 0]);
    }
  }
  // Once nothing is left that could go, its user is told.
  conv = store.create().id;
  model.script.push(tooLong);
  expect(await reading.ask("And?")).toMatchObject({ type: "error", message: expect.stringContaining("too long") });
});

test("a reply that breaks off begins anew, and the last one's text stays", async () => {
  model.script.push(cut, cut, cut);
  await chat.ask("Count");
  const heard = chat.events.flatMap((event) => (event.type === "text" ? [event.delta] : event.type));
  expect(heard).toEqual(["start", "title", "one", " two", "again", "one", " two", "again", "one", " two", "error"]);
  const last = () => toItems(store.messages(conv)).at(-1);
  expect(last()).toEqual({ kind: "assistant", text: `one two${CUT}` });

  settings = { ...settings, dailyLimitUsd: 5 };
  conv = store.create().id;
  model.script.push({ ...cut, usage: { input: 10_000_000 } });
  expect(await chat.ask("Count")).toMatchObject({ notice: expect.stringContaining("Batas biaya harian") });
  expect(last()).toEqual({ kind: "assistant", text: `one two${CUT}` });
});

test("an answer that ends at the length limit is told as cut off, to its user at once and to the model from then on", async () => {
  model.script.push({ text: "Buy at 2350, stop 2340, target 23", stop: "max_tokens" }, { text: "2380." });
  expect(await chat.ask("Plan?")).toMatchObject({ notice: expect.stringContaining("terpotong") });
  await chat.ask("And the target?");
  expect(model.messages.at(-1).messages[1].content).toEqual([
    { type: "text", text: `Buy at 2350, stop 2340, target 23${CUT}` },
  ]);
});

test("a question that is stopped while the terminal is slow stays in the conversation", async () => {
  const slow = start({ context: () => new Promise(() => {}) });
  expect(slow.engine.send(conv, "Hello?")).toBeUndefined();
  slow.engine.stop(conv);
  await expect
    .poll(() => slow.engine.items(conv))
    .toEqual([{ kind: "user", text: "Hello?", account: "Zuvara-Demo:7" }]);
});

test("each of two calls with the same id has its own result", async () => {
  const twice = ["EURUSD", "XAUUSD"].map((symbol) => ({ ...use("get_symbol_info", { symbol }), id: "call_0" }));
  model.script.push({ tools: twice }, { text: "Both." });
  await chat.ask("Prices?");
  expect(toItems(store.messages(conv)).slice(1, 3)).toMatchObject([{ status: "ok" }, { status: "ok" }]);
  const results = model.messages.at(-1).messages.at(-1).content;
  expect(results.map(({ content }: { content: string }) => JSON.parse(content).symbol)).toEqual(["EURUSD", "XAUUSD"]);
});

test("what the model asks of a tool carries what its user has written within the hour", async () => {
  const said: unknown[] = [];
  const asked = start({
    call: async () => {
      said.push(theCall().said);
      return { ok: true, data: {} };
    },
  });
  const ask = (text: string) => {
    model.script.push({ tools: [use("get_positions")] }, { text: "Gold?" });
    return asked.ask(text);
  };
  vi.useFakeTimers({ toFake: ["Date"] });
  onTestFinished(() => void vi.useRealTimers());
  for (const text of ["1", "2", "3", "4", "Show me first", "yes"]) await ask(text);
  vi.setSystemTime(Date.now() + 61 * 60_000);
  await ask("Go on");
  expect(said.slice(-2)).toEqual([["2", "3", "4", "Show me first", "yes"], ["Go on"]]);
});

test("limits are heeded before a question and before every call", async () => {
  settings = { ...settings, dailyLimitUsd: 5 };
  const spend = (cost_usd: number) =>
    store.addUsage(99, { input: 0, cache_write: 0, cache_read: 0, output: 0, cost_usd });
  spend(4);
  expect(chat.engine.warning(settings)).toBe(
    "Pemakaian hari ini 80% dari batas harian $5,00. Asisten berhenti saat batas tercapai.",
  );
  model.script.push({ tools: [use("get_positions")], usage: { input: 1_000_000 } });
  const limit = "Batas biaya harian $5,00 sudah tercapai. Ubah batasnya di Pengaturan atau lanjutkan besok.";
  expect(await chat.ask("Go")).toMatchObject({ notice: `Berhenti. ${limit}` });
  expect(chat.engine.send(conv, "Go on")).toBe(limit);
});

test("what can't be answered is refused; a failure before the model is asked ends the answer too", async () => {
  expect(chat.engine.send(99, "Hi")).toBe("Percakapan tidak ditemukan.");
  expect(chat.engine.send(conv, " \n")).toBe("Pesan kosong.");
  const broken = start({ context: () => Promise.reject(new Error("no context")) });
  expect(await broken.ask("Hi")).toMatchObject({ type: "error", message: "no context", costConv: 0 });
  expect(broken.engine.busy(conv)).toBe(false);
});

test("an answer stays on the account of its question, whichever one its user looks at meanwhile", async () => {
  const other = await core.terminal({ login: 8 });
  const asked = core.rt.active!;
  onTestFinished(async () => {
    core.rt.setActive(asked);
    await other.stop();
  });
  const note = use("add_journal_note", { note: "stays" });
  model.script.push(() => {
    core.rt.setActive([...core.rt.accounts.keys()].find((key) => key !== asked)!);
    return { tools: [note] };
  });
  model.script.push({ text: "Noted." });
  await chat.ask("Note it");
  expect(core.rt.journal.list({ account: asked })).toMatchObject([{ note: "stays" }]);
});
