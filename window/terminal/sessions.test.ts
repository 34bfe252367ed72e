/*
 * Runs the real tab, session and request modules against a fake window API and a fake emulator.
 * Calls to the main side are mocks whose answers each test sets, while its events are fired by
 * hand through `pushes`. Before each test the modules are loaded anew, so tabs, keys and listeners
 * start from nothing. Most tests then open or adopt a tab, mount it, let the promises settle and
 * compare the tabs' state with the calls made.
 */
import { beforeEach, expect, test, vi } from "vitest";
import { fakeStorage } from "../base/state/testing.ts";

const ok = <T>(data: T) => ({ ok: true, data });
const pushes: Record<string, (...values: unknown[]) => void> = {};
/**
 * Keeps the last listener under its name, so after a reload the events reach the new modules.
 * Being plain functions, these survive `vi.resetAllMocks`.
 */
const heard = (name: string) => (listener: () => void) => Object.assign(pushes, { [name]: listener });
const api = {
  termOpen: vi.fn(),
  termAdopt: vi.fn(),
  termOfTask: vi.fn(),
  termWaiting: vi.fn(),
  termAgents: vi.fn(),
  termStart: vi.fn(),
  termAsk: vi.fn(),
  termClose: vi.fn(),
  termWrite: vi.fn(),
  termResize: vi.fn(),
  onTermLaunch: heard("launch"),
  onTermData: heard("data"),
  onTermIdle: heard("idle"),
  onTermExit: heard("exit"),
  onPin: heard("pin"),
  onStatus: heard("status"),
  pinState: async () => ({ set: false }),
};
/**
 * What the fake emulators print, in order and from all tabs together; `type` is the input handler
 * of the one made last.
 */
let shown: string[];
let type: (text: string) => void;

// `vi.mock` is hoisted above `api`, but its factory runs only when the module is first imported.
// That happens in `freshWindow`, when `api` exists.
vi.mock("../base/api.ts", () => ({ windowApi: api }));
vi.mock("./emulator.ts", () => ({
  Emulator: class {
    size = [80, 24];
    constructor(_: unknown, { onInput }: { onInput: typeof type }) {
      type = onInput;
    }
    write = (text: string) => shown.push(text);
    showBanner = () => shown.push("banner");
    fit() {}
    focus() {}
    reset() {}
    dispose() {}
  },
}));

/**
 * Set by a test that needs it, to decide when the user counts as resting.
 */
let rest: Promise<void>;
vi.mock("../ai-control/guide/user-idle.ts", () => ({ userRest: () => rest }));

/**
 * A timer fires only after the queued promise steps, and those they queue in turn, have run.
 */
const settled = () => new Promise((done) => setTimeout(done));

async function freshWindow() {
  // Must come before the imports, or they would return the modules of the previous test with their
  // tabs.
  vi.resetModules();
  const all = {
    ...(await import("./tabs.ts")),
    ...(await import("./sessions.ts")),
    ...(await import("./ask.ts")),
    ...(await import("./starter/requests.ts")),
  };
  // `mount` reads the active tab when called, not when made. A bare object will do for the
  // element, as the fake emulator ignores it.
  return { ...all, mount: () => all.mountTerminal(all.terminalTabs.get().active, {} as HTMLElement) };
}
let w: Awaited<ReturnType<typeof freshWindow>>;

async function openTab() {
  w.newTerminalTab();
  w.mount();
  await settled();
}

beforeEach(async () => {
  fakeStorage();
  // Drops the answers as well as the recorded calls, so the usual ones are set again below it.
  vi.resetAllMocks();
  shown = [];
  let lastId = 0;
  // Sessions are numbered from 1 in each test, which lets the expectations name them; 7 is kept
  // for the waiting one.
  api.termOpen.mockImplementation(async () => ok({ id: ++lastId }));
  api.termWaiting.mockResolvedValue(ok([{ id: 7, agent: "codex" }]));
  api.termAgents.mockResolvedValue(ok({ claude: true }));
  api.termStart.mockResolvedValue(ok(true));
  w = await freshWindow();
});

test("a waiting session gets one tab, and what it does meanwhile comes after what it printed before", async () => {
  api.termAdopt.mockImplementation(async () => {
    // Fired before the adoption has answered, this text must be held back until "before" is on the
    // screen.
    pushes.data(7, "then");
    pushes.idle(7);
    return ok("before");
  });
  // Two calls at once must not make two tabs of session 7.
  await Promise.all([w.adoptWaitingSessions(), w.adoptWaitingSessions()]);
  w.mount();
  await settled();
  pushes.data(7, "after");
  pushes.data(8, "another's");
  expect(shown).toEqual(["before", "then", "after"]);
  expect(w.terminalTabs.get().tabs).toMatchObject([{ id: 7, agent: null, task: true, opening: false }]);
});

