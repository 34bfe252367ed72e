import { failed } from "../../shared/result.ts";
import type { RiskLimits } from "../../shared/risk.ts";
import { type AccountView, mayBeReal } from "../../shared/status.ts";
import { armedText } from "../account/armed.ts";
import { alertsForTeam } from "../alerts/store.ts";
import { windowApi } from "../base/api.ts";
import { callTool } from "../base/data/call-tool.ts";
import { loosensFor } from "./looser-limits.ts";

export interface Loosened {
  key: string;
  label: string;
  /** What is set up there and sends by itself; empty if nothing is. */
  armed: string;
}

/**
 * Of these accounts, those that new default limits would loosen. None if that can't cost anything: no real account is
 * among them, and nothing there sends by itself.
 */
export async function loosenedElsewhere(
  others: readonly AccountView[],
  before: RiskLimits,
  after: RiskLimits,
): Promise<Loosened[]> {
  if (!loosensFor({}, before, after)) return [];
  const own = await Promise.all(others.map(({ key }) => windowApi.riskAccountGet(key)));
  const loosened = others.filter((_, at) => {
    const answer = own[at];
    return loosensFor((answer.ok && answer.data?.override) || {}, before, after);
  });
  if (loosened.length === 0) return [];
  const list = await callTool("list_automations", { kind: "conditional" }).catch(failed);
  const told = loosened.map(({ key, label }) => {
    const armed = list.ok ? list.data.armed.find(({ account }) => account === key) : undefined;
    return { key, label, armed: armedText({ ...armed }, alertsForTeam(key)) };
  });
  return !list.ok || loosened.some(mayBeReal) || told.some(({ armed }) => armed) ? told : [];
}
