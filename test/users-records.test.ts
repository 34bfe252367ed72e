/*
 * Tests what an AI may change or delete of its user's records, and when the user is asked first.
 * Each test gets a fresh core whose hooks read the variables below at the time of a call, so a
 * test steers permissions, alerts and the user's answer by assigning them. A plain `core.call`
 * acts for the user and `byAi` for an AI. Questions land in `asked` as the words the user would
 * read, so most tests end by comparing that list.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import type { AutomationOf } from "../core/automation/records.ts";
import { begin, callerNamed, OWNER, type Thread } from "../core/call/call.ts";
import { PAPER_RULES } from "../core/risk/paper-account.ts";
import { pauseTask } from "../core/tools/agent/tasks.ts";
import type { AlertTrigger } from "../core/tools/chart/alert-triggers.ts";
import { askWords } from "../main/ai/ask-user.ts";
import { PERMS_DEFAULT } from "../shared/ai-presets.ts";
import type { UiPermissions } from "../shared/settings.ts";
import { startCore } from "./core-runtime.ts";

const GOLD = { symbol: "XAUUSD" };
/**
 * Both points have the same price, hence "2300 – 2300" in the questions expected below.
 */
const points = [1, 2].map((t) => ({ t, p: 2300 }));
const LINE = { ...GOLD, kind: "trend", points };
const STEPS = { steps: [{ do: "look", theme: "dark" }] };

let core: Awaited<ReturnType<typeof startCore>>;
let permissions: UiPermissions;
let triggers: AlertTrigger[];
/**
 * In the order of asking, declined questions included. Tests with several phases empty it by
 * `splice(0)`, so that later counts start from nought.
 */
let asked: string[];
/** What happens while a question is open. */
let meanwhile: () => unknown;
const appAlerts = vi.fn();

beforeEach(async () => {
  // `startCore` comes after this, so its hooks find no state left over from the test before.
  [permissions, triggers, asked] = [PERMS_DEFAULT, [], []];
  meanwhile = () => {};
  core = await startCore({
    hooks: {
      // A function and not a value: a `set` in the middle of a test holds from the next call on
      // without a new core.
      rules: () => ({ ...PAPER_RULES, permissions }),
      alertTriggers: async () => triggers,
      appAlerts,
      // Stands in for the user's answer: if `meanwhile` resolves, the call goes on, and if it
      // rejects, its error is what the caller gets. A call that needs no question leaves at once
      // and isn't recorded.
      beforeTool: async ({ tool, args, work, ask, beside }) => {
        if (!ask) return;
        // Recorded before `meanwhile` runs, so that a question counts even when the answer is no.
        asked.push(askWords(ask, tool.name, { ...args, ...work }, beside));
        await meanwhile();
      },
    },
  });
  await core.terminal();
});
afterEach(() => core.stop());

/**
 * Starts from the defaults each time and doesn't add to the last call: `set({ alert: "never" })`
 * followed by `set({ drawing: "ask" })` leaves `alert` at its default.
 */
const set = (own: Partial<UiPermissions>) => {
  permissions = { ...PERMS_DEFAULT, ...own };
};
/**
 * The copy keeps shared inputs such as `GOLD` from being altered at their top level by a call.
 */
const byAi = (name: string, input: object) => begin(callerNamed("mcp"), () => core.call(name, { ...input }));
/**
 * Adds one trigger that hangs on all the given drawings together; what earlier calls added stays.
 */
const watch = (...drawings: number[]) => triggers.push({ drawings, scripts: [], opensCase: false });

