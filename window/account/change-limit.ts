import type { WindowApi } from "../../shared/api.ts";
import type { IpcResult } from "../../shared/result.ts";
import type { RiskLimits, RiskOverride } from "../../shared/risk.ts";

type RiskApi = Pick<WindowApi, "riskAccountGet" | "riskAccountSave" | "riskGet" | "riskSave">;

/**
 * Changes the limit where it comes from: the account's own if it has one, else that of all accounts without one. `alone`: for
 * this account in any case, where its card shows that limit. What is loosened to try something on a demo must not loosen the
 * others, nor those that connect later.
 */
export async function changeLimit<Limit extends keyof RiskOverride>(
  api: RiskApi,
  account: string | null | undefined,
  limit: Limit,
  changed: (now: RiskLimits[Limit]) => RiskLimits[Limit],
  alone = false,
): Promise<IpcResult> {
  if (account) {
    const own = await api.riskAccountGet(account);
    // If the own limits can't be read, changing the default ones might change every account but this one.
    if (!own.ok || !own.data) return own;
    const { override, effective } = own.data;
    if (alone || Object.hasOwn(override, limit)) {
      return api.riskAccountSave(account, { ...override, [limit]: changed(effective[limit]) });
    }
  }
  const usual = await api.riskGet();
  return usual.ok && usual.data ? api.riskSave({ ...usual.data, [limit]: changed(usual.data[limit]) }) : usual;
}
