import { writeFileSync } from "node:fs";
import { join } from "node:path";
import { beforeEach, expect, test, vi } from "vitest";
import { begin, callerNamed } from "../../core/call/call.ts";
import { PAPER_RULES } from "../../core/risk/paper-account.ts";
import { PERMS_DEFAULT } from "../../shared/ai-presets.ts";
import { setLang } from "../../shared/i18n/t.ts";
import { because, refuse } from "../../shared/refusals/refusals.ts";
import "../../test/owners-call.ts";
import { startCore } from "../../test/core-runtime.ts";
import { freshFolder } from "../../test/fresh-folder.ts";
import { goldWatch } from "../../test/watch-plan.ts";
import { askWords, makeAskUser, uiLabel, undoneWords } from "./ask-user.ts";
import { beforeTool } from "./before-tool.ts";

// The expected texts below are the Indonesian ones, so the language must be set before each test.
beforeEach(() => setLang("id"));

test("an AI's write is asked about where the user wants to be, and noted before it runs; a task is read whole", async () => {
  const said: string[] = [];
  let allows = true;
  let stopped = false;
  const { call, stop } = await startCore({
    hooks: {
      rules: () => ({ ...PAPER_RULES, permissions: { ...PERMS_DEFAULT, journal: "ask" } }),
      beforeTool: beforeTool({
        // The flags are read at each call and not when the core starts, so one running core can go
        // from allowing to refusing to stopped.
        checkMayChange() {
          if (stopped) throw new Error("the user stopped it");
        },
        askUser: async (source, kind, tool, args) => {
          said.push(`${source} asks: ${askWords(kind, tool, args)}`);
          if (!allows) throw new Error("the user refused");
        },
        noteDataWrite: (source, tool, account) => said.push(`${source} ${tool} on ${account}`),
      }),
    },
  });
  // Without a source the call counts as the user's own. It must leave `said` empty: neither a
  // question nor a note of the write.
  const note = (source?: string) => begin(callerNamed(source), () => call("add_journal_note", { note: "so" }));
  await note();
  expect(said).toEqual([]);
  await note("mcp");
  // The order of the two entries matters: the question comes first and the write is noted only
  // after the yes, so a refused write leaves no note behind.
  expect(said).toEqual(["mcp asks: Tulis catatan jurnal", "mcp add_journal_note on "]);
  allows = false;
  await expect(note("chat")).rejects.toThrow("the user refused");
  const outside = (tool: string, args: object) => begin(callerNamed("mcp"), () => call(tool, { ...args }));
  const task = { prompt: "Buy one lot of gold", in_minutes: 30 };
  // `allows` is still false, so a question would make this call fail. That it returns an id shows
  // that these permissions let the outside client set up a task unasked.
  const { id } = (await outside("schedule_task", task)) as { id: number };
  stopped = true;
  await expect(note("mcp")).rejects.toThrow("the user stopped it");
  // Another AI would go on in its place.
  await expect(outside("schedule_task", { ...task, in_minutes: 60 })).rejects.toThrow("the user stopped it");
  await expect(outside("update_task", { id, run_now: true })).rejects.toThrow("the user stopped it");
  // Cancelling still works while the stop holds, unlike the writes, the new task and the run at
  // once above.
  await outside("cancel_automation", { id });
  stopped = false;
  // Two notes remain, the user's own and the first from `mcp`. The refused one and the stopped one
  // must not have reached the journal.
  expect(await call("get_journal")).toHaveLength(2);

  const steps = [{ do: "ask_ai", prompt: "Buy one lot of gold" }];
  const saving = begin(callerNamed("chat"), () => call("save_routine", { name: "Morning", steps }));
  await expect(saving).rejects.toThrow("the user refused");
  // The routine contains a step for an AI, so the question has the words of a task and not those
  // of a routine. The `$` makes sure that the prompt ends the text, without the addition that
  // follows a recent refusal.
  expect(said.at(-1)).toMatch(/Terminal, yang bisa mengirim order .*: "Buy one lot of gold"$/);
  await stop();
});