test("an AI changes its user's drawings only as it may delete them, and its own freely", async () => {
  set({ drawing: "never" });
  const users = await core.call("save_chart_drawing", LINE);
  // Both are the AI's own, but the next line has the user lock the second, which takes it out of
  // the AI's hands.
  const [own, locked] = [await byAi("save_chart_drawing", LINE), await byAi("save_chart_drawing", LINE)];
  await core.call("save_chart_drawing", { id: locked.id, locked: true });
  const old = await core.call("draw_chart_analysis", GOLD);
  // Everything here touches what the user drew or locked. Drawing the structure anew is among them
  // because it would replace the one that the user drew on the same chart.
  const refused: [string, object][] = [
    ["save_chart_drawing", { id: users.id, points }],
    ["save_chart_drawing", { id: users.id, hidden: true }],
    ["save_chart_drawing", { id: locked.id, locked: false }],
    ["delete_chart_drawing", { id: users.id }],
    ["update_chart_analysis", { ...GOLD, action: "hide" }],
    ["draw_chart_analysis", GOLD],
  ];
  for (const [name, input] of refused) {
    await expect(byAi(name, input)).rejects.toThrow("change or delete the user's chart drawings");
  }
  await byAi("save_chart_drawing", { id: own.id, points });
  // Deleting in bulk doesn't fail over what it may not touch: it removes the AI's own drawing and
  // counts the locked one as kept.
  expect(await byAi("delete_chart_drawings", GOLD)).toMatchObject({ removed_ids: [own.id], kept_locked: 1 });
  // The user has no structure on H4, so the AI may draw and remove one there even under "never".
  await byAi("draw_chart_analysis", { ...GOLD, timeframe: "H4" });
  expect((await byAi("update_chart_analysis", { ...GOLD, timeframe: "H4", action: "remove" })).left).toBe(0);

  // The same kinds of change now go through, each after one question.
  set({ drawing: "ask" });
  await byAi("save_chart_drawing", { id: users.id, hidden: true });
  await byAi("delete_chart_drawing", { id: users.id });
  await byAi("draw_chart_analysis", GOLD);
  // The structure just drawn is the AI's, which it could remove unasked. The user draws it again
  // so that the removal concerns theirs and raises the fourth question.
  const anew = await core.call("draw_chart_analysis", GOLD);
  await byAi("update_chart_analysis", { ...GOLD, action: "remove" });
  expect(asked).toEqual([
    'Ubah gambar chart milik Anda "XAUUSD trend 2300 – 2300"',
    'Hapus gambar chart milik Anda "XAUUSD trend 2300 – 2300"',
    `Ganti ${old.drawn} gambar struktur chart "XAUUSD H1"`,
    `Hapus ${anew.drawn} gambar struktur chart "XAUUSD H1"`,
  ]);
});

test("what an AI drew and its user has changed by hand is theirs", async () => {
  set({ drawing: "never" });
  const [moved, own] = [await byAi("save_chart_drawing", LINE), await byAi("save_chart_drawing", LINE)];
  // The move by hand is what counts: from here on the drawing is treated as the user's, though an
  // AI made it.
  await core.call("save_chart_drawing", { id: moved.id, points: points.map(({ t }) => ({ t, p: 2310 })) });
  for (const [name, input] of [
    ["save_chart_drawing", { id: moved.id, points }],
    ["delete_chart_drawing", { id: moved.id }],
  ] as const) {
    await expect(byAi(name, input)).rejects.toThrow("change or delete the user's chart drawings");
  }
  // The bulk deletion spares the moved drawing and says why, instead of being refused as a whole.
  expect(await byAi("delete_chart_drawings", GOLD)).toMatchObject({
    removed_ids: [own.id],
    kept_ids: [moved.id],
    note: expect.stringContaining(`changed these by hand, so they are the user's: ${moved.id}.`),
  });

  const first = await byAi("draw_chart_analysis", GOLD);
  // Picks one line that belongs to a structure; `set` here is the drawing's own field and hides
  // the helper of that name.
  const [level] = (await core.call("list_chart_drawings", GOLD)).drawings.filter(({ set }: { set: string }) => set);
  const users = await core.call("save_chart_drawing", { id: level.id, text: "My level" });
  // The edited line stays as it is, so one line fewer is replaced than the first drawing made.
  // Were that 10 lines, 9 would be replaced and 1 kept.
  const second = await byAi("draw_chart_analysis", GOLD);
  expect(second).toMatchObject({ drawn: first.drawn, replaced: first.drawn - 1, kept_ids: [users.id] });
  const { drawings } = await core.call("list_chart_drawings", GOLD);
  expect(drawings).toContainEqual(users);
  expect(await byAi("update_chart_analysis", { ...GOLD, action: "remove" })).toMatchObject({
    ...{ changed: first.drawn - 1, left: 1 },
    kept_ids: [users.id],
  });
  // The two left are the drawing moved by hand and the edited level, and the user may delete both.
  expect(await core.call("delete_chart_drawings", GOLD)).toMatchObject({ removed: 2 });
});

