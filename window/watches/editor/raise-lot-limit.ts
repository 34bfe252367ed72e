import type { WindowApi } from "../../../shared/api.ts";
import type { IpcResult } from "../../../shared/result.ts";

type RiskApi = Pick<WindowApi, "riskAccountGet" | "riskAccountSave" | "riskGet" | "riskSave">;

/** Raises the limit where it comes from: the account's own if it has one, else that of all accounts without one. */
export async function raiseLotLimit(api: RiskApi, account: string | null, lot: number): Promise<IpcResult> {
  if (account) {
    const own = await api.riskAccountGet(account);
    // If the own limits can't be read, raising the default ones might change every account but this one.
    if (!own.ok) return own;
    const override = own.data?.override;
    if (override?.max_lot_per_order !== undefined) {
      return api.riskAccountSave(account, { ...override, max_lot_per_order: lot });
    }
  }
  const usual = await api.riskGet();
  return usual.ok && usual.data ? api.riskSave({ ...usual.data, max_lot_per_order: lot }) : usual;
}
