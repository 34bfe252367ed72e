import { askedSize } from "../../shared/asked-size.ts";
import { stillWanted, wantsNoOrder } from "../../shared/no-order.ts";
import { because, Refusal } from "../../shared/refusals/refusals.ts";
import type { Reason } from "../../shared/refusals/wording.ts";
import {
  UI_PERMISSION_KINDS,
  type UiControl,
  type UiPermission,
  type UiPermissionKind,
  type UiPermissions,
  type UiSource,
} from "../../shared/settings.ts";
import type { AiPause } from "../../shared/status.ts";
import { roleTools, teamCaller } from "../team/roles.ts";
import type { AnyTool, EndedWork, LeftWork } from "../tools/tool.ts";
import { WATCH_TOOLS } from "../watch/seat.ts";
import { type Call, type Caller, isAi, isOwn, type SeatName, type Thread, talkOf, theCall, turnOf } from "./call.ts";
import { operationOf } from "./operations.ts";

/** What somebody wants to do. */
export type Act =
  | { do: "call a tool"; tool: AnyTool; leaves?: LeftWork; ends?: EndedWork; needs?: readonly Need[] }
  /** Prepare an order or send it; `opens` tells of a new one, and of a change that risks more. */
  | { do: "trade"; opens: boolean }
  /** `atOnce`: in the call that has prepared it, so that nobody could read it and no slip asks for it; `opens`: a new one. */
  | { do: "send an order"; preparedBy: Caller; atOnce?: boolean; opens?: boolean }
  /** Ask for an operation of the window or the desktop; `scheduled` while it would be the first of a scheduled task. */
  | { do: "operate"; op: string; patch?: object; scheduled?: boolean }
  /** Use a control of the window that has this kind; `opens`: one that may send a new order. */
  | { do: "press"; kind: UiPermissionKind; opens?: boolean }
  | { do: "lift the pause" }
  | { do: "switch a watch on" }
  | { do: "change a running watch"; watch: string }
  /** Change or delete a drawing or script on which an alert hangs that opens a team case. */
  | { do: "change what opens a case"; kind: "drawings" | "scripts"; id: number };

/** What decides besides the caller: the user's settings, and how things stand. */
export interface Rules {
  /** The pause of trading by AI, while there is one. */
  pause: AiPause | undefined;
  /**
   * The talk (`talkOf`) in which an AI alone has asked for that pause, and for which message of its user (`turnOf`). Nobody's
   * after a restart of the program.
   */
  pausedIn?: { talk?: string; turn?: number };
  /** Orders of the AI in the terminal go out without their user's click. */
  terminalSends: boolean;
  /** The PIN lock holds the window. */
  locked: boolean;
  /** The PIN lock holds new orders of AIs as well, and what else raises the risk. */
  holdsOrders: boolean;
  /** How far each AI may go in the window. */
  control: Record<UiSource, UiControl>;
  permissions: UiPermissions;
}

/**
 * What the user can be asked. Seven of these can't be allowed once for all. "task": the user approves the exact words
 * that an AI is told. "silence": without notices the user doesn't hear of a stop loss that was hit. "declined": they have
 * just said no to the like of it. "locked": they have locked what it would change. "made": it would delete what they may
 * have made themselves. "paused": they have paused what would run again. "put_back": they have put back what an AI had
 * changed or cancelled before.
 */
export type Question = UiPermissionKind | "task" | "silence" | "declined" | AlwaysAsked | "paused" | "put_back";

type AlwaysAsked = "locked" | "made";

/** What an AI needs for a change: a permission, or its user's yes to this very one, whatever they let AIs do unasked. */
export type Need = UiPermissionKind | AlwaysAsked;

const isAlwaysAsked = (need: Need): need is AlwaysAsked => need === "locked" || need === "made";

/** What `may` answers; a reason means no. */
type Verdict = "yes" | { ask: Question } | Reason;

type Ai = Extract<Caller, { kind: "ai" }>;

type Doer = Pick<Call, "by" | "arranged" | "thread" | "press" | "said">;