test("a drawing that its user has locked is changed and deleted by their yes alone, however free the others are", async () => {
  const { id } = await core.call("save_chart_drawing", { ...LINE, locked: true });
  const free = await core.call("save_chart_drawing", LINE);
  // The free drawing goes first and must leave no trace in `asked`; the locked one raises a
  // question at each of the three steps.
  for (const drawing of [free.id, id]) {
    await byAi("save_chart_drawing", { id: drawing, points });
    // Sends the lock state that each drawing already has. Even that takes a yes for the locked
    // one.
    await byAi("save_chart_drawing", { id: drawing, locked: drawing === id });
    await byAi("delete_chart_drawing", { id: drawing });
  }
  const which = 'gambar chart yang Anda kunci "XAUUSD trend 2300 – 2300"';
  expect(asked).toEqual([`Ubah ${which}`, `Ubah ${which}`, `Hapus ${which}`]);
});

test("an AI deletes by its user's yes alone what they may have made themselves, however free it is to change that", async () => {
  // Under the default permissions only the author differs between these two notes, so a question
  // about one of them alone must come from who wrote it.
  const [users, own] = [
    await core.call("add_journal_note", { note: "Mine" }),
    await byAi("add_journal_note", { note: "AI's" }),
  ];
  const script = await core.call("save_chart_script", { name: "Trend", code: "pane()" });
  await core.call("save_routine", { ...STEPS, name: "Morning" });
  await core.call("save_watchlist", { name: "Majors", symbols: ["EURUSD"] });
  // Refusals are swallowed, so that one no doesn't keep the later deletions from being tried.
  const deleteAll = async () => {
    for (const [name, input] of [
      ["delete_journal_note", { id: own.id }],
      ["delete_journal_note", { id: users.id }],
      ["delete_chart_script", { id: script.id }],
      ["delete_routine", { name: "Morning" }],
      ["delete_watchlist", { name: "Majors" }],
    ] as const) {
      await byAi(name, input).catch(() => {});
    }
  };
  meanwhile = () => Promise.reject(new Error("the user declined"));
  // With every question declined, only the AI's own note goes: five deletions, four questions.
  await deleteAll();
  expect(asked.splice(0)).toEqual([
    'Hapus catatan jurnal "Mine"',
    'Hapus skrip chart "Trend"',
    'Hapus rutinitas "Morning"',
    'Hapus watchlist "Majors: EURUSD"',
  ]);
  expect(await core.call("get_journal")).toMatchObject([{ note: "Mine" }]);
  meanwhile = () => {};
  // The AI's note is gone by now, so that deletion asks nothing, and the count at the end of the
  // test stays at the four others.
  await deleteAll();
  expect(await core.call("get_journal")).toEqual([]);
  // Putting the deleted note back needs no yes, as it takes nothing from the user.
  await byAi("delete_journal_note", { id: users.id, put_back: true });
  expect(asked).toHaveLength(4);
});

test("a structure that is drawn anew or removed leaves the lines on which alerts hang, and draws none over them", async () => {
  const { drawn } = await byAi("draw_chart_analysis", GOLD);
  const [line] = (await core.call("list_chart_drawings", GOLD)).drawings;
  watch(line.id);
  // Forbids changes to alerts while drawings stay free, so it is the alert alone that keeps the
  // line in place.
  set({ alert: "never" });
  const kept = { kept_ids: [line.id], note: expect.stringContaining(`Alerts hang on these: ${line.id}.`) };
  // The second round shows that no twin was drawn over the kept line: a twin would leave `drawn`
  // lines to replace, not `drawn - 1`.
  for (const draw of [byAi, core.call]) {
    expect(await draw("draw_chart_analysis", GOLD)).toMatchObject({ drawn, replaced: drawn - 1, ...kept });
  }
  expect(await byAi("update_chart_analysis", { ...GOLD, action: "remove" })).toMatchObject({ left: 1, ...kept });
  // Compared whole, so the kept line must also be unchanged by the three calls.
  expect((await core.call("list_chart_drawings", GOLD)).drawings).toEqual([line]);
});

