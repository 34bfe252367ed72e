/*
 * Checks who may do what by handing `may` hand-built callers, acts and rules, and comparing its
 * answer with a short string. `verdict` lays each case's few settings over `PAPER_RULES`, so a
 * case names just the rules it turns on and leans on those defaults for the rest. The expectations
 * also pin the order of the checks, as an act can break several rules at once and the first one
 * hit supplies the code. `controlPermissions` takes its caller from the running call instead of an
 * argument, so its cases run inside `begin`.
 */
import { describe, expect, test } from "vitest";
import { PERMS_DEFAULT } from "../../shared/ai-presets.ts";
import { toAi } from "../../shared/refusals/refusals.ts";
import type { UiPermissions } from "../../shared/settings.ts";
import type { AiPause } from "../../shared/status.ts";
import { PAPER_RULES } from "../risk/paper-account.ts";
import { TOOLS } from "../tools/families.ts";
import type { EndedWork, LeftWork } from "../tools/tool.ts";
import { begin, type Caller, callerNamed, OWNER, PROGRAM } from "./call.ts";
import { type Act, controlPermissions, may, type Rules } from "./may.ts";

const outside: Caller = { kind: "ai", client: "mcp", session: "a" };
const [chat, terminal] = [callerNamed("chat"), callerNamed("terminal")];
const [analyst, guardian, watch] = ["team:analyst:4", "team:guard:4", "watch:2"].map((name) => callerNamed(name));
/**
 * A click without `granted` still counts as a click. `sendsNothing` then asks for the kind "order"
 * or "position" and no longer looks at the client, so `clicks(outside)` may not send although
 * `outside` may.
 */
const clicks = (by: Caller, granted?: string) => ({ ...by, click: { granted } }) as Caller;

const PAUSE: AiPause = { paused: true, by: "user", reason: "", at: "2026-01-06T12:00:00.000Z" };
/**
 * Starts from the full defaults because `permitted` reads a missing kind as forbidden, not as
 * allowed.
 */
const perms = (own: Partial<UiPermissions>) => ({ permissions: { ...PERMS_DEFAULT, ...own } });

/**
 * Takes the real tool, so the verdicts also depend on its own `does`, `permission` and
 * `opensRisk`. The name must exist in `TOOLS`; the `!` only quiets the type check.
 */
const call = (name: string, leaves?: LeftWork, ends?: EndedWork): Act => ({
  do: "call a tool",
  tool: TOOLS.find((tool) => tool.name === name)!,
  leaves,
  ends,
});
/**
 * `atOnce` stays unset, which marks the order as prepared earlier. That is why a terminal that
 * can't send gets "waits_in_slip" here and not "terminal_prepares".
 */
const send = (preparedBy: Caller): Act => ({ do: "send an order", preparedBy });
const operate = (op: string, patch?: object): Act => ({ do: "operate", op, patch });

/** "yes", what the user is asked, or the refusal's code. */
function verdict(by: Caller, act: Act, rules: Partial<Rules> = {}, arranged?: true) {
  // The case's rules are spread last so that they win over the defaults. No thread, press or words
  // of the user are passed, so the checks that read those don't take part.
  const said = may({ by, arranged }, act, { ...PAPER_RULES, ...rules });
  if (said === "yes") return said;
  return "ask" in said ? `ask ${said.ask}` : said.code;
}

test("an order is sent by its user, or by the very AI that prepared it and sends its own", () => {
  const another: Caller = { ...outside, session: "b" };
  const preparers = [OWNER, chat, terminal, outside, another, clicks(outside, "order"), analyst, PROGRAM];
  const sent = (by: Caller, rules?: Partial<Rules>) =>
    preparers.filter((preparer) => verdict(by, send(preparer), rules) === "yes");
  // The owner gets a yes before preparer, lock or settings are looked at. The pause is checked
  // earlier still, but for the act "trade" alone.
  expect(sent(OWNER, { pause: PAUSE, locked: true, holdsOrders: true, terminalSends: false })).toEqual(preparers);
  // `another` differs by its session. The clicking caller has the same client and session, yet
  // `isSame` also compares whether there is a click.
  expect(sent(outside)).toEqual([outside]);
  expect(sent(terminal)).toEqual([terminal]);
  expect(sent(terminal, { terminalSends: false })).toEqual([]);
  expect(sent(chat)).toEqual([]);
  expect(sent(clicks(outside, "order"))).toEqual([clicks(outside, "order")]);
  // `isSame` ignores what a click was granted, so this caller passes as the preparer of the order
  // clicked for "order". It fails afterwards, as "chart" is no order kind.
  expect(sent(clicks(outside, "chart"))).toEqual([]);
  expect(sent(PROGRAM)).toEqual([PROGRAM]);
  // The preparer is compared before the right to send, so this code wins although `terminalSends`
  // is off too.
  expect(verdict(outside, send(terminal), { terminalSends: false })).toBe("prepared_by_another");
  expect(verdict(terminal, send(terminal), { terminalSends: false })).toBe("waits_in_slip");
});