/** The one place that decides who may do what. It refuses every caller and every act that it doesn't know. */
export function may(call: Doer, act: Act, rules: Rules): Verdict {
  const { by, arranged } = call;
  if (act.do === "operate" && !operationOf(act.op)) return because("unknown_operation", { op: act.op });
  // The pause also holds what was arranged beforehand, as nobody looks when it goes out. A user's press is never held.
  if (act.do === "trade" && rules.pause && (arranged || isAi(by))) return because("ai_paused", rules.pause);
  if (by.kind === "owner") return "yes";
  const thread = call.press?.thread ?? call.thread;
  const stopped = thread?.stoppedTask?.();
  if (stopped !== undefined && mayTrade(act)) return because("task_stopped", { number: stopped });
  if (mayOpen(act) && thread?.overslept?.()) return because("slept_since_asked");
  const alone = usersAlone(call, act, rules);
  if (alone) return alone;
  switch (by.kind) {
    case "program":
      return "yes";
    case "seat":
      return maySeat(by.seat, arranged, act, rules);
    case "ai":
      return asTaskSays(thread, by, act, asSaid(call, act, mayAi(by, arranged, act, rules)));
    default:
      return because("unknown_caller");
  }
}

/** Who has just written "show me the order first" is asked before an AI presses what opens one, whatever AIs may press unasked. */
function asSaid({ said = [] }: Doer, act: Act, verdict: Verdict): Verdict {
  if (verdict !== "yes" || act.do !== "press" || !act.opens) return verdict;
  const wanted = stillWanted(said).join("\n");
  // No size is known of what it presses.
  return wantsNoOrder(wanted) || askedSize(wanted)?.asksAbove ? { ask: act.kind } : verdict;
}

/**
 * A scheduled task that wants no new order, or none without its user, leaves them to that user, as if its AI could only prepare
 * them. Closing and protecting stay free.
 */
function asTaskSays(thread: Thread | undefined, { click }: Ai, act: Act, verdict: Verdict): Verdict {
  const held = isRefusal(verdict) || click?.asked || !sendsNew(act) ? undefined : thread?.orderlessTask?.();
  if (held === undefined) return verdict;
  if (act.do === "press") return { ask: act.kind };
  return because(act.do === "send an order" && !act.atOnce ? "waits_in_slip" : "terminal_prepares", { held });
}

/** Whether it sends a new order, or leaves to others what may end in one. */
function sendsNew(act: Act): boolean {
  if (act.do === "press" || act.do === "send an order") return act.opens === true;
  if (act.do !== "call a tool") return false;
  const { tool, leaves } = act;
  return (tool.does === "sends" && tool.opensRisk) || (leaves !== undefined && !wantsNoOrder(leaves.prompt));
}

/** Whether it sends or prepares an order, a close or a change, or leaves to others what may end in one. */
const mayTrade = (act: Act): boolean =>
  act.do === "trade" || (act.do === "call a tool" && (act.tool.does === "sends" || act.leaves !== undefined));

/** Whether it makes or prepares a new order, or leaves to others what may end in one. */
const mayOpen = (act: Act): boolean => opensNew(act) || (act.do === "call a tool" && act.leaves !== undefined);

/** What is the user's own decision, and nobody else's. */
function usersAlone(call: Doer, act: Act, rules: Rules): Reason | undefined {
  switch (act.do) {
    case "call a tool":
      return act.tool.onlyUser;
    // Another caller who has learned the token has neither read the order nor been told to send it.
    case "send an order":
      return isSame(call.by, act.preparedBy) ? undefined : because("prepared_by_another");
    case "lift the pause":
      return mayNotLift(call, rules);
    // A watch that is on trades without asking.
    case "switch a watch on":
      return because("user_starts_watch");
    case "change a running watch":
      return because("user_changes_running_watch", { watch: act.watch });
    case "change what opens a case":
      return because("user_changes_case_trigger", { kind: act.kind, id: act.id });
    default:
      return undefined;
  }
}

/**
 * An AI that stopped trading because something was wrong isn't overruled by another that only wants to go on, whatever name
 * that one has. Nor does an AI lift its own pause once its user has written to it again: they may have asked for it.
 */
