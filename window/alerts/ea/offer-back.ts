import { t } from "../../../shared/i18n/t.ts";
import { callTool } from "../../base/data/call-tool.ts";
import type { ToolAnswer } from "../../base/data/tools.ts";
import { aiConfirm } from "../../base/widgets/ai-marks.ts";
import { offerTakeBack } from "../../base/widgets/take-back.tsx";
import { takeBackCopies } from "./copies.ts";

type EaAlert = Extract<ToolAnswer<"list_alerts">, readonly unknown[]>[number];

/** For one that was deleted from its expert, which sets it anew. One that has fired was done with. */
export function offerEaAlertBack(alert: EaAlert, account: string | undefined): void {
  const { kind, threshold: value, symbol, state } = alert;
  if (state !== "active") return;
  const back = async () => {
    const set = await callTool("set_alert", { kind, value, symbol: symbol || undefined, account });
    if (!set.ok) throw new Error(set.error);
    if ("threshold" in set.data) await takeBackCopies(account, [set.data]);
  };
  offerTakeBack({ text: t("Alert dihapus."), back, ai: aiConfirm("alert") });
}
