import { refuse } from "../../../shared/refusals/refusals.ts";
import { failed } from "../../../shared/result.ts";
import { windowApi } from "../api.ts";
import { noteLastingDeed } from "../state/lasting-deed.ts";
import { asSameActor } from "./actor.ts";
import { refreshTool } from "./questions.ts";
import { setOff, setOffBy, setOffUnsent } from "./set-off.ts";
import { type ToolName, type ToolThat, typedCalls } from "./tools.ts";

/** After a run of orders, what they changed is read once, this long after the last. */
const REST_MS = 100;

type Changed = readonly ToolThat<{ does: "reads" }>[];

const TRADING: Changed = [
  "get_account_summary",
  "get_positions",
  "get_pending_orders",
  "get_risk_budget",
  "get_trade_limits",
  "list_auto_stops",
  "list_grids",
];

/** The answers that a call of each tool makes outdated. Every tool that sends must be here; one that writes may be. */
const CHANGES: Record<ToolThat<{ does: "sends" }>, Changed> & Partial<Record<ToolName, Changed>> = {
  confirm_trade: TRADING,
  quick_order: TRADING,
  close_all_now: TRADING,
  place_bracket_order: TRADING,
  set_conditional_order: ["list_automations"],
  pause_trading: ["list_automations"],
  resume_trading: ["list_automations"],
  guard_move_stop: TRADING,
  guard_close_position: TRADING,
  execute_team_case: TRADING,
  cancel_team_case: TRADING,
  set_alert: ["list_alerts"],
  update_alert: ["list_alerts"],
  pause_alert: ["list_alerts"],
  delete_alert: ["list_alerts"],
  update_task: ["list_automations", "list_routines"],
  cancel_automation: ["list_automations", "list_routines"],
  save_trade_plan: ["get_trade_plans"],
  save_routine: ["list_routines", "list_automations"],
  run_routine: ["list_routines", "list_automations"],
  delete_routine: ["list_routines", "list_automations"],
  add_journal_note: ["get_journal"],
  delete_journal_note: ["get_journal"],
  save_chart_script: ["list_chart_scripts"],
  delete_chart_script: ["list_chart_scripts"],
};

const outdated = new Set<ToolName>();
let underWay = 0;
let rest: ReturnType<typeof setTimeout> | undefined;

function readOutdated(): void {
  for (const name of outdated) refreshTool(name);
  outdated.clear();
}

/** An answer is still to come for something that was sent or written. */
export const isWriting = (): boolean => underWay > 0;

const send = (name: ToolName, args: Record<string, unknown>) =>
  asSameActor(async (actor) => {
    if (!actor) return windowApi.tool(name, args);
    if (CHANGES[name] === TRADING && setOffBy(actor)?.isOver) return failed(refuse("click_too_old"));
    const answer = windowApi.tool(name, args, actor);
    if (CHANGES[name] === TRADING) setOff(answer);
    // What was checked is sent next, if at all.
    else if (name.startsWith("preview_")) setOffUnsent(answer);
    return answer;
  });

/** Runs a tool once: never again by itself, and never from a cache. Rejects only when the channel fails. */
export const callTool = typedCalls(async (name, args) => {
  const changed = CHANGES[name];
  if (!changed) return send(name, args);
  if (changed === TRADING) noteLastingDeed("order");
  underWay += 1;
  clearTimeout(rest);
  try {
    return await send(name, args);
  } finally {
    // Also after a failure: an order without an answer may have gone through.
    for (const read of changed) outdated.add(read);
    underWay -= 1;
    if (underWay === 0) rest = setTimeout(readOutdated, REST_MS);
  }
});