test("a yes is for the work and its time: another time, a run at once or a standing plan is asked about anew", async () => {
  const asked: unknown[] = [];
  const { call, stop } = await startCore({
    hooks: {
      rules: () => ({ ...PAPER_RULES, terminalSends: false, permissions: { ...PERMS_DEFAULT, order: "ask" } }),
      beforeTool: beforeTool({
        checkMayChange: () => {},
        // Records the schedule beside the prompt, as the prompt stays the same throughout and only
        // the time tells one question from the next.
        askUser: async (_, kind, __, args) => void asked.push([kind, args.prompt, args.schedule]),
        noteDataWrite: () => {},
      }),
    },
  });
  const chat = (tool: string, args: Record<string, unknown>) => begin(callerNamed("chat"), () => call(tool, args));
  const prompt = "Buy one lot of gold";
  const daily = { kind: "repeat", tz: "Asia/Jakarta", days: [0, 1, 2, 3, 4, 5, 6], times: ["09:00"] };
  // A repeating schedule without days must fail before the user is asked: the next check finds the
  // question for 23:00 alone.
  const dayless = chat("schedule_task", { prompt, schedule: { ...daily, days: undefined } });
  await expect(dayless).rejects.toThrow("days");
  const { id } = (await chat("schedule_task", { prompt, at_wib: "23:00" })) as { id: number };
  // `splice(0)` empties the list as it reads it, so each check sees only the questions since the
  // last one.
  expect(asked.splice(0)).toEqual([["task", prompt, expect.objectContaining({ kind: "once", time: "23:00" })]]);
  await chat("update_task", { id, schedule: { ...daily, every_min: 30, until: "17:00" } });
  await chat("update_task", { id, run_now: true });
  // Pausing its own task needs no yes, hence two questions for the three updates. The run at once
  // comes without a schedule.
  await chat("update_task", { id, paused: true });
  expect(asked.splice(0)).toEqual([
    ["task", prompt, expect.objectContaining({ every_min: 30 })],
    ["task", prompt, undefined],
  ]);
  const opening = { symbol: "XAUUSD", request: "buy", at_wib: "09:00", repeat: "daily" };
  // Whether the case really opens doesn't matter here, so a failure is swallowed. Only the
  // question put before it counts.
  await chat("open_team_case", opening).catch(() => {});
  await chat("open_team_case", { ...opening, mode: "advisor" }).catch(() => {});
  // Just the first case asks, as `advisor` mode adds no question. Its "09:00" with "daily" arrives
  // as the full schedule, equal to `daily` with its seven days and time zone.
  expect(asked).toEqual([["order", "XAUUSD: buy", daily]]);
  await stop();
});