test("moving or deleting a line on which an alert hangs takes the alert's permission as well", async () => {
  const [users, own] = [await core.call("save_chart_drawing", LINE), await byAi("save_chart_drawing", LINE)];
  const script = await byAi("save_chart_script", { name: "A", code: "pane()" });
  // One trigger on the user's line and the AI's, so that owning a drawing gives the AI no way
  // round the alert.
  watch(users.id, own.id);
  triggers.push({ drawings: [], scripts: [script.id], opensCase: false });
  set({ alert: "never" });
  // Drawings and scripts are free here, and two of the three items are the AI's own, yet each call
  // is refused over the alert.
  for (const [name, input] of [
    ["save_chart_drawing", { id: users.id, points }],
    ["save_chart_drawing", { id: own.id, points }],
    ["delete_chart_drawing", { id: own.id }],
    ["save_chart_script", { id: script.id, code: "pane(false)" }],
    ["delete_chart_script", { id: script.id }],
  ] as const) {
    await expect(byAi(name, input)).rejects.toThrow("create or change alerts");
  }
  // A colour doesn't move the line, so the alert is unaffected and its permission isn't needed.
  await byAi("save_chart_drawing", { id: own.id, color: 1 });
  set({ alert: "ask", drawing: "ask" });
  // Two permissions say "ask", but the user gets one question, which mentions the alert in its
  // last sentence.
  const moved = await byAi("save_chart_drawing", { id: users.id, points: points.map(({ t }) => ({ t, p: 2310 })) });
  expect(moved.alerts).toEqual([expect.stringContaining("has moved along with it")]);
  // The script is the AI's own and is asked about only because an alert uses it.
  await byAi("save_chart_script", { id: script.id, name: "B", code: "pane(false)" });
  expect(asked).toEqual([
    'Ubah gambar chart milik Anda "XAUUSD trend 2300 – 2300". Ada alert yang memakainya',
    'Ubah skrip chart "A → B". Ada alert yang memakainya',
  ]);
});

test("an AI changes and deletes its user's routines as it may change the chart, and those of AIs freely", async () => {
  await core.call("save_routine", { ...STEPS, name: "Mine" });
  for (const name of ["Its", "Edited"]) await byAi("save_routine", { ...STEPS, name });
  // The user's edit makes this routine theirs, though an AI saved it first.
  await core.call("save_routine", { ...STEPS, name: "Edited", rules: "Wait for London" });
  set({ chart: "never" });
  const prompt = [{ do: "ask_ai", prompt: "Read the chart" }];
  // "mine" in small letters must find "Mine": names are matched without regard to case, so another
  // spelling doesn't get past the permission.
  for (const name of ["mine", "Edited"]) {
    await expect(byAi("save_routine", { name, steps: prompt })).rejects.toThrow("the user's routines");
    await expect(byAi("delete_routine", { name })).rejects.toThrow("the user's routines");
  }
  // Saved and deleted while `chart` is "never": the user had no hand in this one.
  await byAi("save_routine", { ...STEPS, name: "Its" });
  await byAi("delete_routine", { name: "Its" });
  set({ chart: "ask" });
  await byAi("save_routine", { name: "Mine", steps: prompt });
  await byAi("delete_routine", { name: "Mine" });
  // Only the user's routine was asked about; nothing was recorded for the calls under "never",
  // which were refused without a question.
  expect(asked).toEqual(['Ubah rutinitas "Mine: Read the chart"', 'Hapus rutinitas "Mine"']);
});

test("what its user has written in a routine, or agreed to, an AI replaces by their yes alone, however free it is", async () => {
  const asking = (prompt: string) => ({ name: "News", steps: [{ do: "ask_ai", prompt }] });
  const schedule = { at_wib: "08:30" };
  await core.call("save_routine", { ...asking("Tell me the news"), rules: "No orders", schedule });
  // Repeats the prompt and the rules word for word and only pins the routine, so nothing the user
  // wrote is lost and no question is due.
  await byAi("save_routine", { ...asking("Tell me the news"), rules: "No orders", pinned: true });
  expect(asked).toEqual([]);
  meanwhile = () => Promise.reject(new Error("the user declined"));
  // Three ways to lose the user's words: another prompt, the rules cleared with `null`, and steps
  // without a prompt. In the last, `STEPS` overrides the steps that `asking` made.
  const others = [asking("Sell gold"), { ...asking("Tell me the news"), rules: null }, { ...asking(""), ...STEPS }];
  for (const other of others) await expect(byAi("save_routine", other)).rejects.toThrow("declined");
  expect(asked.splice(0)).toEqual([
    'Ubah rutinitas "News: Sell gold"',
    'Ubah rutinitas "News: Tell me the news". Tanpa aturan',
    'Ubah rutinitas "News"',
  ]);
  meanwhile = () => {};
  expect(await byAi("save_routine", asking("Sell gold"))).toMatchObject({ ai_prompt: { read: true } });
  // The user agreed to "Sell gold" but didn't write it. Replacing it still takes a second yes,
  // which makes the two questions counted next.
  await byAi("save_routine", asking("Buy gold"));
  expect(asked).toHaveLength(2);
});

