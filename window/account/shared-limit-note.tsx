import { useEffect, useState } from "react";
import { t } from "../../shared/i18n/t.ts";
import type { RiskOverride } from "../../shared/risk.ts";
import { windowApi } from "../base/api.ts";
import { useApp } from "../base/app-context.ts";

/** Stands beside a button that changes this limit, and says so if that changes it for other accounts as well. */
export function SharedLimitNote({ limit }: { limit: keyof RiskOverride }) {
  const { accounts, active } = useApp();
  const account = accounts.length > 1 ? active?.key : undefined;
  const [sharing, setSharing] = useState<string>();
  useEffect(() => {
    if (account === undefined) return;
    void windowApi.riskAccountGet(account).then((answer) => {
      if (answer.ok && answer.data) setSharing(Object.hasOwn(answer.data.override, limit) ? undefined : account);
    });
  }, [account, limit]);
  if (account === undefined || sharing !== account) return null;
  return <>{t("Bila batas ini diubah, akun lain ikut berubah, kecuali yang mengatur batas ini sendiri.")}</>;
}