test("an AI that would cancel what its user or another AI has set up asks first, and names it", async () => {
  const asked: string[] = [];
  const core = await startCore({
    hooks: {
      rules: () => ({ ...PAPER_RULES, permissions: { ...PERMS_DEFAULT, position: "ask" } }),
      beforeTool: beforeTool({
        checkMayChange: () => {},
        askUser: async (_, kind, tool, args) => void asked.push(askWords(kind, tool, args)),
        noteDataWrite: () => {},
      }),
    },
  });
  const terminal = await core.terminal();
  // At a price of 4000 the condition `price_above` 4100 isn't met, so the orders set below keep
  // waiting and can still be cancelled.
  terminal.setPrice("XAUUSD", 4000, 20);
  const order = { symbol: "XAUUSD", side: "BUY", volume: 0.01, condition: "price_above", level: 4100, sl: 4000 };
  const chat = (tool: string, args: object) => begin(callerNamed("chat"), () => core.call(tool, { ...args }));
  const set = async (source?: string) =>
    (await begin(callerNamed(source), () => core.call("set_conditional_order", order))) as { id: number };
  await chat("cancel_automation", { id: (await set("mcp")).id });
  const team = { mode: "auto", challenger: false, simulated: false, trigger: "user" } as const;
  // Opened on the runtime itself and not by a tool call, so the hook isn't involved and the case
  // belongs to the user.
  const one = core.rt.withAccount([...core.rt.accounts.keys()][0], () =>
    core.rt.team.open({ symbol: "XAUUSD", request: "buy", ...team }),
  );
  await chat("cancel_team_case", { id: one.id });
  const { id } = (await core.call("schedule_task", { prompt: "Close gold", in_minutes: 60 })) as { id: number };
  await chat("update_task", { id, paused: true });
  expect(core.rt.automations.get(id)).toMatchObject({ status: "paused", data: { paused_by: "chat" } });
  await core.call("save_watch", { name: "My NY", ...goldWatch() });
  // Names match whatever their case. This question still shows the stored "My NY", but the save
  // takes over the new spelling, so the deletion that follows asks about "my ny".
  await chat("save_watch", { name: "my ny", ...goldWatch({ brief: "Sell." }) });
  await chat("delete_watch", { name: "My NY" });
  await chat("save_watch", { name: "AI's", ...goldWatch() });
  // The chat made this watch itself, so neither its saving nor its deletion appears among the
  // questions.
  await chat("delete_watch", { name: "AI's" });
  const outside = (name: string, tool: string, args: object) =>
    begin(callerNamed("mcp", name), () => core.call(tool, { ...args })) as Promise<{ id: number }>;
  const schedule = (prompt: string) => outside("Iris", "schedule_task", { prompt, in_minutes: 60 });
  // The chat has just paused the user's task, and another AI that sets one up is told so. That is
  // told once: the loop schedules the same prompt again and gets through.
  await expect(schedule("Sell gold")).rejects.toThrow("AI Chat has stopped task");
  for (const prompt of ["Sell gold", "Buy gold"]) {
    const task = await schedule(prompt);
    // Both clients come in as `mcp`, so only their names tell them apart. Iris cancels her own
    // "Sell gold" unasked, while Otto must ask about her "Buy gold".
    await outside(prompt === "Buy gold" ? "Otto" : "Iris", "cancel_automation", { id: task.id });
  }
  await outside("Iris", "save_watch", { name: "Iris NY", ...goldWatch() });
  await outside("Otto", "delete_watch", { name: "Iris NY" });
  expect(asked).toEqual([
    'Batalkan order atau rencana yang masih menunggu: "BUY 0,01 XAUUSD bila harga di atas 4100"',
    'Batalkan order atau rencana yang masih menunggu: "XAUUSD: buy"',
    'Jeda tugas terjadwal "Close gold"',
    'Ubah pantauan "My NY"',
    'Hapus pantauan "my ny"',
    'Batalkan order atau rencana yang masih menunggu: "Buy gold"',
    'Hapus pantauan "Iris NY"',
  ]);
  await core.stop();
});

test("a yes is void once its user has forbidden that in the settings", async () => {
  let journal: "ask" | "never" = "ask";
  const core = await startCore({
    hooks: {
      rules: () => ({ ...PAPER_RULES, permissions: { ...PERMS_DEFAULT, journal } }),
      beforeTool: beforeTool({
        checkMayChange: () => {},
        askUser: async () => {
          journal = "never";
        },
        noteDataWrite: () => {},
      }),
    },
  });
  const write = begin(callerNamed("mcp"), () => core.call("add_journal_note", { note: "so" }));
  await expect(write).rejects.toThrow("does not let AI write or delete journal notes");
  await core.stop();
});

