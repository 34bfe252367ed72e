import type { WindowApi } from "../../shared/api.ts";
import type { IpcResult } from "../../shared/result.ts";
import type { RiskLimits, RiskOverride } from "../../shared/risk.ts";

type RiskApi = Pick<WindowApi, "riskAccountGet" | "riskAccountSave" | "riskGet" | "riskSave">;

/**
 * Changes the limit for this account alone: what is loosened to try something on one, such as a demo, must not loosen the
 * others, nor those that connect later. Without an account it is the default one.
 */
export async function changeLimit<Limit extends keyof RiskOverride>(
  api: RiskApi,
  account: string | null | undefined,
  limit: Limit,
  changed: (now: RiskLimits[Limit]) => RiskLimits[Limit],
): Promise<IpcResult> {
  if (account) {
    const own = await api.riskAccountGet(account);
    if (!own.ok || !own.data) return own;
    const { override, effective } = own.data;
    return api.riskAccountSave(account, { ...override, [limit]: changed(effective[limit]) });
  }
  const usual = await api.riskGet();
  return usual.ok && usual.data ? api.riskSave({ ...usual.data, [limit]: changed(usual.data[limit]) }) : usual;
}