test("the pause holds every AI, and whatever was arranged beforehand; never the user's press, nor the program's care", () => {
  for (const opens of [true, false]) {
    const trade: Act = { do: "trade", opens };
    const held = (by: Caller, arranged?: true) => verdict(by, trade, { pause: PAUSE }, arranged);
    // Seats have to count as AIs for `isAi`, or the analyst and the watch would slip past the
    // pause. The 6 below must match the number of callers here.
    expect([chat, terminal, outside, clicks(outside, "order"), analyst, watch].map((by) => held(by))).toEqual(
      Array(6).fill("ai_paused"),
    );
    // The pause is checked before the owner's general yes; in the other order, the owner's
    // arranged trade would go out.
    expect([held(OWNER, true), held(outside, true)]).toEqual(["ai_paused", "ai_paused"]);
    expect([held(OWNER), held(PROGRAM)]).toEqual(["yes", "yes"]);
  }
});

test("a lock holds new orders of AIs, not their closing, and not what was arranged", () => {
  // Trades and tools depend on `holdsOrders`; `locked` itself is read just for operations of the
  // window.
  const rules = { locked: true, holdsOrders: true };
  for (const by of [chat, terminal, outside, watch]) {
    expect(verdict(by, { do: "trade", opens: true }, rules)).toBe("ai_orders_held");
    expect(verdict(by, { do: "trade", opens: false }, rules)).toBe("yes");
    // For the terminal this also needs `terminalSends` on in the defaults, else the arranged order
    // would end in "terminal_arranged".
    expect(verdict(by, { do: "trade", opens: true }, rules, true)).toBe("yes");
  }
  expect(verdict(outside, call("preview_order"), rules)).toBe("ai_orders_held");
  expect(verdict(outside, call("preview_close_position"), rules)).toBe("yes");
  expect(verdict(guardian, call("guard_close_position"), rules)).toBe("yes");
});