test.each([
  { picked: "none", front: 7 },
  { picked: "another", front: 2 },
])("a scheduled task's tab comes at once, and in front when its user rests who has picked $picked", async (one) => {
  let rests = () => {};
  // Stays pending until the test calls `rests`, which leaves time to look at the tabs before the
  // user rests.
  rest = new Promise((done) => (rests = done));
  api.termAdopt.mockResolvedValue(ok("at work"));
  // Imported here and not at the top, so that it is the instance the freshly loaded modules use.
  (await import("../panels/open-terminal.ts")).terminalOpen.set(true);
  await openTab();
  await openTab();
  const [first, second] = w.terminalTabs.get().tabs;
  w.activateTab(first.key);
  pushes.launch(7, "codex");
  await settled();
  expect(w.terminalTabs.get()).toMatchObject({ tabs: [{}, {}, { adopt: { id: 7 } }], active: first.key });
  w.mountTerminal(w.terminalTabs.get().tabs[2].key, {} as HTMLElement);
  // A choice made while the rest is awaited must win: tab 2 then stays in front, and the task's
  // tab waits behind it.
  if (one.picked === "another") w.activateTab(second.key);
  rests();
  await settled();
  expect(w.activeTab()?.id).toBe(one.front);
});

test("the tab in which an AI has worked for a task comes to the front, and stays there once that was closed", async () => {
  api.termOfTask.mockResolvedValue(ok(7));
  await openTab();
  await w.showTaskTab(3);
  expect([api.termOfTask.mock.calls, w.activeTab()?.adopt?.id]).toEqual([[[3]], 7]);
  await openTab();
  await w.showTaskTab(3);
  // The tab isn't mounted, so the session's id is found under `adopt` and not yet under `id`.
  expect(w.activeTab()?.adopt?.id).toBe(7);
  w.activateTab(1);
  // Session 6 has no tab and isn't among the waiting ones, so the tab in front must stay.
  api.termOfTask.mockResolvedValue(ok(6));
  await w.showTaskTab(3);
  expect(w.activeTab()?.id).toBe(1);
});

test("a waiting session that is gone leaves a new shell", async () => {
  api.termAdopt.mockResolvedValue(ok(null));
  await w.adoptWaitingSessions();
  w.mount();
  await settled();
  // An adoption answered with null must fall back to `termOpen`, whose first id is 1, without
  // showing an error.
  expect(w.activeTab()).toMatchObject({ id: 1, error: null, task: false, adopt: undefined });
});

test("a tab that is closed while it opens leaves no session behind, and a new tab", async () => {
  w.newTerminalTab();
  w.mount();
  // Comes before `termOpen` has answered. Session 1 then arrives for a tab that is gone and has to
  // be closed, or it would run on unseen.
  w.closeAllTabs();
  await settled();
  expect(api.termClose.mock.calls).toEqual([[1]]);
  expect(w.terminalTabs.get()).toMatchObject({ tabs: [{ key: 2, id: null }], active: 2 });
});

test("after the shell's end only the user's Enter counts, also after a failure", async () => {
  await openTab();
  pushes.exit(1, 0);
  type("x");
  // This Enter comes from the program and not from the user's keyboard, so it must not start a
  // shell.
  w.typeIntoActive("\r");
  expect([api.termWrite.mock.calls.length, api.termOpen.mock.calls.length]).toEqual([0, 1]);
  api.termOpen.mockRejectedValueOnce(new Error("no shell"));
  type("\r");
  // The second Enter falls into the opening that is under way. Were it to open a shell as well,
  // that one would succeed, since only a single call is set to fail, and the error would be gone.
  type("\r");
  await settled();
  expect(w.activeTab()).toMatchObject({ exited: true, error: "no shell" });
  type("\r");
  await settled();
  expect(w.activeTab()).toMatchObject({ id: 2, exited: false, error: null });
});

test("a request waits for an AI that is starting, and starts one anew where it has ended unnoticed", async () => {
  await openTab();
  // Two starts at once must lead to a single `termStart`.
  await Promise.all([w.startTerminalAgent(), w.startTerminalAgent()]);
  api.termAsk.mockResolvedValueOnce(ok("wait")).mockResolvedValueOnce(ok("typed")).mockResolvedValueOnce(ok("gone"));
  await w.sendTerminalRequest("first");
  await w.sendTerminalRequest("second");
  // "first" is asked twice because the first answer was "wait". "gone" makes the second request
  // travel with a new start instead, as its third argument.
  expect(api.termAsk.mock.calls.map(([, request]) => request)).toEqual(["first", "first", "second"]);
  expect(api.termStart.mock.calls).toEqual([
    [1, "claude", undefined],
    [1, "claude", "second"],
  ]);
  expect(api.termWrite).not.toHaveBeenCalled();
});

// The newer request replaces the older. Sending is tried once with a session but no list of
// programs, which must start nothing and keep the request, and again when both are there.
test("the last request handed over waits for a session and for the list of programs", async () => {
  w.requestTerminalAsk("first");
  w.requestTerminalAsk("second");
  await openTab();
  w.sendPendingAsk();
  expect(api.termStart).not.toHaveBeenCalled();
  await w.findAgents();
  w.sendPendingAsk();
  await settled();
  expect(api.termStart.mock.calls).toEqual([[1, "claude", "second"]]);
});
