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

/** The labels of the other accounts that have one of these limits of their own, also where that is none at all. */
export async function keptElsewhere(
  accounts: readonly AccountView[],
  active: string | undefined,
  isNew: (limit: keyof RiskLimits) => boolean,
): Promise<string> {
  const others = accounts.filter(({ key }) => key !== active);
  const own = await Promise.all(others.map(({ key }) => windowApi.riskAccountGet(key)));
  const keeps = (answer: (typeof own)[number]) =>
    answer.ok && (Object.keys(answer.data?.override ?? {}) as (keyof RiskLimits)[]).some(isNew);
  return others.flatMap(({ label }, at) => (keeps(own[at]) ? label : [])).join(", ");
}

/**
 * The accounts that new default limits would loosen, with the active one: another may be that before its user has answered.
 * None if that can't cost anything elsewhere: no real account is among the others, and nothing there sends by itself.
 */
export async function loosenedElsewhere(
  accounts: readonly AccountView[],
  active: string | undefined,
  before: RiskLimits,
  after: RiskLimits,
): Promise<Loosened[]> {
  if (!loosensFor({}, before, after)) return [];
  const own = await Promise.all(accounts.map(({ key }) => windowApi.riskAccountGet(key)));
  const loosened = accounts.filter((_, at) => {
    const answer = own[at];
    return loosensFor((answer.ok && answer.data?.override) || {}, before, after);
  });
  const isOther = ({ key }: Pick<Loosened, "key">) => key !== active;
  if (!loosened.some(isOther)) return [];
  const list = await callTool("list_automations", { kind: "conditional" }).catch(failed);
  const told = loosened.map(({ key, label }) => {
    const armed = list.ok ? list.data.armed.find(({ account }) => account === key) : undefined;
    return { key, label, armed: armedText({ ...armed }, alertsForTeam(key)) };
  });
  const costs = loosened.filter(isOther).some(mayBeReal) || told.filter(isOther).some(({ armed }) => armed);
  return !list.ok || costs ? told : [];
}
