import type { WindowApi } from "../../shared/api.ts";
import type { IpcResult } from "../../shared/result.ts";
import type { RiskLimits, RiskOverride } from "../../shared/risk.ts";

type RiskApi = Pick<WindowApi, "riskAccountGet" | "riskAccountSave" | "riskGet" | "riskSave">;

/** Changes the limit where it comes from: the account's own if it has one, else that of all accounts without one. */
export async function changeLimit<Limit extends keyof RiskOverride>(
  api: RiskApi,
  account: string | null | undefined,
  limit: Limit,
  changed: (now: RiskLimits[Limit]) => RiskLimits[Limit],
): Promise<IpcResult> {
  if (account) {
    const own = await api.riskAccountGet(account);
    // If the own limits can't be read, changing the default ones might change every account but this one.
    if (!own.ok) return own;
    const override: RiskOverride = own.data?.override ?? {};
    const now: RiskLimits[Limit] | undefined = override[limit];
    if (now !== undefined) return api.riskAccountSave(account, { ...override, [limit]: changed(now) });
  }
  const usual = await api.riskGet();
  return usual.ok && usual.data ? api.riskSave({ ...usual.data, [limit]: changed(usual.data[limit]) }) : usual;
}
