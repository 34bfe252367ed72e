import { failed } from "../../shared/result.ts";
import type { RiskLimits } from "../../shared/risk.ts";
import { type AccountView, mayBeReal } from "../../shared/status.ts";
import { armedText } from "../account/armed.ts";
import { alertsForTeam } from "../alerts/store.ts";
import { windowApi } from "../base/api.ts";
import { callTool } from "../base/data/call-tool.ts";
import { loosenedText, loosensFor } from "./looser-limits.ts";

export interface Loosened {
  key: string;
  label: string;
  /** Which limits, from what to what. */
  limits: string;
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
 * The accounts that new default limits would loosen, with the active one. None if their user needs no question: what they
 * have typed just now can't cost anything elsewhere, as no real account is among the others, and nothing there sends by
 * itself. With `isLeft` somebody else may have typed it.
 */
export async function loosenedAccounts(
  accounts: readonly AccountView[],
  active: string | undefined,
  before: RiskLimits,
  after: RiskLimits,
  isLeft: boolean,
): Promise<Loosened[]> {
  if (!loosensFor({}, before, after)) return [];
  const own = await Promise.all(accounts.map(({ key }) => windowApi.riskAccountGet(key)));
  const loosened = accounts.flatMap((account, at) => {
    const answer = own[at];
    const limits = loosenedText((answer.ok && answer.data?.override) || {}, before, after);
    return limits ? { ...account, limits } : [];
  });
  const isOther = ({ key }: Pick<Loosened, "key">) => key !== active;
  if (!isLeft && !loosened.some(isOther)) return [];
  const list = await callTool("list_automations", { kind: "conditional" }).catch(failed);
  const told = loosened.map(({ key, label, limits }) => {
    const armed = list.ok ? list.data.armed.find(({ account }) => account === key) : undefined;
    return { key, label, limits, armed: armedText({ ...armed }, alertsForTeam(key)) };
  });
  const costs = loosened.filter(isOther).some(mayBeReal) || told.filter(isOther).some(({ armed }) => armed);
  return isLeft || !list.ok || costs ? told : [];
}