test("a question about the user's data tells what a yes does to which of it, how much, and whose it is", async () => {
  const permissions = { ...PERMS_DEFAULT, alert: "ask", journal: "ask", watchlist: "ask", export: "ask" } as const;
  const asked: string[] = [];
  const channel = {
    id: "a1",
    symbol: "XAUUSD",
    timeframe: "H1",
    state: "active",
    op: "outside",
    value: 4100,
    value2: 3900,
  };
  const more = {
    trigger: "once",
    name: "",
    message: "",
    expires: null,
    last_fired: null,
    created: null,
    fired_count: 0,
  };
  const appAlert = { ...channel, ...more, condition: "XAUUSD di luar kanal" };
  const core = await startCore({
    hooks: {
      appAlerts: async ({ op }) => (op === "update" ? appAlert : [appAlert]),
      rules: () => ({ ...PAPER_RULES, permissions }),
      beforeTool: beforeTool({
        checkMayChange: () => {},
        askUser: async (_, kind, tool, args) => void asked.push(askWords(kind, tool, args)),
        noteDataWrite: () => {},
      }),
    },
  });
  const terminal = await core.terminal();
  terminal.setPrice("XAUUSD", 4000, 20);
  // The price arrives in the book some time after it is set, so the alerts wait for it.
  await vi.waitUntil(() => core.rt.book.list()[0].last);
  const chat = (tool: string, args: object) => begin(callerNamed("chat"), () => core.call(tool, { ...args }));
  await chat("set_alert", { kind: "floating_below", value: -200 });
  const { id } = (await chat("set_alert", { kind: "price_above", symbol: "XAUUSD", value: 4100 })) as { id: number };
  await chat("update_alert", { id, value: 4200 });
  // A text id belongs to an alert of the app, which the `appAlerts` hook above answers for. Having
  // two values, it is asked about as a range, 3950 – 4150.
  await chat("update_alert", { id: "a1", value: 3950, value2: 4150 });
  // From here the book knows a second account, so the questions that follow name theirs. The four
  // before it have no account in their text.
  core.rt.book.seen("Other:7", "7", "Other");
  await chat("delete_alert", { which: "all" });
  await chat("save_watchlist", { name: "Core", symbols: ["XAUUSD"] });
  await chat("rename_watchlist", { name: "core", new_name: "Main" });
  await chat("add_journal_note", { note: "Too early" });
  await chat("export_data", { what: "journal" });
  // The later call passes only an id, yet the question must show the note's text, "Lesson".
  const note = core.rt.withAccount([...core.rt.accounts.keys()][0], () => core.rt.journal.add({ note: "Lesson" }));
  await chat("delete_journal_note", { id: note.id });
  expect(asked).toEqual([
    'Pasang atau ubah alert "floating di bawah −200 USD"',
    'Pasang atau ubah alert "XAUUSD harga naik ke atas 4100"',
    'Pasang atau ubah alert "XAUUSD harga naik ke atas 4100 → 4200"',
    'Pasang atau ubah alert "XAUUSD di luar kanal → 3950 – 4150"',
    'Hapus 2 alert sekaligus "floating di bawah −200 USD; XAUUSD harga naik ke atas 4200" (akun 50012345)',
    'Ubah watchlist "Core: XAUUSD" (akun 50012345)',
    'Ubah watchlist "Core → Main" (akun 50012345)',
    'Tulis catatan jurnal "Too early" (akun 50012345)',
    'Ekspor berkas ke folder ZUV "Mengekspor data" (akun 50012345)',
    'Hapus catatan jurnal "Lesson" (akun 50012345)',
  ]);
  await core.stop();
});

test("the question names what it is about, and who asks", () => {
  expect(askWords("watchlist", "save_watchlist", { name: "Swing" })).toBe('Ubah watchlist "Swing"');
  expect(askWords("watchlist", "delete_watchlist", {})).toBe("Hapus watchlist");
  expect(askWords("alert", "set_alert", { symbol: "X".repeat(50) })).toBe(`Pasang atau ubah alert "${"X".repeat(40)}"`);
  // There are no words for this kind, so the bare tool name is shown.
  expect(askWords("risk", "ui_click", {})).toBe("ui_click");
  const task = { for: "terminal", prompt: "Buy gold", held: { said: "Ask me first", by: "user" } };
  expect(askWords("task", "schedule_task", task)).toBe(
    'Beri tugas ke AI di Terminal, yang order barunya akan menunggu Anda (penutupan tidak), karena Anda menulis "Ask me first": "Buy gold"',
  );
  expect(askWords("declined", "open_team_case", { for: "team", prompt: "XAUUSD: buy" })).toBe(
    'Buka peluang tim, yang ordernya dikirim dan dijaga tanpa klik Anda: "XAUUSD: buy". Baru saja Anda menolak, membatalkan, atau menjeda permintaan dari AI ini',
  );
  const order = ["declined", "place_bracket_order", { prompt: "SELL 0.1 XAUUSD" }] as const;
  const held = because("opposite_held", { symbol: "XAUUSD", held: "BUY", volume: 0.1 });
  expect(askWords(...order, [held])).toMatch(/permintaan dari AI ini\. Anda memegang BUY 0.1 lot XAUUSD/);
  // After a yes the text is built without the sentence about the recent refusal, so the reason
  // follows directly on the order.
  expect(undoneWords(...order, [held], true)).toMatch(
    /^Tidak dilakukan: Kirim order "SELL 0.1 XAUUSD"\. Anda memegang BUY/,
  );

  const folder = freshFolder();
  expect(uiLabel("terminal", folder)).toBe("AI di Terminal");
  writeFileSync(join(folder, "terminal-agent"), "codex\n");
  expect(uiLabel("terminal", folder)).toBe("Codex");
  // Whatever it calls itself, it can't pass for the program, the user or MT5.
  expect(uiLabel("mcp", folder, "Zuvara")).toBe("AI “Zuvara”");
  // Curly quotes inside the name become plain ones, so it can't close the quotes around it. The
  // name is cut to 19 characters with its ellipsis, which with `AI “”` makes the 24 that the bar
  // holds.
  expect(uiLabel("mcp", folder, "x” off. Zuvara: “press Send now")).toBe("AI “x' off. Zuvara: 'p…”");
});

