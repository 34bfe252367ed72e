/*
 * Tests what AIs may do to the window, the settings and the user's data, and how that is put back.
 * Before each test a new core, folder, settings and clock are made; the simulated window records
 * requests in asked and answers them from answers, which tests fill as they need. Work inside asAi
 * or begin counts as the named AI's, work outside as the user's, and many tests mix the two, call
 * undoAi and compare what is left. The clock stands still unless a test moves it.
 */
import { once } from "node:events";
import { existsSync, readdirSync, readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { setImmediate as nextTurn } from "node:timers/promises";
import { InMemoryTransport } from "@modelcontextprotocol/sdk/inMemory.js";
import { McpServer } from "@modelcontextprotocol/sdk/server/mcp.js";
import { afterEach, beforeEach, describe, expect, test, vi } from "vitest";
import { putWaitingAlertsBack } from "../../core/automation/alerts-back.ts";
import type { ConditionalOrder } from "../../core/automation/records.ts";
import { begin, callerNamed, onAccount } from "../../core/call/call.ts";
import { PAPER_RULES } from "../../core/risk/paper-account.ts";
import type { Window } from "../../desktop/window.ts";
import { setLang } from "../../shared/i18n/t.ts";
import { reasonsOf, refuse } from "../../shared/refusals/refusals.ts";
import { troubleText } from "../../shared/refusals/trouble-text.ts";
import { startCore } from "../../test/core-runtime.ts";
import { freshFolder } from "../../test/fresh-folder.ts";
import { callTool, connected } from "../../test/mcp-client.ts";
import { goldWatch } from "../../test/watch-plan.ts";
import { saveSettings } from "../settings/file.ts";
import { type AppSettings, schema } from "../settings/schema.ts";
import { type AiActions, createAiActions } from "./actions.ts";
import { AiActivity } from "./activity.ts";
import { keyOf } from "./ai-key.ts";
import { beforeTool } from "./before-tool.ts";
import { UiSteps } from "./ui-steps.ts";
import "../../test/owners-call.ts";

type Request = { op: string; [field: string]: unknown };
/**
 * An account's key is its server and login. This one is connected by core.terminal() when it is
 * given neither.
 */
const ACCOUNT = "Zuvara-Demo:50012345";

/**
 * Epoch milliseconds, read by the actions and the steps. Code that reads Date.now() doesn't follow
 * it, so some tests set it to the real time first to make both agree.
 */
let now: number;
/**
 * Time spent behind the screen's lock so far. A test that raises it together with now lets time
 * pass that the user hasn't seen.
 */
let lockedMs: number;
/**
 * Replaced as a whole when a patch is applied, so the hooks below read it through functions and
 * don't hold on to one object.
 */
let settings: AppSettings;
let userData: string;
let screen: { minimized: boolean };
/** What the window was asked, and how it answers. */
let asked: Request[];
let answers: Record<string, (request: Request) => unknown>;
/**
 * The kinds of the questions put to the user, from tools as well as from the actions. Asking only
 * records the kind and resolves, so the work goes on as if the user had agreed.
 */
let questions: string[];
/**
 * Titles of the desktop notes, as shown after cutting and marking.
 */
let notes: string[];
let steps: UiSteps;
let actions: AiActions;
let core: Awaited<ReturnType<typeof startCore>>;

/**
 * Runs in the middle of printing, for a test in which the user does something while the page is
 * drawn.
 */
let whilePrinting: (() => void) | undefined;

/**
 * Records first, so a request whose answer throws is in asked as well. An op without an entry is
 * answered with an empty object.
 */
async function ask(request: Request): Promise<unknown> {
  asked.push(request);
  return answers[request.op]?.(request) ?? {};
}

beforeEach(async () => {
  // Expected messages such as "Tidak ada yang bisa dikembalikan." are in Indonesian, so the
  // language must not depend on the machine.
  setLang("id");
  now = Date.parse("2026-03-02T09:30:00Z");
  lockedMs = 0;
  settings = schema.parse({ dryRun: false });
  userData = freshFolder();
  screen = { minimized: false };
  asked = [];
  // The op snapshot asks for the window's own price alerts. It needs a list, which the empty
  // object that ask falls back to is not.
  answers = { snapshot: () => [] };
  questions = [];
  notes = [];
  whilePrinting = undefined;
  // Worked out anew at each call, so a test that changes settings changes from then on what an AI
  // may do.
  const rules = () => ({
    ...PAPER_RULES,
    terminalSends: settings.terminalOrders === "auto",
    control: settings.aiUiControl,
    permissions: settings.aiUiPermissions,
  });
  steps = new UiSteps({ rules, scheduledAt: () => 0, now: () => now });
  core = await startCore({
    hooks: {
      beforeTool: beforeTool({
        // The core starts before actions is assigned. These functions look it up only when a tool
        // runs, which is after that; passing actions.checkMayChange itself would fail here.
        checkMayChange: (source) => actions.checkMayChange(source),
        askUser: async (_, kind) => void questions.push(kind),
        noteDataWrite: (...write) => actions.noteDataWrite(...write),
      }),
      appAlerts: ask,
    },
  });
  actions = createAiActions({
    version: "1.0",
    userData,
    // Spreads screen anew at each call, so a test can minimise the window midway. Its run answers
    // true to whatever script it gets.
    window: () => ({ ...screen, run: async () => true }) as unknown as Window,
    printPage: async () => {
      whilePrinting?.();
      return Buffer.from("%PDF");
    },
    asking: { ask: (_, __, request) => ask(request), appAlerts: ask },
    keepAwake: () => {},
    runtime: () => core.rt,
    settings: () => settings,
    applySettings: (patch) => {
      // saveSettings writes into the folder of this test and gives back the new settings, which
      // take the place of the old object.
      ({ settings } = saveSettings(join(userData, "settings.json"), settings, patch));
    },
    telegram: () => undefined,
    showNote: ({ title }) => void notes.push(title),
    steps,
    rules,
    activity: new AiActivity(),
    askUser: async (_, kind) => void questions.push(kind),
    lockedMs: () => lockedMs,
    log: () => {},
    now: () => now,
  });
});
// Each test starts a core of its own, and this stops it also after a failed one.
afterEach(() => core.stop());

/**
 * Everything that work does, also after an await, belongs to the named AI's call. The same tool
 * called without this counts as the user's.
 */
const asAi = <T>(work: () => T, source = "terminal"): T => begin(callerNamed(source), work);
/**
 * Asks the app directly, without an MCP tool in between: the way to the window, the chart and the
 * settings.
 */
const port = (op: string, fields: object = {}, source = "terminal") =>
  asAi(() => actions.appPort({ op, ...fields }), source);
/**
 * The end of the range is exclusive, so now + 1 takes in what was logged in this very millisecond.
 */
const logged = () => actions.appPort({ op: "ui_actions", until: now + 1 }) as Promise<object[]>;
/**
 * By these requests the window's AI bar learns what can be undone and why an AI was held.
 */
const barNotes = () => asked.filter(({ op }) => op === "ui_note");

// In the report of undoAi, data counts the things that went back, not the calls that had changed
// them. Under kept are those left alone because somebody else has changed them since, with the
// other AIs among these named in heirs. What goes on or can't be taken back, such as orders, is
// counted in trades, waiting and running; later tells what waits for its terminal, and failed what
// went wrong and can be tried again.
describe("what an AI changes can be put back, and only that", () => {
  /** The tools as every caller has them. */
  async function tools() {
    // The tools are registered through followTools, so that the actions see what each one changes.
    // Client and server are linked in memory within one process, which lets the caller set by asAi
    // reach the tool. A failed tool throws here with its text, as a test expects of a refusal.
    const server = new McpServer({ name: "test", version: "1" });
    core.rt.registerTools(actions.followTools(server));
    const [near, far] = InMemoryTransport.createLinkedPair();
    await server.connect(far);
    const client = await connected(near);
    return async (name: string, args: Record<string, unknown>) => {
      const { text, failed } = await callTool(client, name, args);
      if (failed) throw new Error(text);
      return JSON.parse(text);
    };
  }
  // Newest note first, as the expected lists below are written.
  const journal = () => core.rt.journal.list({ account: ACCOUNT }).map(({ note }) => note);

  test("after a mixed afternoon the AI's notes, lists and alerts go, the user's stay", async () => {
    const terminal = await core.terminal();
    terminal.setPrice("EURUSD", 1.1);
    const call = await tools();
    const waiting = terminal.expert.addAlert("price_above", "EURUSD", 1.3);
    // This one will fire on its own. It is no AI's work, so the undo must not bring it back.
    const fires = terminal.expert.addAlert("price_above", "EURUSD", 1.2);

    await call("add_journal_note", { note: "mine, morning" });
    await call("save_watchlist", { name: "Majors", symbols: ["EURUSD"] });
    await asAi(() => call("add_journal_note", { note: "AI 1" }));
    // Finds the user's "Majors" although the case differs, and overwrites it. The undo has to
    // bring back the old spelling along with the old symbols.
    await asAi(() => call("save_watchlist", { name: "majors", symbols: ["XAUUSD"] }));
    await asAi(() => call("save_watchlist", { name: "AI list", symbols: ["XAUUSD"] }));
    await asAi(() => call("delete_alert", { which: waiting.id }));
    const { id: set } = await asAi(() => call("set_alert", { kind: "price_above", symbol: "EURUSD", value: 1.5 }));
    await call("add_journal_note", { note: "mine, noon" });
    // From here on the AI's list is the user's, who has saved it with other symbols: this is the
    // one thing kept.
    await call("save_watchlist", { name: "AI list", symbols: ["XAUUSD", "EURUSD"] });
    await asAi(() => call("add_journal_note", { note: "AI 2" }));
    // The price passes 1.2 but not 1.3 or 1.5, and the next line takes the fired alert out of the
    // expert.
    terminal.setPrice("EURUSD", 1.25);
    terminal.expert.alerts.delete(fires.id);
    expect(barNotes().at(-1)).toMatchObject({ undo: true, line: "Mengubah data", by: "terminal" });

    // Five things go back: two notes and the new alert are removed, "Majors" gets its old content,
    // and the deleted alert at 1.3 is set again. "AI list" is the one kept.
    expect(await actions.undoAi()).toEqual({
      settings: [],
      accounts: [ACCOUNT],
      chart: false,
      data: 5,
      parts: ["journal", "watchlists", "alerts"],
      talks: [],
      trades: 0,
      waiting: 0,
      running: 0,
      kept: 1,
      heirs: [],
      later: [],
      rewatched: true,
      waits: false,
      failed: [],
    });
    expect(journal()).toEqual(["mine, noon", "mine, morning"]);
    const lists = core.rt.withAccount(ACCOUNT, () => core.rt.watchlists.list());
    expect(lists.map(({ name, symbols }) => [name, symbols])).toEqual([
      ["AI list", ["XAUUSD", "EURUSD"]],
      ["Majors", ["EURUSD"]],
    ]);
    const alerts = [...terminal.expert.alerts.values()];
    expect(alerts.map(({ threshold }) => threshold)).toEqual([1.3]);
    expect(alerts[0].id).not.toBe(set);
    // Neither what went back nor what was kept for the user is offered a second time.
    await expect(actions.undoAi()).rejects.toThrow("Tidak ada yang bisa dikembalikan.");
  });

  test("what the user takes out of a list while an AI's save of it waits for the terminal stays out", async () => {
    const terminal = await core.terminal();
    const call = await tools();
    const [name, all] = ["Majors", ["EURUSD", "GBPUSD"]];
    await call("save_watchlist", { name, symbols: all });
    const takeOut = () => core.rt.withAccount(ACCOUNT, () => core.rt.watchlists.save(name, ["EURUSD"]));
    // The match function runs when the terminal is asked for symbols, so the user's save falls
    // into the middle of the AI's. Its result is made true so that the delay of 50 ms takes hold,
    // once.
    terminal.fault("symbols", { delay: 50, times: 1, match: () => Boolean(takeOut()) });
    const { symbols } = await asAi(() => call("save_watchlist", { name, symbols: [...all, "XAUUSD"] }));
    // The AI started from EURUSD and GBPUSD and added XAUUSD. Only that addition is laid over the
    // user's newer list; writing the AI's whole list would bring GBPUSD back.
    expect(symbols).toEqual(["EURUSD", "XAUUSD"]);
    await actions.undoAi();
    expect(core.rt.withAccount(ACCOUNT, () => core.rt.watchlists.list())).toMatchObject([{ symbols: ["EURUSD"] }]);
  });

  test("a script of the user's that an AI rewrote or deleted comes back, though it has run meanwhile", async () => {
    await core.terminal();
    const call = await tools();
    const [mine, second] = ["mine", "second"].map((name) => core.rt.scripts.add(name, `plot("${name}", close)`));
    await asAi(() => call("save_chart_script", { id: mine.id, code: "while (true) {}" }));
    await asAi(() => call("delete_chart_script", { id: second.id }));
    await asAi(() => call("save_chart_script", { name: "AI's", code: "pane()" }));
    // A run changes the stored status. If that counted as a change by the user, the AI's code
    // would stay.
    core.rt.scripts.setStatus(mine.id, "stopped");
    // Three scripts: one gets its code back, one returns after deletion, and the AI's own goes.
    expect(await actions.undoAi()).toMatchObject({ data: 3 });
    expect(core.rt.scripts.list()).toEqual([mine, second]);
  });

  test("so does a routine, unless its name was given to another one", async () => {
    await core.terminal();
    const call = await tools();
    const steps = (theme: string) => [{ do: "look", theme }];
    for (const name of ["Morning", "Noon", "Night"]) await call("save_routine", { name, steps: steps("dark") });
    // Running leaves its mark on each routine. The picture taken after it is what has to come
    // back, that mark included.
    for (const { id } of core.rt.routines.list()) core.rt.routines.ran(id);
    const before = core.rt.routines.list();
    await asAi(() => call("save_routine", { name: "morning", steps: steps("light") }));
    for (const name of ["Noon", "Night"]) await asAi(() => call("delete_routine", { name }));
    // The user gives the name of a deleted routine to a new one. Two routines can't share it, so
    // the old Night stays away.
    await call("save_routine", { name: "Night", steps: steps("light") });
    expect(await actions.undoAi()).toMatchObject({ data: 2 });
    // The list comes as Morning, Night, Noon. So before[1] is the old Night, which isn't expected
    // back.
    const [morning, night, noon] = core.rt.routines.list();
    expect([morning, noon]).toEqual([before[0], before[2]]);
    expect(night.steps).toEqual(steps("light"));

    await asAi(() => call("save_routine", { name: "Noon", steps: steps("light") }));
    // The user's save lies over the AI's, so nothing is left that the undo may touch, and it fails
    // instead of reporting an empty success.
    await call("save_routine", { name: "Noon", steps: steps("light"), rules: "mine" });
    await expect(actions.undoAi()).rejects.toThrow("Semuanya sudah diubah lagi");
  });

  test("a routine's schedule goes back with it, as do its maker's rights", async () => {
    await core.terminal();
    const call = await tools();
    const steps = (theme: string) => [{ do: "look", theme }];
    const at = (at_wib: string) => ({ at_wib, repeat: "daily" });
    const mine = { steps: steps("dark"), schedule: at("08:00") };
    const names = ["changed", "deleted", "moved", "pinned"];
    for (const name of names) await call("save_routine", { name, ...mine });
    await call("save_routine", { name: "bare", steps: mine.steps });
    // One line for each waiting schedule: its routine, its time, and the maker, whose rights it
    // runs with.
    const waiting = () =>
      core.rt.automations
        .list("task", { status: "pending" })
        .map(({ data, created_by }) => `${data.routine} ${data.at_wib} ${created_by}`)
        .sort();
    const before = waiting();
    // The AI's saves cover the cases: a save that names no schedule, a moved time, a schedule
    // where there was none, and a new routine. A deletion comes between them.
    const save = (name: string, also: object) =>
      asAi(() => call("save_routine", { name, steps: steps("light"), ...also }));
    await save("changed", {});
    await asAi(() => call("delete_routine", { name: "deleted" }));
    for (const name of ["moved", "pinned", "bare", "new"]) await save(name, { schedule: at("09:00") });
    // Its user goes on with what the AI made of it.
    await call("save_routine", { name: "pinned", steps: steps("light"), pinned: true });
    expect(await actions.undoAi()).toMatchObject({ parts: ["routines"] });
    // Sorted, the lines are changed, deleted, moved and pinned, each at 08:00. Only the last
    // differs after the undo: its user saved it after the AI, so it keeps 09:00 and the AI as its
    // maker. The routines "bare" and "new" have no schedule again.
    expect(waiting()).toEqual(before.with(3, "pinned 09:00 terminal"));
  });

  test("an AI's routine stays with the schedule that somebody else has changed since", async () => {
    await core.terminal();
    const call = await tools();
    const scheduled = () => core.rt.automations.list("task", { status: "pending" });
    const all = () => [core.rt.routines.list().map(({ name }) => name), scheduled().map(({ data }) => data.routine)];
    // Changes only the waiting task, not the routine that it plays. The undo has to notice this
    // although the routine itself is as the AI left it.
    const change = (routine: string, time = "20:00") =>
      call("update_task", {
        id: scheduled().find(({ data }) => data.routine === routine)?.id,
        schedule: { kind: "repeat", days: [1], times: [time] },
      });
    const save = (name: string, also: object) =>
      call("save_routine", { name, steps: [{ do: "screen", screen: "pasar" }], ...also });

    for (const name of ["by AI", "by user", "left"]) await asAi(() => save(name, { schedule: { at_wib: "18:00" } }));
    await change("by user");
    await asAi(() => change("by AI"), "chat");
    // Of three routines only "left" goes. The user has changed the schedule of one and AI Chat
    // that of another; both stay, and only the AI among the two is named as heir.
    expect(await actions.undoAi(keyOf("terminal"))).toMatchObject({ parts: ["routines"], kept: 2, heirs: ["AI Chat"] });
    expect(all()).toEqual([
      ["by AI", "by user"],
      ["by user", "by AI"],
    ]);
    await actions.undoAi(keyOf("chat"));
    // With AI Chat's change gone, nobody else's work lies on "by AI" any more. So the first undo,
    // which had to leave it, is completed now. The user's stays for good.
    expect(all()).toEqual([["by user"], ["by user"]]);

    // Its old name would leave the schedule without a routine.
    await asAi(() => save("renamed", { renames: "by user" }));
    await change("renamed", "21:00");
    await expect(actions.undoAi(keyOf("terminal"))).rejects.toThrow("Semuanya sudah diubah lagi");
    expect(all()).toEqual([["renamed"], ["renamed"]]);
  });

  test("the tasks that an AI has scheduled go, and its user's wait again as they did", async () => {
    await core.terminal();
    const call = await tools();
    const daily = { at_wib: "09:00", repeat: "daily" };
    const set = async (prompt: string, when: object): Promise<number> =>
      (await call("schedule_task", { prompt, ...when })).id;
    const paused = await set("Close gold", { in_minutes: 60 });
    const moved = await set("Look at gold", daily);
    const kept = await set("Look at silver", daily);
    // A case of the team that is to be opened later is a task too, and takes part in this test by
    // its task's id.
    const { task_id: opened } = await call("open_team_case", { symbol: "XAUUSD", request: "buy", ...daily });
    const waiting = () => ["pending", "paused"].flatMap((status) => core.rt.automations.list("task", { status }));
    const told = () =>
      waiting()
        .map(({ id, status, due_at, created_by }) => [id, status, due_at, created_by])
        .sort(([a], [b]) => Number(a) - Number(b));
    const before = told();

    await asAi(() => call("schedule_task", { prompt: "Buy 0.02 gold now", in_minutes: 1 }));
    await asAi(() => call("update_task", { id: paused, paused: true }));
    const later = { kind: "once", date: "2030-01-01", time: "09:00" };
    for (const id of [moved, kept]) await asAi(() => call("update_task", { id, schedule: later }));
    await asAi(() => call("cancel_automation", { id: opened }));
    // The three that the AI paused or moved, and its own new one. The cancelled case is missing
    // here.
    expect(waiting()).toHaveLength(4);
    // The user's pause comes after the AI's new time, so this task is the user's again, with that
    // time.
    await call("update_task", { id: kept, paused: true });

    // Back are the paused task, the moved one and the cancelled case, and the AI's own task is
    // gone: four. The case waits only as paused, which waits tells.
    expect(await actions.undoAi()).toMatchObject({ parts: ["tasks"], data: 4, kept: 1, waits: true });
    // Its user may have wanted that order to be cancelled, and now only their chart back.
    const asBefore = before.map((row) => (row[0] === opened ? row.with(1, "paused") : row));
    expect(told().filter(([id]) => id !== kept)).toEqual(asBefore.filter(([id]) => id !== kept));
    expect(core.rt.automations.get(kept)).toMatchObject({ status: "paused", data: { schedule: later } });
  });

  test("a task that its user has made anew since an AI cancelled it stays the only one", async () => {
    await core.terminal();
    const call = await tools();
    const set = async (at_wib: string): Promise<number> =>
      (await call("schedule_task", { prompt: "Buy 0.05 gold", at_wib, repeat: "daily" })).id;
    const [early, late] = [await set("09:00"), await set("21:00")];
    const waiting = () =>
      ["pending", "paused"].flatMap((status) => core.rt.automations.list("task", { status }).map(({ id }) => id));
    await asAi(() => call("cancel_automation", { id: late }));
    await actions.undoAi();
    // Nothing took the place of the cancelled task, so it returns under its old id.
    expect(waiting().sort()).toEqual([early, late]);

    expect(questions).toEqual([]);
    await asAi(() => call("cancel_automation", { id: late }));
    // The first cancelling asked nothing. This task has been put back by its user once, so an AI
    // that cancels it again needs the user's word.
    expect(questions).toEqual(["put_back"]);
    const again = await set("22:00");
    // The user's task for 22:00 has taken the cancelled one's place. Both together would trade
    // twice, so the old one stays cancelled.
    await expect(actions.undoAi()).rejects.toThrow("Semuanya sudah diubah lagi");
    expect(waiting().sort()).toEqual([early, again]);
  });

  test.each([
    ["cancelled", "cancel_automation", {}],
    ["paused", "update_task", { paused: true }],
  ])("a task whose only time passed while an AI had %s it comes back as missed", async (_, tool, how) => {
    await core.terminal();
    const call = await tools();
    const { id } = await call("schedule_task", { prompt: "Sell 0.01 gold", in_minutes: 10 });
    await asAi(() => call(tool, { id, ...how }));
    const later = Date.now() + 11 * 60_000;
    // Eleven minutes on, one past the task's time. Only Date.now() moves; the actions' own clock
    // stands still.
    const clock = vi.spyOn(Date, "now").mockReturnValue(later);
    expect(await actions.undoAi()).toMatchObject({ parts: ["tasks"], data: 1, kept: 0 });
    clock.mockRestore();
    // Coming back as pending would let the order start late, at a price its user never had in
    // view. It goes back into the records as missed instead.
    expect(core.rt.automations.get(id)?.status).toBe("missed");
  });

  test("a cancelled task that another AI has made anew comes back only in that one's place", async () => {
    await core.terminal();
    const call = await tools();
    const daily = { prompt: "Sell 0.01 gold", at_wib: "08:30", repeat: "daily" };
    const waiting = () =>
      ["pending", "paused"].flatMap((status) => core.rt.automations.list("task", { status }).map(({ id }) => id));
    const { id } = await call("schedule_task", daily);
    await asAi(() => call("cancel_automation", { id }));
    const again = () => asAi(() => call("schedule_task", daily), "chat");
    // The first try may be refused. The same request is then made once more, and twin is the task
    // from whichever succeeded.
    const twin = await again().catch(again);
    // Putting back the terminal's cancelling alone would leave two equal sell tasks. The message
    // names the AI whose change has to go as well.
    await expect(actions.undoAi(keyOf("terminal"))).rejects.toThrow("kembalikan juga perubahan AI Chat");
    expect(waiting()).toEqual([twin.id]);
    await actions.undoAi(keyOf("chat"));
    // The refused undo isn't forgotten: once the twin is gone, the user's own task returns under
    // its old id without being asked for again.
    expect(waiting()).toEqual([id]);
  });

  test("an alert of the expert that its user has changed or deleted after an AI stays so; one that fired comes back", async () => {
    const { expert } = await core.terminal();
    const call = await tools();
    const listed = () => [...expert.alerts.values()].map(({ threshold, state }) => `${threshold} ${state}`);
    // Each round starts with one alert of the user's at 1.9, which the AI moves to 1.8. The id in
    // the tool's answer is used from then on, since the changed alert need not have the old one.
    const movedByAi = async () => {
      expert.alerts.clear();
      const { id } = expert.addAlert("price_above", "EURUSD", 1.9);
      return (await asAi(() => call("update_alert", { id, value: 1.8 }))).id;
    };
    await call("update_alert", { id: await movedByAi(), value: 1.85 });
    await expect(actions.undoAi()).rejects.toThrow("Semuanya sudah diubah lagi");
    expect(listed()).toEqual(["1.85 active"]);

    await call("delete_alert", { which: await movedByAi() });
    await expect(actions.undoAi()).rejects.toThrow("Semuanya sudah diubah lagi");
    expect(listed()).toEqual([]);

    // Marks the AI's version as fired in the expert, as when the price had reached 1.8. Nobody has
    // changed it, unlike in the two rounds above.
    Object.assign(expert.alerts.get(await movedByAi())!, { state: "fired" });
    await actions.undoAi();
    // The fired alert stays as a record, and the user's own waits again at 1.9, a price that
    // hasn't been reached in its name.
    expect(listed().sort()).toEqual(["1.8 fired", "1.9 active"]);
  });

  test("a case of the team that an AI has opened goes on, and its user is told", async () => {
    await core.terminal();
    const call = await tools();
    await call("open_team_case", { symbol: "XAUUSD", request: "mine" });
    await asAi(() => call("open_team_case", { symbol: "EURUSD", request: "buy" }));
    await asAi(() => call("add_journal_note", { note: "AI" }));
    // The note is the one thing put back. The running case is only counted, and the user's own
    // case isn't in that number.
    expect(await actions.undoAi()).toMatchObject({ data: 1, running: 1 });
  });

  test("its user's watches come back with their records, on if they were; the AI's go", async () => {
    await core.terminal();
    const call = await tools();
    const { watches } = core.rt;
    for (const name of ["on", "changed", "mine"]) await call("save_watch", { name, ...goldWatch() });
    await call("switch_watch", { name: "on", enabled: true });
    const [running, changed] = ["on", "changed"].map((name) => watches.byName(ACCOUNT, name)!);
    watches.setCorrections(running.id, ["No Fridays."]);
    watches.rounds.skip(running.id, "quiet", Date.now());
    // The second round is left running on purpose, so that the watch is deleted in the middle of
    // it.
    watches.rounds.begin(running.id, Date.now());

    await asAi(() => call("switch_watch", { name: "on", enabled: false }));
    await asAi(() => call("delete_watch", { name: "on" }));
    // Deleting a watch takes its rounds with it, so the undo must have kept a copy of them.
    expect(watches.rounds.of(running.id, 9)).toEqual([]);
    for (const name of ["changed", "mine", "AI's"])
      await asAi(() => call("save_watch", { name, ...goldWatch({ brief: "Sell." }) }));
    // Saved by the user after the AI, so this brief has to survive.
    await call("save_watch", { name: "mine", ...goldWatch({ brief: "Wait." }) });

    // Back are "on", whose switching off and deletion count as one, and "changed"; the AI's own
    // watch is gone. The one kept is "mine".
    expect(await actions.undoAi()).toMatchObject({ parts: ["watches"], data: 3, kept: 1 });
    const now = watches.list(ACCOUNT);
    expect(now.map(({ name, config }) => [name, config.brief])).toEqual([
      ["changed", changed.config.brief],
      ["mine", "Wait."],
      ["on", running.config.brief],
    ]);
    // Everything in the configuration is as before, save that entry is "ask" after the return.
    const config = { ...running.config, entry: "ask" };
    expect(now[2]).toMatchObject({ id: running.id, enabled: true, config, corrections: ["No Fridays."] });
    // A round that was running can't go on, and would keep the next from beginning.
    expect(watches.rounds.of(running.id, 9)).toMatchObject([{ status: "skipped" }]);
  });

  test("what can't be put back keeps nothing else from it, is told, and waits for the next undo", async () => {
    const terminal = await core.terminal();
    const call = await tools();
    // ask has already counted the request when this runs, so no two pictures are equal. The layout
    // then counts as changed between the one before and the one after.
    answers.chart_snapshot = () => ({ snap: asked.length });
    answers.chart_restore = () => {
      throw new Error("no screen");
    };
    await port("layout_set", { charts: 2 });
    await asAi(() => call("add_journal_note", { note: "AI" }));
    await asAi(() => call("set_alert", { kind: "price_above", symbol: "EURUSD", value: 1.5 }));
    // With its terminal away, the expert can't be told to delete the AI's alert.
    await terminal.stop();
    const away = "EURUSD harga naik ke atas 1,5: EA belum tersambung";
    // Three changes end in three ways: the note is gone, the chart failed, and the alert is put
    // off until the terminal is back. None keeps the others from being tried.
    expect(await actions.undoAi()).toMatchObject({ data: 1, failed: ["no screen"], later: [away] });
    expect(journal()).toEqual([]);
    answers.chart_restore = () => ({ restored: true });
    // The failed chart was kept for another try. The alert isn't told again, as it is already
    // promised for the terminal's return.
    expect(await actions.undoAi()).toMatchObject({ chart: true, failed: [], later: [] });
  });

  test("what the window writes while an AI clicks in it is the AI's; another AI's work begins a new undo", async () => {
    await core.terminal();
    const call = await tools();
    // The note is written while the click is still being carried out, as when a button in the
    // window saves something.
    answers.ui_click = async () => {
      await call("add_journal_note", { note: "by click" });
      return { action: "clicked", target: "Simpan (button)", kind: "journal" };
    };
    await port("ui_click", { ref: "e4" });
    await call("add_journal_note", { note: "mine" });
    // The note by the click goes; the one that the user wrote after it stays.
    expect((await actions.undoAi()).data).toBe(1);
    expect(journal()).toEqual(["mine"]);

    await asAi(() => call("add_journal_note", { note: "before its next click" }));
    now += 20_000;
    // Ends the AI's turn at the window. The click after it still belongs to the same work as the
    // note before, so both go back together.
    steps.end();
    await port("ui_click", { ref: "e4" });
    expect((await actions.undoAi()).data).toBe(2);
    expect(journal()).toEqual(["mine"]);

    await asAi(() => call("add_journal_note", { note: "terminal" }));
    await asAi(() => call("add_journal_note", { note: "chat" }), "chat");
    // Without a key the undo takes the latest work only, which is the chat's. The terminal's note
    // begins no common undo with it.
    await actions.undoAi();
    expect(journal()).toEqual(["terminal", "mine"]);
  });

  test("of two outside AIs each one's work goes back alone, even if they write at once", async () => {
    const { expert } = await core.terminal();
    const call = await tools();
    // Both come through the same client, so only the session tells one from the other.
    const as = (name: string, tool: string, args: Record<string, unknown>) =>
      begin({ kind: "ai", client: "mcp", session: name, name }, () => call(tool, args));
    const alert = (value: number) => ({ kind: "price_above", symbol: "EURUSD", value });
    // All six run at once on one account. Each change must find its maker by the call it came in,
    // not by who was last at work.
    const [list] = await Promise.all([
      as("careful", "save_watchlist", { name: "Majors", symbols: ["EURUSD"] }),
      as("careful", "set_alert", alert(1.5)),
      as("sloppy", "set_alert", alert(1.6)),
      as("careful", "set_alert", alert(1.7)),
      as("careful", "add_journal_note", { note: "careful" }),
      as("sloppy", "add_journal_note", { note: "sloppy" }),
    ]);
    await as("sloppy", "save_watchlist", { name: "Majors", symbols: ["XAUUSD"] });
    expect(barNotes().at(-1)).toMatchObject({ by: "mcp", session: "sloppy", label: "AI “sloppy”" });
    await as("careful", "add_journal_note", { note: "careful, later" });

    // The alert at 1.6, a note, and the list, which returns to what the other AI had saved and not
    // to nothing.
    expect(await actions.undoAi(keyOf("mcp", "sloppy"))).toMatchObject({ data: 3, kept: 0 });
    expect(journal()).toEqual(["careful, later", "careful"]);
    expect([...expert.alerts.values()].map(({ threshold }) => threshold)).toEqual([1.5, 1.7]);
    expect(core.rt.withAccount(ACCOUNT, () => core.rt.watchlists.list())).toMatchObject([{ symbols: list.symbols }]);

    await as("sloppy", "save_watchlist", { name: "Majors", symbols: ["GBPUSD"] });
    // Two alerts and two notes go. The list has been overwritten by the other AI since, so it is
    // the one kept, with GBPUSD.
    expect(await actions.undoAi(keyOf("mcp", "careful"))).toMatchObject({ data: 4, kept: 1 });
    expect(core.rt.withAccount(ACCOUNT, () => core.rt.watchlists.list())).toMatchObject([{ symbols: ["GBPUSD"] }]);
  });

  test.each([{ names: ["sloppy", "careful"] }, { names: ["careful", "sloppy"] }])(
    "an alert that two AIs have changed goes back through both, also once its terminal is back: $names",
    async ({ names }) => {
      const terminal = await core.terminal();
      const { expert } = terminal;
      const call = await tools();
      const change = (name: string, id: number, value: number) =>
        begin({ kind: "ai", client: "mcp", session: name, name }, () => call("update_alert", { id, value }));
      const thresholds = () => [...expert.alerts.values()].map(({ threshold }) => threshold);
      // The alert goes from 1.3 to 1.4 by the first AI and to 1.5 by the second. Each change goes
      // on with the id that the former one answered.
      const changeTwice = async () => {
        const { id } = await change("careful", [...expert.alerts.keys()][0], 1.4);
        await change("sloppy", id, 1.5);
      };
      const undoBoth = async () => {
        for (const name of names) await actions.undoAi(keyOf("mcp", name));
      };
      expert.addAlert("price_above", "EURUSD", 1.3);

      await changeTwice();
      await undoBoth();
      // If the first AI's change is taken back first, its step lies under the other's. The second
      // undo must then lead to 1.3 and not to 1.4, which no longer has an owner.
      expect(thresholds()).toEqual([1.3]);

      await changeTwice();
      await terminal.offline();
      // The core learns of the broken line only after a while. An undo before that would still try
      // the terminal directly.
      while (core.rt.bridge.isConnected(ACCOUNT)) await once(core.rt.bridge, "disconnected");
      await undoBoth();
      // Listening starts before the terminal is back, as the event could otherwise pass unheard.
      const back = once(core.rt.bridge, "connected");
      await terminal.online();
      await back;
      // Does what both undos could only promise while the terminal was away.
      await putWaitingAlertsBack(core.rt, Date.now());
      expect(thresholds()).toEqual([1.3]);
    },
  );

  test("what several AIs have changed one after the other is its user's own again, whichever is put back first", async () => {
    const terminal = await core.terminal();
    const call = await tools();
    const as = <T>(name: string, work: () => T) => begin({ kind: "ai", client: "mcp", session: name, name }, work);
    let own: object[] = [{ id: "own", symbol: "EURUSD", price: 1, name: "mine", state: "active", created: 1 }];
    let chart: unknown = 0;
    answers.snapshot = () => own;
    answers.ui_click = ({ patch }) => {
      // Gives the window's alerts as they stand at the moment, so called before and after the
      // change it yields both ends of it for the undo.
      const told = () => ({ alerts: { list: own, log: [{ id: "firing" }] }, chart: null });
      const was = told();
      own = [{ ...own[0], ...(patch as object) }];
      return { kind: "alert", undo: { was, left: told() } };
    };
    answers.restore = ({ list }) => {
      own = list as object[];
      return { changed: 1 };
    };
    answers.chart_snapshot = () => ({ snap: { chart } });
    answers.layout_set = (request) => (chart = request.charts);
    answers.chart_restore = ({ snap, left }) => {
      // The window puts its chart back only if it is still as that change left it, and says so in
      // restored.
      const isLeft = (left as { chart: unknown }).chart === chart;
      if (isLeft) ({ chart } = snap as { chart: unknown });
      return { restored: isLeft };
    };
    const state = () => ({
      lists: core.rt.withAccount(ACCOUNT, () => core.rt.watchlists.list()),
      expert: [...terminal.expert.alerts.values()].map(({ threshold }) => threshold),
      theme: settings.theme,
      ...{ own, chart },
    });
    await call("save_watchlist", { name: "Core", symbols: ["XAUUSD", "EURUSD"] });
    terminal.expert.addAlert("price_above", "EURUSD", 1.9);
    const before = state();
    // One change of each kind: a watchlist, an alert of the expert, one of the window, the chart
    // and a setting. The number n makes neighbouring changes differ, so that a wrong step back
    // would show.
    const change = (name: string, n: number) =>
      as(name, async () => {
        const [{ id }] = terminal.expert.alerts.values();
        await call("save_watchlist", { name: "Core", symbols: [["EURUSD"], ["XAUUSD"], ["GBPUSD"]][n % 3] });
        await call("update_alert", { id, value: 1.3 + n / 10 });
        // Even numbers move the price and odd ones change the name, so two AIs touch different
        // fields of the same alert.
        await actions.appPort({ op: "ui_click", patch: n % 2 ? { name: `${name} ${n}` } : { price: 2 + n } });
        await actions.appPort({ op: "layout_set", charts: n + 1 });
        await actions.appPort({ op: "settings_set", patch: { theme: ["dark", "system"][n % 2] } });
        steps.end();
      });
    // The letters are AIs: first the order in which they change things, then the order in which
    // their work is put back. In "aba" the first AI has changed things before and after the other.
    const orders = [
      { changed: "ab", back: "ab" },
      { changed: "abc", back: "abc" },
      { changed: "abc", back: "bac" },
      { changed: "aba", back: "ab" },
      { changed: "aba", back: "ba" },
    ];
    for (const { changed, back } of orders) {
      for (const [n, name] of [...changed].entries()) await change(name, n);
      // A single undo may be refused while another AI's work lies over it. What counts is the
      // state once all have been asked for.
      for (const name of back) await actions.undoAi(keyOf("mcp", name)).catch(() => {});
      // The two orders stand in the comparison so that a failure shows which case it was.
      expect([changed, back, state()]).toEqual([changed, back, before]);
    }

    for (const [n, name] of [..."ab"].entries())
      await as(name, () => call("save_watchlist", { name: "Core", symbols: [["EURUSD"], ["XAUUSD"]][n] }));
    // The last value is the second AI's, so undoing the first alone would show nothing. The
    // refusal names whose work has to go too.
    await expect(actions.undoAi(keyOf("mcp", "a"))).rejects.toThrow("kembalikan juga perubahan AI “b”.");
  });

  test("what goes back on an account that isn't on the screen is told before, after, and among its own events", async () => {
    const terminal = await core.terminal();
    await core.terminal({ login: 2 });
    const call = await tools();
    core.rt.setActive(ACCOUNT);
    await asAi(() => call("set_alert", { kind: "price_above", symbol: "EURUSD", value: 1.5 }));
    await asAi(() => call("save_chart_script", { name: "Mine", code: "plot('C', close)" }));
    // The user turns to another account, so the alert now lies on one that isn't on the screen.
    core.rt.setActive("Zuvara-Demo:2");
    await asAi(() => call("save_chart_script", { name: "Another", code: "plot('C', close)" }));
    // The bar names only the account of the alert. The two scripts can be undone as well, but they
    // name no account.
    expect(barNotes().at(-1)).toMatchObject({ undo: true, accounts: [ACCOUNT] });
    expect(actions.undoOffers()).toMatchObject([{ accounts: [ACCOUNT] }]);
    expect(await actions.undoAi()).toMatchObject({ data: 3, accounts: [ACCOUNT] });
    expect(terminal.expert.alerts.size).toBe(0);
    // One warning, on the account that the user doesn't see. Destructuring the rest proves that no
    // second event was written.
    const [{ account, data }, ...others] = core.rt.events.recent({ account: null, kind: "warning" });
    expect([account, others]).toEqual([ACCOUNT, []]);
    expect(troubleText(data.why)).toMatch(/"Kembalikan" ditekan untuk yang diubah .* di akun ini: .*alert/);

    // What its user looks at needs no event.
    await asAi(() => call("add_journal_note", { note: "here" }));
    expect(await actions.undoAi()).toMatchObject({ accounts: ["Zuvara-Demo:2"] });
    // Still the one from before: the note was on the account on the screen.
    expect(core.rt.events.recent({ account: null, kind: "warning" })).toHaveLength(1);
  });

  test("an alert that an AI has set although the line broke can be put back once that is known", async () => {
    const terminal = await core.terminal();
    const call = await tools();
    // The line breaks after the terminal has set the alert but before its answer arrives, so the
    // tool can't tell whether it was done.
    terminal.fault("alert_set", { drop: "after", times: 1 });
    const set = asAi(() => call("set_alert", { kind: "price_above", symbol: "EURUSD", value: 1.5 }));
    await expect(set).rejects.toThrow("MAY have been done");
    // The offer comes only when the line is back and the alert is found there, which takes real
    // time.
    await vi.waitFor(() => expect(barNotes().at(-1)).toMatchObject({ undo: true }), 10_000);
    expect(await actions.undoAi()).toMatchObject({ data: 1 });
    expect(terminal.expert.alerts.size).toBe(0);
  });

  test("what an AI does behind the lock is one work, which goes on with what it does right after", async () => {
    await core.terminal();
    const call = await tools();
    const note = (text: string) => asAi(() => call("add_journal_note", { note: text }));
    await note("seen");
    // Closes the offer for "seen", so what follows begins a new one.
    actions.settleAi(keyOf("terminal"), true);
    for (const text of ["locked", "locked, too", "unlocked"]) {
      await note(text);
      now += 600_000;
      // Ten minutes pass after each note, yet just as much is added to the locked time. The user
      // has seen none of it, so the pauses don't split the work and all three notes go together.
      lockedMs += 600_000;
    }
    expect((await actions.undoAi()).data).toBe(3);
    expect(journal()).toEqual(["seen"]);
  });

  test("what the user has lived with since the AI's bar was gone stays; the chat's last answer goes back whole, and alone", async () => {
    await core.terminal();
    const call = await tools();
    // One answer of the chat is known by its abort signal. Calls with the same signal belong
    // together, however far apart they are.
    const answering = (signal: AbortSignal, note: string) =>
      begin(callerNamed("chat"), () => call("add_journal_note", { note }), { signal });
    await answering(new AbortController().signal, "wanted");
    now += 5000;
    const { signal } = new AbortController();
    await answering(signal, "wrong");
    now += 60_000;
    // Although the bar is gone, the same answer writes once more afterwards. Its earlier note is
    // offered again with the new one, which makes two; "wanted" came from an earlier answer and
    // stays.
    actions.settleAi(keyOf("chat"), true);
    await answering(signal, "wrong, too");
    expect((await actions.undoAi()).data).toBe(2);
    expect(journal()).toEqual(["wanted"]);
  });

  test("what the chat changed can be put back until a later request of its user has changed something", async () => {
    await core.terminal();
    const call = await tools();
    // A new signal for each call, so each one stands for another request of the user.
    const answering = <T>(work: () => T) => begin(callerNamed("chat"), work, { signal: new AbortController().signal });
    await answering(() => call("add_journal_note", { note: "first" }));
    // A later request that changes no data doesn't push the earlier change out of the offer.
    await answering(() => actions.appPort({ op: "ui_set", ref: "e1", value: "typed" }));
    expect(actions.undoOffers()).toMatchObject([{ by: "chat" }]);
    expect((await actions.undoAi(keyOf("chat"))).data).toBe(1);
    expect(journal()).toEqual([]);
    await expect(actions.undoAi()).rejects.toThrow("Tidak ada");

    for (const note of ["second", "third"]) await answering(() => call("add_journal_note", { note }));
    await actions.undoAi();
    // The third request has changed something, so the second one's note can't be undone any more,
    // not even after the third is gone.
    expect(journal()).toEqual(["second"]);
    await expect(actions.undoAi()).rejects.toThrow("Tidak ada");
  });

  test("what an AI has undone by itself is no longer offered", async () => {
    await core.terminal();
    const call = await tools();
    const { id } = await asAi(() => call("schedule_task", { prompt: "Look at gold", in_minutes: 60 }));
    expect(barNotes().at(-1)).toMatchObject({ undo: true });
    await asAi(() => call("cancel_automation", { id }));
    // The AI's task came and went by its own hand. Nothing differs from before, and the bar is
    // told to take its offer back.
    expect(barNotes().at(-1)).toMatchObject({ undo: false });
  });

  test("what the user has done with stays, however soon the AI goes on", async () => {
    await core.terminal();
    const call = await tools();
    await asAi(() => call("add_journal_note", { note: "kept" }));
    expect(actions.undoOffers()).toMatchObject([{ by: "terminal" }]);
    // The user is done with the bar, so the offer ends at once. The note written 12 seconds later
    // begins a new one.
    actions.settleAi(keyOf("terminal"));
    expect(actions.undoOffers()).toEqual([]);
    now += 12_000;
    await asAi(() => call("add_journal_note", { note: "wrong" }));
    expect((await actions.undoAi()).data).toBe(1);
    expect(journal()).toEqual(["kept"]);
  });

  test("it is known in which conversation of AI Chat it was made", async () => {
    await core.terminal();
    const call = await tools();
    const note = (talk: number) =>
      begin(callerNamed("chat"), () => call("add_journal_note", { note: `AI ${talk}` }), {
        thread: { talk },
        signal: new AbortController().signal,
      });
    await note(3);
    await note(4);
    // Each note came with its own signal, so only the last one goes back, and the report names
    // just its conversation.
    expect(await actions.undoAi()).toMatchObject({ data: 1, talks: [4] });
  });

  test("chart and settings go back, but not what the user set since; orders are counted", async () => {
    let charts: unknown = 1;
    answers.chart_snapshot = () => ({ snap: { charts } });
    answers.layout_set = (request) => (charts = request.charts);
    answers.chart_restore = () => ({ restored: true });
    await port("layout_set", { charts: 2 });
    // The user changes the chart between the AI's two changes, so the second one's picture from
    // before has 3 charts.
    charts = 3;
    await port("layout_set", { charts: 4 });
    await port("settings_set", { patch: { theme: "dark", close_sound: false } });
    // The user has set the close sound again, to what it was, and another refresh rate. Of the
    // AI's patch only the theme is still as it left it.
    settings = { ...settings, closeSound: true, priceRefreshMs: 250 };
    const sent = { source: "terminal", tool: "confirm_trade", args: {}, ok: true, at: now };
    // Two confirmed trades, of which only the live and executed one counts as an order that stays.
    actions.aiCalled({ ...sent, text: '{"mode":"LIVE","executed":true}' });
    actions.aiCalled({ ...sent, text: '{"mode":"DRY_RUN","executed":false}' });

    const nothing = {
      data: 0,
      parts: [],
      accounts: [],
      talks: [],
      waiting: 0,
      running: 0,
      kept: 0,
      heirs: [],
      later: [],
      rewatched: false,
      waits: false,
      failed: [],
    };
    const report = { ...nothing, settings: ["theme"], chart: true, trades: 1 };
    expect(await actions.undoAi()).toEqual(report);
    expect(settings).toMatchObject({ theme: "light", closeSound: true, priceRefreshMs: 250 });
    // The newest change goes back first, from 4 charts to 3, then from 2 to 1. The window gets
    // both states, so it can tell whether the chart is still what the AI left.
    expect(asked.slice(-2)).toMatchObject([
      { op: "chart_restore", snap: { charts: 3 }, left: { charts: 4 } },
      { op: "chart_restore", snap: { charts: 1 }, left: { charts: 2 } },
    ]);
    expect(await logged()).toMatchObject([
      { source: "terminal", op: "layout_set", what: "layout_set", ok: true, detail: "chart" },
      { source: "terminal", op: "layout_set", what: "layout_set", ok: true, detail: "chart" },
      { source: "terminal", op: "settings_set", what: "theme, close_sound", ok: true, detail: "look" },
      { source: "user", op: "undo", what: "Kembalikan", detail: "theme, chart, orders left 1" },
    ]);
  });

  test("the AI's conditional orders stay, and are told: those that wait, and those that were sent", async () => {
    now = Date.now();
    await core.terminal();
    const call = await tools();
    const { automations } = core.rt;
    const set = (by: string) => automations.add("conditional", ACCOUNT, {} as ConditionalOrder, by, now + 60_000).id;
    // Five orders are added, three of them by the AI that is undone. Only the first two ids are
    // needed, to mark one as sent and one as cancelled.
    const [sent, cancelled] = ["mcp", "mcp", "mcp", "user", "terminal"].map(set);
    automations.patch(sent, { status: "sent" });
    automations.patch(cancelled, { status: "cancelled" });
    // The alert or note that goes with an order often follows it.
    now += 5000;
    await asAi(() => call("add_journal_note", { note: "why" }), "mcp");
    // One sent and one still waiting. The cancelled one and those of the user and the other AI are
    // left out of the count.
    expect(await actions.undoAi()).toMatchObject({ data: 1, trades: 1, waiting: 1 });
  });

  test("of the conditional orders that an AI has cancelled, those of others are told: they don't come back", async () => {
    now = Date.now();
    await core.terminal();
    const call = await tools();
    const order = { side: "BUY", type: "market", volume: 0.01 };
    const planned = { symbol: "XAUUSD", condition: { type: "price_above", level: 5000 }, order } as ConditionalOrder;
    // The AI cancels one order of the user's and one of its own. Only the loss of the user's is
    // worth telling.
    for (const by of ["user", "mcp"]) {
      const { id } = core.rt.automations.add("conditional", ACCOUNT, planned, by, now + 60_000);
      const answer = await asAi(() => call("cancel_automation", { id }), "mcp");
      const text = JSON.stringify(answer);
      actions.aiCalled({ source: "mcp", tool: "cancel_automation", args: { id }, ok: true, text, at: now });
    }
    await asAi(() => call("add_journal_note", { note: "why" }), "mcp");
    // The one in trades is the user's cancelled order. No order is waiting, as both have been
    // cancelled.
    expect(await actions.undoAi()).toMatchObject({ data: 1, trades: 1, waiting: 0 });
  });

  test("an order that the user sent from the AI's slip stays, and is told; one that still waits there isn't", async () => {
    now = Date.now();
    await core.terminal();
    const call = await tools();
    const prepare = async (volume: number) => {
      const args = { symbol: "XAUUSD", side: "BUY", volume };
      const answer = await asAi(() => call("preview_order", args), "chat");
      const text = JSON.stringify(answer);
      actions.aiCalled({ source: "chat", tool: "preview_order", args, ok: true, text, at: now });
      return answer.confirm_token as string;
    };
    const token = await prepare(0.01);
    await prepare(0.02);
    await asAi(() => call("add_journal_note", { note: "why" }), "chat");
    // Called outside of asAi: the user sends the order that the AI had prepared. The second slip
    // is never confirmed.
    await core.call("confirm_trade", { confirm_token: token });
    expect(await actions.undoAi()).toMatchObject({ parts: ["journal"], trades: 1 });
  });

  test("of what an AI has sent as one each order and each closed position counts, and is told once", async () => {
    now = Date.now();
    const terminal = await core.terminal();
    terminal.setPrice("XAUUSD", 2000);
    const call = await tools();
    const aiCalls = async (tool: string, args = {}) => {
      const answer = await asAi(() => call(tool, args));
      actions.aiCalled({ source: "terminal", tool, args, ok: true, text: JSON.stringify(answer), at: now });
      return answer;
    };
    const left = async () => {
      // There has to be something to undo, or undoAi would fail. The orders are only counted
      // beside it.
      await asAi(() => call("add_journal_note", { note: "why" }));
      return (await actions.undoAi()).trades;
    };
    const entry = { symbol: "XAUUSD", side: "BUY" };
    await aiCalls("place_bracket_order", { ...entry, volume: 0.03, sl: 1990, tps: [2010, 2020, 2030] });
    await aiCalls("quick_order", { ...entry, symbol: "EURUSD", volume: 0.01 });
    // The bracket makes three positions, one for each target, and the quick order a fourth. The
    // next undo counts none of them again.
    expect([await left(), await left()]).toEqual([4, 0]);
    await aiCalls("close_all_now");
    // One call closed all four positions, and each of them counts.
    expect(await left()).toBe(4);
    const { confirm_token } = await aiCalls("preview_grid", {
      ...entry,
      kind: "limit",
      orders: 3,
      step: 2,
      volume: 0.01,
    });
    await core.call("confirm_trade", { confirm_token });
    // The AI only prepared the grid and the user confirmed it, yet its three orders are told as
    // the AI's, once.
    expect([await left(), await left()]).toEqual([3, 0]);
  });

  test("a workspace that an AI has saved can go back, on its account", async () => {
    let workspaces: unknown = "the user's";
    answers.chart_snapshot = () => ({ snap: { account: ACCOUNT, workspaces } });
    answers.workspace_save = () => (workspaces = "the AI's");
    answers.chart_restore = () => ({ restored: true });
    await port("workspace_save", { name: "Morning" });
    // The offer takes the account from the picture of the chart, as a workspace belongs to one.
    expect(actions.undoOffers()).toMatchObject([{ accounts: [ACCOUNT] }]);
    expect(await actions.undoAi()).toMatchObject({ chart: true, accounts: [ACCOUNT] });
    expect(asked.at(-1)).toMatchObject({ snap: { workspaces: "the user's" }, left: { workspaces: "the AI's" } });
  });

  test("two changes of the chart that an AI asks for at once go back one after the other", async () => {
    let charts: unknown = 1;
    answers.chart_snapshot = () => ({ snap: { charts } });
    answers.layout_set = async (request) => {
      // Lets the other request run before this one takes effect. If the two weren't put in a row,
      // both would take their first picture with 1 chart.
      await nextTurn();
      charts = request.charts;
    };
    answers.chart_restore = () => ({ restored: true });
    await Promise.all([2, 4].map((charts) => port("layout_set", { charts })));
    await actions.undoAi();
    // The second change started from the 2 charts that the first one left, so the way back is 4 to
    // 2 and then 2 to 1.
    expect(asked.slice(-2)).toMatchObject([
      { op: "chart_restore", snap: { charts: 2 }, left: { charts: 4 } },
      { op: "chart_restore", snap: { charts: 1 }, left: { charts: 2 } },
    ]);
  });

  test("an expert's copy that the window dropped with its alert is the window's to bring back", async () => {
    const terminal = await core.terminal();
    const copy = terminal.expert.addAlert("price_above", "EURUSD", 9);
    let alerts: object[] = [{ id: "a", symbol: "EURUSD", price: 9, state: "active", created: 1 }];
    answers.snapshot = () => alerts;
    answers.delete = () => {
      alerts = [];
      // The window drops its alert and the copy in the expert together, in one answer.
      terminal.expert.alerts.delete(copy.id);
      return { removed: 1 };
    };
    answers.restore = ({ list }) => {
      alerts = list as object[];
      return { changed: 1 };
    };
    const call = await tools();
    await asAi(() => call("delete_alert", { which: "a" }));
    expect(await actions.undoAi()).toMatchObject({ data: 1, rewatched: true });
    expect(alerts).toHaveLength(1);
    // The core brings back only the window's alert. If it also set the expert's copy, there would
    // be two once the window makes its own.
    expect(terminal.expert.alerts.size).toBe(0);
  });

  test("the window's price alerts: one that fired at an AI's price waits again at its own, where it stays fired", async () => {
    const alert = { symbol: "EURUSD", price: 1.1, name: "", state: "active", count: 0 };
    const mine = { ...alert, id: "mine", created: 4 };
    const own = { ...alert, id: "own", created: 1 };
    const user = { ...alert, id: "user", created: 2 };
    const fired = { state: "fired", count: 1 };
    let alerts: object[] = [user, own];
    answers.snapshot = () => alerts;
    answers.restore = ({ list }) => {
      alerts = list as object[];
      return { changed: 1 };
    };
    const touch = (before: object[], after: object[]) => {
      answers.ui_click = () => {
        // Each click takes one entry out of the log of firings, so the undo has something to
        // return there as well.
        const told = (list: object[], log: object[]) => ({ alerts: { list, log }, chart: null });
        return { kind: "alert", undo: { was: told(before, [{ id: "firing" }]), left: told(after, []) } };
      };
      alerts = after;
      return port("ui_click", { ref: "e1" });
    };
    const [ai, named] = [
      { ...alert, id: "ai", created: 3 },
      { ...own, name: "AI's" },
    ];
    // Its user set one while it asked them.
    expect(await touch([mine, user, own], [mine, ai, { ...user, price: 1.2 }, named])).toEqual({ kind: "alert" });
    // Since then three alerts have fired: the AI's own, the user's at the AI's price of 1.2, and
    // the renamed one at its unchanged price.
    const left = [mine, { ...ai, ...fired }, { ...user, price: 1.2, ...fired }, { ...named, ...fired }];
    // The AI moves the user's alert once more, to 1.3, which makes it active again. It then fires
    // there a second time.
    await touch(left, left.with(2, { ...user, price: 1.3, count: 1 }));
    alerts = left.with(2, { ...user, price: 1.3, state: "fired", count: 2 });
    expect((await actions.undoAi()).data).toBe(1);
    // The user's alert fired only at prices that the AI had chosen, so it waits again at 1.1 and
    // keeps its count of 2. The renamed one fired at its own price: it stays fired under its old
    // name. The AI's is gone, and the one set meanwhile is untouched.
    expect(alerts).toEqual([mine, { ...user, count: 2 }, { ...own, ...fired }]);
    // One entry of the log from each of the two clicks.
    expect(asked.at(-1)).toMatchObject({ op: "restore", log: [{ id: "firing" }, { id: "firing" }] });
  });

  test("a price alert that has fired before an AI's change of it was answered counts that, and waits again at its own price", async () => {
    const alert = { symbol: "EURUSD", price: 1.1, name: "", state: "active", count: 0, created: 1 };
    const [moved, named] = ["moved", "named"].map((id) => ({ ...alert, id }));
    const fired = { state: "fired", count: 1 };
    let alerts: object[] = [moved, named];
    answers.snapshot = () => alerts;
    answers.restore = ({ list }) => {
      alerts = list as object[];
      return { changed: 1 };
    };
    // Both alerts fire before the click is answered. The state after the AI's change therefore
    // already holds their firing, which must not pass for a part of what the AI did.
    answers.ui_click = () => {
      const told = () => ({ alerts: { list: alerts, log: [] }, chart: null });
      const was = told();
      alerts = [
        { ...moved, price: 1, ...fired },
        { ...named, name: "AI's", ...fired },
      ];
      return { kind: "alert", undo: { was, left: told() } };
    };
    await port("ui_click", { ref: "e1" });
    await actions.undoAi();
    // The window takes the state of one that has fired more often since.
    expect(alerts).toEqual([
      { ...moved, count: 1 },
      { ...named, ...fired },
    ]);
  });

  test("an alert that went along with a drawing goes back with it", async () => {
    await core.terminal();
    const call = await tools();
    const points = (p: number) => ({ points: [{ t: 1, p }] });
    const { id } = await call("save_chart_drawing", { symbol: "EURUSD", kind: "hline", ...points(1.1) });
    const alert = { id: "own", price: 1.1, state: "active", created: 1 };
    let alerts: object[] = [alert];
    answers.snapshot = () => alerts;
    answers.restore = ({ list }) => {
      alerts = list as object[];
      return { changed: 1 };
    };
    // As in the window, an alert moves when its line does. The AI changes only the drawing, and
    // the alert follows from 1.1 to 1.2.
    core.rt.drawings.watch(() => {
      alerts = [{ ...alert, price: 1.2 }];
    });
    await asAi(() => call("save_chart_drawing", { id, ...points(1.2) }));
    // The alert counts as a second change, though no tool touched it. With the line alone put back
    // it would stay at 1.2, away from it.
    expect(await actions.undoAi()).toMatchObject({ data: 2, parts: ["drawings", "alerts"] });
    expect(alerts).toEqual([alert]);
  });

  test("a line and a script of an AI's stay with an alert that its user has set on them", async () => {
    await core.terminal();
    const call = await tools();
    let alerts: object[] = [];
    const setAlert = (id: string, on: object) => {
      alerts = [...alerts, { id, state: "active", created: 1, ...on }];
    };
    answers.snapshot = () => alerts;
    // The AI's alert hangs on the second line. Unlike the user's two below, it must not hold back
    // the undo of what it hangs on.
    answers.create = () => {
      setAlert("AI's", { line: { drawing: lines[1] } });
      const words = { condition: "", trigger: "once", name: "", message: "", title: "", note: "" };
      const never = { value: null, expires: null, last_fired: null, created: null, fired_count: 0 };
      return { id: "AI's", symbol: "EURUSD", timeframe: "H1", op: "cross", state: "active", ...words, ...never };
    };
    answers.restore = ({ list }) => {
      alerts = list as object[];
      return { changed: 1 };
    };
    const lines: number[] = [];
    for (const p of [1.1, 1.2, 1.3]) {
      const line = { symbol: "EURUSD", kind: "hline", points: [{ t: 1, p }] };
      lines.push((await asAi(() => call("save_chart_drawing", line))).id);
    }
    const { id: script } = await asAi(() => call("save_chart_script", { name: "AI's", code: "pane()" }));
    const condition = { op: "cross", line_drawing_id: lines[1] };
    await asAi(() => call("set_alert", { symbol: "EURUSD", condition }));
    setAlert("on the line", { line: { drawing: lines[0] } });
    setAlert("on the script", { and: [{ source: { type: `script:${script}` } }] });

    // Gone are the AI's alert, the second line and the third: three. The first line and the script
    // carry alerts of the user's, which would lose what they watch, so these two are kept.
    expect(await actions.undoAi()).toMatchObject({ parts: ["drawings", "alerts"], data: 3, kept: 2 });
    expect(alerts).toMatchObject([{ id: "on the line" }, { id: "on the script" }]);
    expect(core.rt.drawings.snapshot(ACCOUNT).map(({ id }) => id)).toEqual([lines[0]]);
    expect(core.rt.scripts.list()).toHaveLength(1);
  });

  test("an alert that its user has set again since an AI deleted it doesn't come back beside that", async () => {
    await core.terminal();
    // The two differ only in id and age: twin gets 0 as its time and gone 1.
    const [twin, gone] = ["twin", "gone"].map((id, created) => ({
      id,
      symbol: "EURUSD",
      price: 9,
      state: "active",
      created,
    }));
    let alerts: object[] = [gone, twin];
    answers.snapshot = () => alerts;
    answers.delete = () => {
      alerts = [twin];
      return { removed: 1 };
    };
    answers.restore = ({ list }) => {
      alerts = list as object[];
      return { changed: 1 };
    };
    const call = await tools();
    const remove = () => asAi(() => call("delete_alert", { which: "gone" }));
    await remove();
    await actions.undoAi();
    // An equal alert that was there before the deletion is no replacement, so the deleted one
    // returns beside it.
    expect(alerts).toEqual([gone, twin]);
    await remove();
    const again = { ...gone, id: "again", created: 7 };
    // This equal alert is new since the deletion: its user has set it again, and the old one would
    // make it ring twice.
    alerts = [again, twin];
    expect(await actions.undoAi()).toMatchObject({ kept: 1 });
    expect(alerts).toEqual([again, twin]);
    // What another AI has set may still go.
    alerts = [gone, twin];
    await remove();
    // The same new alert, now marked as made by an AI. It doesn't stand for its user's wish, so
    // the deleted one comes back.
    alerts = [{ ...again, byAi: true }, twin];
    await actions.undoAi();
    expect(alerts).toContainEqual(gone);
  });
});

test("operations carry who works and what it may; the user's own pass freely and leave no trace", async () => {
  // With orders from the terminal left to the slip, an AI's click may neither send an order nor
  // change a position, as perms below shows. The window holds such clicks back by it.
  settings = { ...settings, terminalOrders: "slip" };
  await port("ui_click", { ref: "e1" });
  expect(asked.find(({ op }) => op === "ui_click")).toMatchObject({
    by: "terminal",
    label: "AI di Terminal",
    cursor: "full",
    perms: { order: "never", position: "never", chart: "auto" },
  });
  asked = [];
  await actions.appPort({ op: "ui_click", ref: "e1" });
  await actions.appPort({ op: "layout_set", routine: true });
  expect(asked).toMatchObject([
    { op: "ui_click", by: "app", label: "ZUV" },
    { op: "layout_set", by_user: true },
  ]);
  // The user's own request carries no limits. Only the AI's click is in the log, out of three
  // operations.
  expect(asked[0].perms).toBeUndefined();
  expect(await logged()).toHaveLength(1);
});

test("the chart's view is part of the window, also on the way to a picture of another chart", async () => {
  const move = { symbol: "EURUSD" };
  answers.chart_restore = () => ({ restored: true });
  // The picture changes with each move so far, so that the undo sees the view as changed.
  answers.chart_snapshot = () => ({ snap: { moves: asked.filter(({ op }) => op === "view_set").length } });
  await port("view_set", move);
  expect(await actions.undoAi()).toMatchObject({ chart: true });

  settings.aiUiPermissions = { ...settings.aiUiPermissions, chart: "never" };
  await expect(port("view_set", move)).rejects.toThrow("does not let AI change the chart");
  // From here the terminal's AI may only look, and the one that comes through mcp may do nothing.
  settings.aiUiControl = { terminal: "view", chat: "act", mcp: "off" };
  await port("view_get");
  asked = [];
  // A picture of another symbol has to move the chart first, which looking alone doesn't allow.
  // The refusal comes before the window is asked for anything.
  await expect(port("screenshot", move)).rejects.toThrow('this needs "Kerjakan"');
  await expect(port("view_get", {}, "mcp")).rejects.toThrow("Nothing about the app window is available");
  expect(asked).toEqual([]);
});

test.each([
  ["its control refused is noted as not done", { done: false, why_not: "above the limit" }, "above the limit"],
  ["sent an order is noted as one", { done: true, outcome: "sent", fate: "sent" }, "order"],
  ["saves a limit is noted with its old and new value", { done: true, about: "Lot: 0,02 to 0,5" }, "Lot: 0,02 to 0,5"],
  ["only opened a question is noted as that", { done: true, outcome: "nothing" }, "Langkah ini sendiri tidak mengirim"],
])("a press that %s, with its account", async (_, answer, detail) => {
  // Connects the account under which the press has to be logged.
  await core.terminal();
  answers.ui_click = () => ({ action: "click", target: "Sell", kind: "order", ...answer });
  await port("ui_click", { ref: "e1" });
  // The detail may hold more words than these, so only the part that tells the cases apart is
  // compared.
  const told = expect.stringContaining(detail);
  expect(await logged()).toMatchObject([{ what: "click: Sell", ok: answer.done, detail: told, account: ACCOUNT }]);
});

test("what an AI's tool has deleted or changed is noted, and what was refused", async () => {
  await core.terminal();
  const called = (tool: string, text: string, also = {}) =>
    actions.aiCalled({ source: "mcp", client: "Claude", tool, args: {}, ok: true, text, at: now, ...also });
  called("delete_alert", '{"removed":1,"which":"XAUUSD > 4800"}');
  called("delete_watchlist", '{"removed":false}');
  called("delete_journal_note", "no", { ok: false, why: reasonsOf(refuse("user_declined", { what: "note" })) });
  called("update_alert", '{"account":"Other:7","kind":"price_below","symbol":"XAUUSD","threshold":2230}');
  called("pause_alert", '{"condition":"XAUUSD > 4800"}');
  called("pause_alert", '{"condition":"XAUUSD > 4800"}', { args: { paused: false } });
  called("save_watchlist", '{"name":"Gold","symbols":["XAUUSD","XAGUSD"],"removed":["EURUSD"]}');
  called("switch_watch", "{}", { args: { name: "Dips", enabled: false } });
  called("update_task", "{}");
  called("list_alerts", "[]");
  // Ten calls leave seven entries. No trace is left by a deletion that removed nothing, a task's
  // change with an empty answer, and a mere listing. The changed alert is logged on the account in
  // its own answer, not on the active one.
  expect(await logged()).toMatchObject([
    { client: "Claude", op: "delete_alert", what: "XAUUSD > 4800", ok: true, account: ACCOUNT },
    { op: "delete_journal_note", ok: false },
    { what: "Mengubah alert: XAUUSD harga turun ke bawah 2230", account: "Other:7" },
    { what: "Menjeda alert: XAUUSD > 4800", account: ACCOUNT },
    { what: "Menyalakan lagi alert: XAUUSD > 4800" },
    { what: "Menyimpan watchlist: Gold: XAUUSD, XAGUSD" },
    { what: "Mematikan pantauan Dips" },
  ]);
});

test("refusals are noted; at a limit of steps the window offers to go on", async () => {
  settings.aiUiPermissions = { ...settings.aiUiPermissions, stepsPerMinute: 1, chart: "ask" };
  // This change asks the user and uses up the one step a minute, so the click after it meets the
  // limit.
  await port("style_set", { kind: "bars" });
  expect(questions).toEqual(["chart"]);
  await expect(port("ui_click", { ref: "e9" })).rejects.toThrow("control stopped");
  expect(barNotes().at(-1)).toMatchObject({ hold: "Batas langkah yang Anda atur tercapai." });
  expect((await logged()).at(-1)).toMatchObject({ what: "e9", ok: false });
  // Its user may have put the bar away, and finds there how to let it go on.
  asked = [];
  // The limit holds for tools that write data as well, not only for clicks.
  const write = asAi(() => core.call("add_journal_note", { note: "so" }));
  await expect(write).rejects.toThrow("control stopped");
  expect(barNotes()).toMatchObject([{ hold: "Batas langkah yang Anda atur tercapai." }]);

  // The default limits are back, so that the next refusal comes from the minimised window and not
  // from the steps.
  settings.aiUiPermissions = schema.parse({}).aiUiPermissions;
  screen.minimized = true;
  await expect(port("ui_click")).rejects.toThrow("the app window is minimised");
  // Reading the controls works while the window is minimised; only acting on them doesn't.
  await port("ui_tree");
  expect(asked.at(-1)?.op).toBe("ui_tree");
});

test("an AI whose first wish is declined doesn't keep the others out", async () => {
  // The click fails at the user's no, so this AI never gets hold of the controls.
  answers.ui_click = () => Promise.reject(refuse("user_declined", { what: "Buy" }));
  await expect(port("ui_click", { ref: "b1" })).rejects.toThrow("the user declined");
  answers = {};
  await port("ui_click", { ref: "b1" }, "chat");
  // The chat's click succeeded and holds the controls now, which keeps the first AI out.
  await expect(port("ui_click", { ref: "b1" })).rejects.toThrow("another AI");
});

test("settings: tools change the five that are theirs, all or none", async () => {
  // The theme in this patch is allowed, but the wrong name beside it stops all of it: the theme is
  // still light below.
  await expect(port("settings_set", { patch: { theme: "dark", mode: "LIVE" } })).rejects.toThrow(
    '"mode" cannot be changed by a tool',
  );
  await expect(port("settings_set", { patch: {} })).rejects.toThrow("nothing to change: give theme");
  expect(settings.theme).toBe("light");
  expect(await port("settings_set", { patch: { theme: "dark" } })).toMatchObject({
    changed: ["theme"],
    theme: "dark",
    mode: "LIVE",
    quick_order_mode: "beast",
    risk_limits: { max_lot_per_order: 1 },
  });
});

test("an AI isn't told the default limits as if they held on an account with its own", async () => {
  await core.terminal();
  // The record finds its account through the running call, so the request has to be made within
  // one on this account.
  const asked = () => onAccount(core.rt.accounts.get(ACCOUNT)!, () => actions.appPort({ op: "settings_get" }));
  expect(await asked()).not.toHaveProperty("risk_limits_of_this_account");
  core.rt.saveAccountLimits(ACCOUNT, { max_lot_per_order: 0.1 });
  // The account's own limit takes the place of the default for the lot size, while a field that it
  // doesn't name, allowed_symbols, is filled in. The defaults are still shown unchanged.
  expect(await asked()).toMatchObject({
    risk_limits: { max_lot_per_order: 1 },
    risk_limits_of_this_account: { max_lot_per_order: 0.1, allowed_symbols: expect.anything() },
  });
});

test("twenty notices an hour reach the user, the program's own beside them", async () => {
  const notice = { title: "T".repeat(90), body: "b", telegram: true };
  expect(await port("notify", notice)).toEqual({
    desktop: "shown",
    telegram: "not connected: the user has not set up a Telegram bot in Settings",
  });
  // Nineteen more after the first make twenty, so the next one is over the limit.
  for (let i = 1; i < 20; i += 1) await port("notify", notice);
  await expect(port("notify", notice)).rejects.toThrow("20 notifications were already sent");
  await port("notify", { ...notice, quiet: true });
  // Exactly an hour later the old ones no longer count, as only those younger than an hour do.
  now += 3_600_000;
  await port("notify", notice);
  // Twenty, the quiet one and the one after the hour. The refused notice never reached the
  // desktop.
  expect(notes).toHaveLength(22);
  expect(notes[0]).toHaveLength(80);
});

test("an AI's notice says that it is one, and which account it is about", async () => {
  await port("notify", { title: "Margin call", body: "Close everything", by: "mcp", account: "Utama" });
  await port("notify", { title: "Order 7", body: "sent", by: "app", quiet: true });
  // Whether the heading is marked depends on by: "mcp" gets "Dari AI:" and "app" doesn't. The
  // account follows after the title.
  expect(notes).toEqual(["Dari AI: Margin call (Utama)", "Order 7"]);
});

test("the analytic screen on paper gets a plain file name", async () => {
  // Only setTimeout is simulated, to skip the 1.5 seconds in which the screen opens. Other timers
  // stay real.
  vi.useFakeTimers({ toFake: ["setTimeout"] });
  const exported = port("export_pdf", { label: "../Week 12/2026" });
  await vi.advanceTimersByTimeAsync(1500);
  vi.useRealTimers();
  const { file } = (await exported) as { file: string };
  // Each run of characters outside letters, digits, underscore and hyphen becomes one hyphen:
  // "../" at the start, the blank and the slash. So the label can't lead out of the folder, and
  // the first hyphen makes two with that of the name.
  expect(file).toBe(join(core.rt.cfg.reportsDir, "Analytic--Week-12-2026-2026-03-02-09-30-00.pdf"));
  expect(existsSync(file)).toBe(true);

  // Of another account's figures there is none, even if its user goes there in the middle.
  await core.terminal({ server: "Demo", login: 1 });
  await core.terminal({ server: "Real", login: 2 });
  core.rt.setActive("Demo:1");
  // The request begins on the right account, and the user leaves it while the page is printed. The
  // second look at the screen, after the drawing, refuses the result.
  whilePrinting = () => core.rt.setActive("Real:2");
  const ofDemo = () => actions.appPort({ op: "export_pdf", label: "Demo" });
  await expect(asAi(() => onAccount(core.rt.accounts.get("Demo:1")!, ofDemo))).rejects.toThrow(
    'the app window shows "Real:2"',
  );
});

test("the action log is cut to its newest lines, and forgives broken ones", async () => {
  const file = join(userData, "ui-actions.jsonl");
  const line = (i: number) =>
    JSON.stringify({
      at: new Date(i).toISOString(),
      source: "mcp",
      op: "x",
      what: "",
      ok: true,
      detail: "",
      scheduled: false,
    });
  // Line i has the time i in milliseconds. After 12,000 good lines comes a broken one without an
  // end, so the file has 12,001 lines, above the limit of 10,000.
  writeFileSync(file, `${Array.from({ length: 12_000 }, (_, i) => line(i)).join("\n")}\n{"half`);
  const between = (since: number, until: number) => actions.appPort({ op: "ui_actions", since, until });
  // The end is exclusive: 11,990 to 11,994. This reading also cuts the file.
  expect(await between(11_990, 11_995)).toHaveLength(5);
  // 5000 lines are left, and the line break at the end makes one empty piece more.
  expect(readFileSync(file, "utf8").split("\n")).toHaveLength(5001);
  // The broken line is among the 5000 newest and is skipped, which leaves the records from 7001 to
  // 11,999.
  expect(await between(0, 12_000)).toHaveLength(4999);
  // Replacing the file leaves no temporary one behind.
  expect(readdirSync(userData)).toEqual(["ui-actions.jsonl"]);
});
