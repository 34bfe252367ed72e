import { useEffect, useState } from "react";
import type { AccountRisk } from "../../shared/risk.ts";
import { windowApi } from "../base/api.ts";
import { useApp } from "../base/app-context.ts";
import { useSettings } from "./use-settings.ts";

/** The active account's limits, also while its terminal is away. */
export function useAccountRisk(): AccountRisk | undefined {
  const { active } = useApp();
  const { limitSaves } = useSettings();
  const [read, setRead] = useState<{ account: string; risk: AccountRisk }>();
  const account = active?.key;
  // biome-ignore lint/correctness/useExhaustiveDependencies: read again after each save of limits
  useEffect(() => {
    if (!account) return;
    void windowApi.riskAccountGet(account).then((answer) => {
      if (answer.ok && answer.data) setRead({ account, risk: answer.data });
    });
  }, [account, limitSaves]);
  return read?.account === account ? read?.risk : undefined;
}
