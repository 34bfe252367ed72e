import { t } from "../../shared/i18n/t.ts";
import { useApp } from "../base/app-context.ts";
import { useTool } from "../base/data/use-tool.ts";
import { problemLine } from "../base/errors.ts";
import { ErrorText } from "../base/widgets/error-text.tsx";

/** That the terminal may not trade: whatever would send, change or close something by itself can't do so then. */
export function TerminalBlock() {
  const { connected } = useApp();
  const limits = useTool("get_trade_limits", undefined, 10_000, connected).data?.ea_limits;
  if (!connected || !limits || "error" in limits || !limits.why) return null;
  return <ErrorText>{t("Diblokir: {reason}", { reason: problemLine(limits) })}</ErrorText>;
}
