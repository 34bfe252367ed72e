import { afterEach, beforeEach, expect, test } from "vitest";
import { begin, callerNamed, type Thread } from "../core/call/call.ts";
import type { AppRequest } from "../core/runtime.ts";
import type { SimulatedTerminal } from "../sim/terminal/terminal.ts";
import { startCore } from "./core-runtime.ts";
import "./owners-call.ts";

const [DEMO, REAL] = ["Demo:1", "Real:2"];

let core: Awaited<ReturnType<typeof startCore>>;
let terminals: SimulatedTerminal[];
let asked: AppRequest[];

beforeEach(async () => {
  asked = [];
  const app = async (request: AppRequest) => {
    asked.push(request);
    return {};
  };
  core = await startCore({ hooks: { app } });
  terminals = [
    await core.terminal({ login: 1, server: "Demo" }),
    await core.terminal({ login: 2, server: "Real", tradeMode: "real" }),
  ];
  core.rt.book.setAlias(DEMO, "Practice");
  for (const terminal of terminals) terminal.setPrice("XAUUSD", 4000, 20);
});
afterEach(() => core.stop());

const sent = () => terminals.map(({ sent }) => sent);

/** A client whose calls belong together. */
const client = (thread: Thread) => (tool: string, input?: object) =>
  begin(callerNamed("mcp"), () => core.call(tool, { ...input }), { thread });

test("an order of a client that names no account is refused once when its user has changed to another", async () => {
  const call = client({});
  expect(await call("get_positions")).toMatchObject({ account: DEMO });
  core.rt.setActive(REAL);
  // Its reading goes on, and doesn't make it know.
  expect(await call("get_positions")).toMatchObject({ account: REAL });
  const buy = { symbol: "XAUUSD", side: "BUY" };
  await expect(call("quick_order", buy)).rejects.toThrow('go to "Real:2", while you were working on "Practice"');
  expect(sent()).toEqual([0, 0]);
  expect(await call("quick_order", { ...buy, account: "practice" })).toMatchObject({ account: DEMO });
  await expect(call("close_all_now")).rejects.toThrow('"Real:2"');
  expect(await call("quick_order", buy)).toMatchObject({ account: REAL });
  expect(sent()).toEqual([1, 1]);
});

test("at work for a scheduled task a client names its account while another one is active, also to read", async () => {
  let task: string | undefined = DEMO;
  const call = client({ task: () => task });
  expect(await call("get_positions")).toMatchObject({ account: DEMO });
  core.rt.setActive(REAL);
  for (const tool of ["get_positions", "get_positions", "close_all_now"]) {
    await expect(call(tool)).rejects.toThrow('is for account "Practice", and "Real:2" is the active one');
  }
  expect(await call("get_positions", { account: "Practice" })).toMatchObject({ account: DEMO });
  task = undefined;
  expect(await call("get_positions")).toMatchObject({ account: REAL });
});

test("what the window would do for an account that it doesn't show is refused before anything is done", async () => {
  const look = { do: "look", theme: "dark" };
  await core.call("save_routine", { name: "Chart", steps: [look, { do: "chart", symbol: "XAUUSD" }] });
  await core.call("save_routine", { name: "Ask", steps: [look, { do: "ask_ai", prompt: "look at gold" }] });
  core.rt.setActive(REAL);
  asked = [];
  const account = DEMO;
  const refusal = 'for account "Practice", while the app window shows "Real:2"';
  await expect(core.call("run_routine", { name: "Chart", account })).rejects.toThrow(refusal);
  expect(asked).toEqual([]);

  expect(await core.call("run_routine", { name: "Ask", account })).toMatchObject({ completed: true });
  expect(core.rt.automations.list("task")).toMatchObject([{ account: DEMO, data: { prompt: "look at gold" } }]);
});