test("what its user has paused runs again by their yes alone, however free AIs are; an AI ends its own pause", async () => {
  const daily = { at_wib: "09:00", repeat: "daily" };
  // One task made by an AI and one that belongs to the user's team case: the user's pause has to
  // hold for both, whoever made them.
  const [task, opened] = [
    await byAi("schedule_task", { ...daily, prompt: "Buy gold" }),
    await core.call("open_team_case", { ...GOLD, ...daily, request: "buy", mode: "auto" }),
  ];
  const ids: number[] = [task.id, opened.task_id];
  for (const id of ids) {
    await core.call("update_task", { id, paused: true });
    // Running it once would get round the pause, so it is refused outright and no question is
    // asked.
    const early = byAi("update_task", { id, run_now: true });
    await expect(early).rejects.toThrow(`task ${id} is paused until the user wants it to go on, so it was not run`);
  }
  meanwhile = () => Promise.reject(new Error("the user declined"));
  for (const id of ids) {
    await expect(byAi("update_task", { id, paused: false })).rejects.toThrow("declined");
    // Read from the stored records, to prove that the declined call changed nothing.
    expect(core.rt.automations.get(id)?.status).toBe("paused");
  }
  // The shared end of both questions; it tells the user that a yes also ends the pause.
  const why = "(akun Zuvara-Demo:50012345). Tugas ini sedang dijeda, dan izin Anda menjalankannya lagi";
  expect(asked.splice(0)).toEqual([
    `Beri tugas ke AI di Terminal, yang bisa mengirim order tanpa klik Anda kecuali setelan Anda melarangnya: "Buy gold" ${why}`,
    `Buka peluang tim, yang ordernya dikirim dan dijaga tanpa klik Anda: "XAUUSD: buy" ${why}`,
  ]);
  meanwhile = () => {};
  for (const id of ids) await byAi("update_task", { id, paused: false });
  expect(asked).toHaveLength(2);
  // The AI now pauses both tasks itself and starts them again. The count stays at two, since this
  // pause isn't the user's.
  for (const paused of [true, false]) for (const id of ids) await byAi("update_task", { id, paused });
  expect(asked).toHaveLength(2);
});

test("a new time that its user allows starts a task again that was paused over words, and none that they have paused", async () => {
  const { id } = await byAi("schedule_task", { at_wib: "09:00", repeat: "daily", prompt: "Buy gold" });
  // Read anew at each use, since the calls in between change the stored task.
  const row = () => core.rt.automations.get(id) as AutomationOf<"task">;
  const move = (time: string) =>
    begin(callerNamed("chat"), () =>
      core.call("update_task", { id, schedule: { kind: "repeat", days: [1], times: [time] } }),
    );
  // This pause is set directly by `pauseTask`, not through `update_task` as the user's own is
  // below, and it is the kind that an approved new time lifts.
  begin(OWNER, () => pauseTask(core.rt, row(), true));
  expect(await move("10:00")).toMatchObject({ status: "pending" });
  await core.call("update_task", { id, paused: true });
  // The same move after the user's own pause: the time may change, but the task doesn't start
  // again.
  expect(await move("11:00")).toMatchObject({ status: "paused" });
  // Both moves were asked about, and the end of each question tells the user whether the task will
  // run again.
  expect(asked).toEqual([
    expect.stringMatching(/Tugas ini sedang dijeda, dan izin Anda menjalankannya lagi$/),
    expect.stringMatching(/Tugas ini sedang dijeda, dan tetap dijeda$/),
  ]);
});