describe("tools", () => {
  const task: LeftWork = { for: "terminal", prompt: "Buy one lot of gold" };
  // `by` is compared with the caller by `isOwn`. Another's work needs the permission "position",
  // whereas one's own needs what the tool itself asks for.
  const cancels = (by: string) => call("cancel_automation", undefined, { by, prompt: "BUY 0.01 XAUUSD" });
  // Work left to the team needs both "order" and "position", whatever permission the tool has.
  const opens = call("open_team_case", { for: "team", prompt: "XAUUSD: buy" });
  // Columns: title, caller, act, rules, expected. Several titles continue the row above, so keep
  // the order. With `terminalSends` off, `close_all_now` gives "terminal_prepares", but
  // `confirm_trade` gives "waits_in_slip", because its `accounts` is "none" and it is taken to
  // send what is already prepared.
  test.each<[string, Caller, Act, Partial<Rules>, string]>([
    ["the user, whatever is set", OWNER, call("add_journal_note"), perms({ journal: "never" }), "yes"],
    ["the program", PROGRAM, call("quick_order"), {}, "yes"],
    ["an outside AI that sends", outside, call("quick_order"), {}, "yes"],
    ["the terminal's AI that sends", terminal, call("close_all_now"), {}, "yes"],
    ["one that only prepares", terminal, call("close_all_now"), { terminalSends: false }, "terminal_prepares"],
    ["the same with its order", terminal, call("confirm_trade"), { terminalSends: false }, "waits_in_slip"],
    ["the chat that sends", chat, call("confirm_trade"), {}, "user_sends"],
    ["the chat's click on an order button", clicks(chat, "order"), call("quick_order"), {}, "yes"],
    ["a click elsewhere", clicks(outside), call("quick_order"), {}, "user_sends"],
    ["a forbidden write", outside, call("add_journal_note"), perms({ journal: "never" }), "permission_never"],
    ["one to ask about", outside, call("add_journal_note"), perms({ journal: "ask" }), "ask journal"],
    ["one that was asked about", clicks(chat, "journal"), call("add_journal_note"), perms({ journal: "ask" }), "yes"],
    ["one that waits for nobody", terminal, call("log_decision"), perms({ journal: "ask" }), "yes"],
    ["a task by the chat", chat, call("schedule_task", task), {}, "ask task"],
    ["a task that can't send yet", chat, call("schedule_task", task), { terminalSends: false }, "ask task"],
    ["a routine without a task", chat, call("save_routine"), {}, "yes"],
    ["a case that sends", outside, opens, {}, "yes"],
    ["one to ask about", chat, opens, perms({ order: "ask" }), "ask order"],
    ["a forbidden one", outside, opens, perms({ position: "never" }), "permission_never"],
    ["one by an AI that only prepares", terminal, opens, { terminalSends: false }, "terminal_prepares"],
    ["a case that its user sends", chat, call("open_team_case"), perms({ order: "never" }), "yes"],
    ["a task by another", outside, call("schedule_task", task), {}, "yes"],
    ["a cancel of another's plan", chat, cancels("user"), perms({ position: "ask" }), "ask position"],
    ["the same by a click", clicks(chat, "position"), cancels("user"), perms({ position: "ask" }), "yes"],
    ["a forbidden one", outside, cancels("chat"), perms({ position: "never" }), "permission_never"],
    ["one of its own", chat, cancels("chat"), perms({ position: "never" }), "yes"],
    ["a desk's own tool", analyst, call("submit_analysis"), {}, "yes"],
    ["any other", analyst, call("add_journal_note"), {}, "not_for_this_seat"],
    ["a sending one", watch, call("confirm_trade"), {}, "not_for_this_seat"],
    ["the user's decision", outside, call("execute_team_case"), {}, "user_sends_case"],
    ["the same by the program", PROGRAM, call("skip_watch_finding"), {}, "user_decides_finding"],
  ])("%s", (_, by, act, rules, expected) => expect(verdict(by, act, rules)).toBe(expected));

  test("what the user let an AI leave to others begins without a question, unless they have forbidden it since", () => {
    // `arranged` drops a question about the work left, but a refusal is returned before `arranged`
    // is looked at. So "ask" becomes a yes and "never" still refuses.
    const begins = (order: "ask" | "never") => verdict(chat, opens, perms({ order }), true);
    expect([begins("ask"), begins("never")]).toEqual(["yes", "permission_never"]);
    expect(verdict(chat, call("run_routine", task), {}, true)).toBe("yes");
  });
});