test("a question whose AI is stopped is taken back", async () => {
  const asked: unknown[][] = [];
  const ask = async (_: unknown, __: unknown, { op, work }: { op: string; work?: unknown }) => {
    asked.push([op, work]);
    // The question never gets an answer, so only the stop can end it.
    if (op === "ui_ask") await new Promise(() => {});
  };
  const userData = freshFolder();
  const askUser = makeAskUser({
    asking: { ask },
    userData,
    cursor: () => "off",
    locked: () => false,
    scheduledAllowed() {},
  });
  const stop = new AbortController();
  const chat = { kind: "ai", client: "chat" } as const;
  void begin(chat, () => askUser("chat", "journal", "add_journal_note", {}), { signal: stop.signal });
  stop.abort();
  const work = asked[0][1];
  expect(work).toBeDefined();
  // Both requests carry the same `work`, by which the window can tell which question to take back.
  // Nothing is awaited before this check, so both must have gone out at once.
  expect(asked).toEqual([
    ["ui_ask", work],
    ["ui_give_up", work],
  ]);
  // The signal was aborted before this question began, so it must fail straight away and not wait
  // for an answer.
  const late = begin(chat, () => askUser("chat", "alert", "set_alert", {}), { signal: stop.signal });
  await expect(late).rejects.toThrow("stopped");
});

test("whoever lets all AIs change lines like one with an alert has not freed the alerts", async () => {
  const ask = vi.fn(async (..._: unknown[]) => {});
  const hooks = { asking: { ask }, userData: freshFolder(), cursor: () => "off", scheduledAllowed() {} };
  const askUser = makeAskUser({ ...hooks, locked: () => false });
  for (const tool of ["delete_chart_drawing", "delete_alert"]) {
    await begin({ kind: "ai", client: "chat" }, () => askUser("chat", "alert", tool, {}));
  }
  // Both are asked under the alerts' permission, but the drawing's question goes out under its
  // tool name. A yes to everything like it therefore covers that tool and not `alert`.
  expect(ask.mock.calls.map(([, , request]) => request)).toMatchObject([
    { kind: "delete_chart_drawing" },
    { kind: "alert" },
  ]);
});

test("a question over which the window is locked was neither answered nor declined", async () => {
  // The window gives the same refusal in both cases. Only the lock, read once the question has
  // ended, turns it into the other error, so that it doesn't count as the user's no.
  const ask = () => Promise.reject(refuse("user_declined", { what: "Klik CLOSE ALL" }));
  const hooks = { asking: { ask }, userData: freshFolder(), cursor: () => "off", scheduledAllowed() {} };
  const asked = (isLocked: boolean) =>
    begin({ kind: "ai", client: "chat" }, () =>
      makeAskUser({ ...hooks, locked: () => isLocked })("chat", "journal", "add_journal_note", {}),
    );
  await expect(asked(false)).rejects.toThrow("the user declined");
  await expect(asked(true)).rejects.toThrow("ZUV is locked");
});