test("a schedule that its user has made or moved is theirs whatever an AI changes, and each tells which AI did", async () => {
  const at_nine = { at_wib: "09:00", repeat: "daily" };
  const schedule = { kind: "repeat", days: [1], times: ["10:00"] };
  const { task_id: opened } = await core.call("open_team_case", { ...GOLD, ...at_nine, request: "buy" });
  const { id: users } = await core.call("schedule_task", { ...at_nine, prompt: "Look at gold" });
  const { id: own } = await byAi("schedule_task", { ...at_nine, prompt: "Look at silver" });
  // A second AI under another caller name, so that the test covers an AI moving what a different
  // AI made.
  const { id: another } = await begin(callerNamed("terminal"), () =>
    core.call("schedule_task", { ...at_nine, prompt: "Look at the euro" }),
  );
  // All four are moved by the "mcp" caller; then the user moves one of the AI's tasks, which makes
  // that schedule theirs.
  for (const id of [opened, users, own, another]) await byAi("update_task", { id, schedule });
  await core.call("update_task", { id: own, schedule });
  const { scheduled_tasks } = await core.call("list_automations");
  // Compared by position, so the order in which the tasks are listed matters as well.
  expect(scheduled_tasks.map((task: { changed_by?: object }) => task.changed_by)).toEqual([
    { created_by: "mcp" },
    undefined,
    { created_by: "mcp" },
    { created_by: "mcp" },
  ]);
  set({ position: "never" });
  await expect(byAi("cancel_automation", { id: opened })).rejects.toThrow("does not let AI");
  // An AI made this task, but the user moved it last, so cancelling it is refused like cancelling
  // the user's own.
  await expect(byAi("cancel_automation", { id: own })).rejects.toThrow("does not let AI");
});

test("nobody is asked about an alert that waits already", async () => {
  set({ alert: "ask" });
  const alert = { kind: "price_above", symbol: "xauusd", value: 9000 };
  await byAi("set_alert", alert);
  // The same alert again fails before the user is bothered: `asked` still holds only the question
  // for the first one.
  await expect(byAi("set_alert", alert)).rejects.toThrow("waits already");
  // The `condition` form is checked through `appAlerts`. A rejection there has to come before the
  // question too, so the only call it sees is the check.
  appAlerts.mockRejectedValue(new Error("the same"));
  await expect(byAi("set_alert", { ...GOLD, condition: { op: "gt", value: 9000 } })).rejects.toThrow("the same");
  expect(appAlerts).toHaveBeenCalledExactlyOnceWith(expect.objectContaining({ op: "check" }));
  expect(asked).toHaveLength(1);
});

test("a yes is for the alerts that the question named", async () => {
  const alert = { kind: "price_above", symbol: "xauusd" };
  // Names the caller anew, because `meanwhile` runs inside the AI's call and would otherwise act
  // as that AI.
  const owners = (value: number) => begin(callerNamed(undefined), () => core.call("set_alert", { ...alert, value }));
  await owners(9000);
  set({ alert: "ask" });
  // A second alert appears while the question about "all" is open. The yes covered one alert, so
  // the call fails and both remain.
  meanwhile = () => owners(9100);
  await expect(byAi("delete_alert", { which: "all" })).rejects.toThrow("what the user was asked about changed");
  expect(await core.call("list_alerts")).toHaveLength(2);
  meanwhile = () => {};
  // Nothing changes during this question, so the yes covers both alerts.
  expect(await byAi("delete_alert", { which: "all" })).toMatchObject({ removed: 2 });
});

test("a yes is void once its user has changed what the call would overwrite or delete", async () => {
  set({ watchlist: "ask", chart: "ask" });
  const tour = { name: "Tour", symbols: ["EURUSD"] };
  const mine = { ...STEPS, name: "Mine" };
  const left = { name: "Mine", steps: [{ do: "ask_ai", prompt: "Read the chart" }] };
  await core.call("save_watchlist", tour);
  await core.call("save_routine", mine);
  const { id } = await core.call("save_chart_script", { name: "A", code: "pane()" });
  let n = 0;
  // The user's interfering writes. `n` counts on across all of them, so that each write really
  // differs from what is stored; saving the same again would change nothing and prove nothing.
  const write = {
    save_watchlist: () =>
      core.call("save_watchlist", { name: "Tour", symbols: ["EURUSD", n++ % 2 ? "XAUUSD" : "GBPUSD"] }),
    save_routine: () => core.call("save_routine", { ...mine, rules: `Rule ${n++}` }),
    save_chart_script: () => core.call("save_chart_script", { id, code: `pane(${n++})` }),
  };
  // Which record the user changes during the question, then the AI's call that must fail for it.
  const cases: [keyof typeof write, string, object][] = [
    ["save_watchlist", "save_watchlist", tour],
    ["save_watchlist", "delete_watchlist", { name: "tour" }],
    ["save_routine", "save_routine", mine],
    ["save_routine", "save_routine", left],
    ["save_routine", "delete_routine", { name: "Mine" }],
    ["save_chart_script", "save_chart_script", { id, code: "pane()" }],
    ["save_chart_script", "delete_chart_script", { id }],
  ];
  for (const [users, name, input] of cases) {
    // The change lands after the question was put and before the yes is given, which is the gap
    // under test.
    meanwhile = () => begin(callerNamed(undefined), write[users]);
    await expect(byAi(name, input), name).rejects.toThrow("what the user was asked about changed");
  }
  // The second question lists GBPUSD because the user's write during the first case (`n` was 0)
  // was kept while the AI's was thrown away.
  expect(asked.slice(0, 2)).toEqual([
    'Ubah watchlist "Tour: EURUSD → EURUSD"',
    'Hapus watchlist "Tour: EURUSD, GBPUSD"',
  ]);
  meanwhile = () => {};
  // Without interference the same calls all pass. They run in order, as each record is saved
  // before it is deleted.
  for (const [, name, input] of cases) await byAi(name, input);
});