describe("the window", () => {
  // They need the modes view, guide, act and off, in this order, and each expected list below
  // follows it by position. "view" ranks 1 and "guide" 2, so an AI set to "view" may read the tree
  // but not highlight. `notify` needs "off" and passes before lock, mode and pause are checked.
  const OPS = ["ui_tree", "ui_highlight", "ui_click", "notify"];
  const mode = (set: "off" | "view" | "guide") => ({ control: { terminal: set, chat: set, mcp: set } });
  test.each<[string, Partial<Rules>, Caller, string[]]>([
    ["the user", { ...mode("off"), locked: true, pause: PAUSE }, OWNER, ["yes", "yes", "yes", "yes"]],
    ["an AI in the mode off", mode("off"), chat, ["control_mode", "control_mode", "control_mode", "yes"]],
    ["an AI that may look", mode("view"), outside, ["yes", "control_mode", "control_mode", "yes"]],
    ["an AI that may point", mode("guide"), terminal, ["yes", "yes", "control_mode", "yes"]],
    ["an AI that may act", {}, outside, ["yes", "yes", "yes", "yes"]],
    ["any AI while locked", { locked: true }, outside, ["window_locked", "window_locked", "window_locked", "yes"]],
    ["any AI while paused", { pause: PAUSE }, outside, ["yes", "yes", "control_paused", "yes"]],
  ])("%s", (_, rules, by, expected) => expect(OPS.map((op) => verdict(by, operate(op), rules))).toEqual(expected));

  test("each change follows its own permission", () => {
    const set = (patch: object, own: Partial<UiPermissions>) =>
      verdict(chat, operate("settings_set", patch), perms(own));
    expect(set({ theme: "dark" }, { look: "ask" })).toBe("ask look");
    // A key set to undefined is no change, so just "language" is needed and the forbidden look
    // doesn't matter.
    expect(set({ language: "en", theme: undefined }, { look: "never" })).toBe("yes");
    expect(set({ language: "en", theme: "dark" }, { look: "never" })).toBe("permission_never");
    // Both kinds are to be asked about, but one question is put: "look" stands first in the list.
    expect(set({ language: "en", close_sound: false }, { look: "ask", language: "ask" })).toBe("ask look");
    expect(set({ theme: "dark", notifications: false }, {})).toBe("ask silence");
    // A refusal goes before the question about silence; otherwise the user could be asked for
    // something they have forbidden.
    expect(set({ notifications: false }, { look: "never" })).toBe("permission_never");
    expect(set({ notifications: true }, {})).toBe("yes");
    expect(verdict(chat, operate("layout_set"), perms({ chart: "ask" }))).toBe("ask chart");
    const controls = (by: Caller) =>
      begin(by, () => controlPermissions({ ...PAPER_RULES, terminalSends: false, ...perms({ alert: "ask" }) }));
    // `terminalSends: false` closes "order" and "position" for the terminal alone, though both
    // permissions are "auto", as the outside client's result shows.
    expect(controls(terminal)).toMatchObject({ order: "never", position: "never", alert: "ask", chart: "auto" });
    expect(controls(outside)).toMatchObject({ order: "auto", opens: "auto", risk: "never" });
    // The first wish is caught by `wantsNoOrder`, the second by its limit of 20. No size is known
    // of a pressed control, so any such limit leads to a question. The later "yes" doesn't
    // withdraw the wish.
    for (const wish of ["Buy a bit of gold, but show me the order first!", "Buy gold, ask me above 20 dollars"]) {
      const careful = begin(chat, () => controlPermissions(PAPER_RULES), { said: [wish, "yes"] });
      // `order` stays "auto" because the user's words count just for a press that opens something
      // new.
      expect(careful).toMatchObject({ order: "auto", opens: "ask", position: "auto" });
    }
  });

  test("a refusal says what is set, what it takes and what is left", () => {
    const refusal = may({ by: outside }, operate("ui_click"), { ...PAPER_RULES, ...mode("view") });
    // Pins the whole sentence, with the setting's labels in both languages, so rewording either
    // one means changing this text.
    expect(toAi(refusal as Parameters<typeof toAi>[0])).toBe(
      'app control by AI is set to "Lihat saja" (in English "View only") for outside apps (Claude Desktop, Claude Code) (Settings > AI > Kendali aplikasi oleh AI, in English App control by AI); this needs "Kerjakan" (in English "Act"). You may read the screen and describe it, not point or act. Tell the user what to do themselves, or that they can change the setting.',
    );
  });
});

test("what is unknown is refused: an operation, a permission, a caller", () => {
  for (const by of [OWNER, PROGRAM, outside, watch]) {
    // Every plain object inherits "constructor", so a bare key lookup would find it. The operation
    // is checked before the caller, hence even the owner is refused.
    for (const op of ["ui_format_disk", "constructor"]) expect(verdict(by, operate(op))).toBe("unknown_operation");
  }
  const permissions = { ...PERMS_DEFAULT, chart: undefined } as unknown as UiPermissions;
  expect(verdict(outside, operate("layout_set"), { permissions })).toBe("permission_never");
  const nobody = { kind: "guest" } as unknown as Caller;
  // None of these acts is stopped by an earlier check, so they reach the last `switch`, whose
  // default refuses a kind of caller it doesn't list.
  for (const act of [call("get_positions"), operate("ui_tree"), { do: "trade", opens: false } as const]) {
    expect(verdict(nobody, act)).toBe("unknown_caller");
  }
});