function mayNotLift(call: Doer, { pause, pausedIn }: Rules): Reason | undefined {
  if (!pause || (pausedIn?.talk && pausedIn.talk === talkOf(call) && pausedIn.turn === turnOf(call))) return undefined;
  return pause.by === "user" ? because("user_lifts_pause") : because("another_lifts_pause", { ais: pause.ais ?? [] });
}

/** Whether both are the same caller. What an AI's click has prepared, only a click of that AI sends. */
export function isSame(a: Caller, b: Caller): boolean {
  if (a.kind === "ai" && b.kind === "ai") {
    return a.client === b.client && a.session === b.session && !a.click === !b.click;
  }
  return a.kind === b.kind && (a.kind !== "seat" || b.kind !== "seat" || a.seat === b.seat);
}

/** An AI's seat may call only its own few tools. The rest is done in its name by the desk, which runs its plan. */
function maySeat(seat: SeatName, arranged: true | undefined, act: Act, rules: Rules): Verdict {
  if (opensNew(act) && rules.holdsOrders && !arranged) return because("ai_orders_held");
  if (act.do !== "call a tool") return "yes";
  const role = teamCaller(seat)?.role;
  const own = role ? roleTools(role) : seat.startsWith("watch:") ? WATCH_TOOLS : [];
  return own.includes(act.tool.name) ? "yes" : because("not_for_this_seat", { tool: act.tool.name });
}

const opensNew = (act: Act): boolean =>
  act.do === "trade" ? act.opens : act.do === "call a tool" && "opensRisk" in act.tool && act.tool.opensRisk;

/** An AI of the user: in the chat, in the terminal, or an outside client. */
function mayAi(by: Ai, arranged: true | undefined, act: Act, rules: Rules): Verdict {
  if (opensNew(act) && rules.holdsOrders && !arranged) return because("ai_orders_held");
  switch (act.do) {
    case "call a tool":
      return mayCall(by, arranged, act, rules);
    // An order that the AI arranged was allowed then. Only the terminal's AI may have lost the right to send since.
    case "trade":
      return arranged && by.client === "terminal" && !rules.terminalSends ? because("terminal_arranged") : "yes";
    case "send an order":
      return (arranged ? undefined : sendsNothing(by, rules, !act.atOnce)) ?? "yes";
    case "operate":
      return mayOperate(by, act, rules);
    case "press":
      return mayPress(by, act.kind, rules);
    default:
      return "yes";
  }
}

/**
 * Why this AI may not send orders now. The chat's only prepares them, the terminal's sends them if the user's settings
 * say so, and an outside client may send them. By a click, each may send what the user's permissions allow.
 */
function sendsNothing({ client, click }: Ai, { terminalSends }: Rules, prepared: boolean): Reason | undefined {
  if (client === "terminal" && !terminalSends) return because(prepared ? "waits_in_slip" : "terminal_prepares");
  const sends = click ? isOrderKind(click.granted) : client !== "chat";
  return sends ? undefined : because("user_sends");
}

const isOrderKind = (kind: string | undefined): boolean => kind === "order" || kind === "position";

function mayCall(by: Ai, arranged: true | undefined, act: Act & { do: "call a tool" }, rules: Rules): Verdict {
  const { tool, leaves, ends } = act;
  if (tool.does === "sends") return sendsNothing(by, rules, tool.accounts === "none") ?? "yes";
  if (tool.does !== "writes") return "yes";
  const leaving = leaves ? mayLeave(by, leaves, rules) : "yes";
  if (isRefusal(leaving)) return leaving;
  // An AI may always take back what it has set up itself. Another's it cancels as by the button in the window.
  const cancels = ends !== undefined && !isOwn(ends.by, by);
  const needs = act.needs ?? (tool.permission === "none" ? [] : [tool.permission]);
  const verdict = cancels ? mayPress(by, "position", rules) : permitted(needs, rules);
  if (isRefusal(verdict)) return verdict;
  // That was their word on this very work, for whichever AI, and whatever they let AIs do unasked.
  if (ends?.decided && !by.click?.asked) return { ask: ends.decided };
  // The user was asked when it was arranged, and nobody is there now.
  if (leaving !== "yes" && !arranged) return leaving;
  // The user has already been asked about the control that was clicked.
  const asked = verdict !== "yes" && (tool.neverAsks || by.click?.granted === verdict.ask);
  return asked ? "yes" : verdict;
}

