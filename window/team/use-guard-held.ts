import { t } from "../../shared/i18n/t.ts";
import { useApp } from "../base/app-context.ts";

/** Why nobody watches over the team's open positions now, which stay with their stops. */
export function useGuardHeld(): string | undefined {
  const { status, mode, connected } = useApp();
  if (!connected) return t("MT5 terputus");
  if (status?.aiPause) return t("Order AI dijeda");
  return mode === "LIVE" ? undefined : t("Mode simulasi");
}