test("whoever saves a watchlist changes only what they meant to, whatever others have made of it since they read it", async () => {
  const name = "Tour";
  const [euro, pound, gold, yen] = ["EURUSD", "GBPUSD", "XAUUSD", "USDJPY"];
  // `was` is the list the saver started from. With it, only the difference between `was` and
  // `symbols` is applied; without it, and without an earlier reading, the list is replaced whole.
  const saves = (symbols: string[], was?: string[]) => core.call("save_watchlist", { name, symbols, was });
  const thread: Thread = {};
  // All of the AI's calls share one `thread`, which lets the core know what it last read, so the
  // AI needn't send `was`.
  const reader = <T>(work: () => T) => begin(callerNamed("mcp"), work, { thread });
  const held = async () => (await core.call("list_watchlists")).watchlists[0]?.symbols;
  const all = [euro, pound, gold];
  // Both sides start from euro, pound, gold. In the first case the user drops the pound and the AI
  // adds the yen, so euro, gold, yen must be left: neither change undoes the other.
  const cases = [
    { users: [euro, gold], ais: [...all, yen], left: [euro, gold, yen] },
    { users: [...all, yen], ais: [gold, euro], left: [gold, euro, yen] },
    { users: [gold, pound, euro], ais: [euro, gold], left: [gold, euro] },
    { users: [yen, ...all], ais: all, left: [yen, ...all] },
  ];
  for (const { users, ais, left } of cases) {
    for (const order of ["the AI last", "the user last", "at once"]) {
      // Resets the list for each order; the AI then reads it, so that both sides start from the
      // same state.
      await saves(all);
      await reader(() => core.call("list_watchlists"));
      const steps = [() => saves(users, all), () => reader(() => saves(ais))];
      if (order === "the user last") steps.reverse();
      if (order === "at once") await Promise.all(steps.map((step) => step()));
      else for (const step of steps) await step();
      // The same symbols must be left whoever saves first. Their sequence is checked only where
      // the AI saves last, as it may differ otherwise.
      expect((await held()).toSorted(), order).toEqual(left.toSorted());
      if (order === "the AI last") expect(await held()).toEqual(left);
    }
  }

  await saves(all);
  await reader(() => core.call("list_watchlists"));
  await saves([euro, gold], all);
  // The AI sends back just what it read, so it asks for no change: the pound that the user removed
  // stays out, and the note tells of it.
  expect(await reader(() => saves(all))).toMatchObject({
    symbols: [euro, gold],
    note: expect.stringContaining("Others"),
  });
  // That answer has shown the AI the present list. Sending the pound again is now a wish to add
  // it, so it is added and no note is needed.
  expect(await reader(() => saves(all))).not.toHaveProperty("note");
  expect(await held()).toEqual(all);
  await core.call("delete_watchlist", { name });
  // Saving over a list that is gone mustn't quietly bring it back, neither for the AI nor for a
  // user who sends `was`.
  await expect(reader(() => saves(all))).rejects.toThrow("deleted or renamed since you read it");
  await expect(saves([euro], all)).rejects.toThrow('no watchlist named "Tour"');
  // The refusal has told the AI that the list is gone, so a repeated save is meant and creates it.
  await reader(() => saves(all));
  expect(await held()).toEqual(all);
});