/** Whether this AI may leave work to others that may end in orders, now or once the user has changed a setting. */
function mayLeave(by: Ai, { for: whose }: LeftWork, rules: Rules): Verdict {
  if (whose === "terminal") {
    // The chat's AI may not send orders, so the user is asked before it gives a task to a terminal's AI that may.
    return by.client === "chat" && rules.permissions.terminalInput !== "auto" ? { ask: "task" } : "yes";
  }
  if (by.client === "terminal" && !rules.terminalSends) return because("terminal_prepares");
  // The team opens positions and looks after them, without anybody's press.
  return permitted(["order", "position"], rules);
}

const RANK: Record<UiControl, number> = { off: 0, view: 1, guide: 2, act: 3 };

function mayOperate({ client }: Ai, { op, patch = {}, scheduled }: Act & { do: "operate" }, rules: Rules): Verdict {
  const { needs, kind } = operationOf(op)!;
  if (needs === "off") return "yes";
  if (rules.locked) return because("window_locked");
  const mode = rules.control[client];
  if (RANK[mode] < RANK[needs]) return because("control_mode", { client, mode, need: needs });
  if (needs !== "act") return "yes";
  if (rules.pause) return because("control_paused");
  const kinds = op === "settings_set" ? settingKinds(patch) : kind ? [kind] : [];
  const verdict = permitted(scheduled ? ["scheduled", ...kinds] : kinds, rules);
  return isRefusal(verdict) || !silences(patch) ? verdict : { ask: "silence" };
}

const silences = ({ notifications }: { notifications?: unknown }): boolean => notifications === false;

/** The permissions that these settings take. Only the first is asked about: nobody overlooks a new language. */
function settingKinds({ language, ...looks }: { language?: unknown }): UiPermissionKind[] {
  if (!language) return ["look"];
  return Object.values(looks).some((value) => value !== undefined && value !== null)
    ? ["look", "language"]
    : ["language"];
}

function mayPress({ client }: Ai, kind: UiPermissionKind, rules: Rules): Verdict {
  if (isOrderKind(kind) && client === "terminal" && !rules.terminalSends) return because("permission_never", { kind });
  return permitted([kind], rules);
}

/** What the user's permissions say about these needs. If several are to be asked about, only the first one is. */
function permitted(needs: readonly Need[], { permissions }: Rules): Verdict {
  const kinds = needs.filter((need) => !isAlwaysAsked(need));
  const never = kinds.find((kind) => permissions[kind] !== "auto" && permissions[kind] !== "ask");
  if (never) return because("permission_never", { kind: never });
  const ask = needs.find((need) => isAlwaysAsked(need) || permissions[need] === "ask");
  return ask ? { ask } : "yes";
}

const isRefusal = (verdict: Verdict): verdict is Reason => typeof verdict === "object" && "code" in verdict;

/** Why the present caller may not do this, if it may not. */
export function whyNot(act: Act, rules: Rules): Reason | undefined {
  const verdict = may(theCall(), act, rules);
  return isRefusal(verdict) ? verdict : undefined;
}

/** Fails when the present caller may not do this. Answers what its user must be asked first, if anything. */
export function permit(act: Act, rules: Rules): Question | undefined {
  const verdict = may(theCall(), act, rules);
  if (isRefusal(verdict)) throw new Refusal([verdict]);
  return verdict === "yes" ? undefined : verdict.ask;
}

/**
 * What the present caller may do with each kind of control, and with what opens a position. Only the window knows which control
 * is used.
 */
export function controlPermissions(rules: Rules): Record<UiPermissionKind | "opens", UiPermission> {
  const call = theCall();
  const permission = (kind: UiPermissionKind, opens?: boolean): UiPermission => {
    const verdict = may(call, { do: "press", kind, opens }, rules);
    return verdict === "yes" ? "auto" : isRefusal(verdict) ? "never" : "ask";
  };
  const all = UI_PERMISSION_KINDS.map((kind) => [kind, permission(kind)]);
  return { ...(Object.fromEntries(all) as Record<UiPermissionKind, UiPermission>), opens: permission("order", true) };
}
