import { t } from "../../shared/i18n/t.ts";
import { useApp } from "../base/app-context.ts";
import type { ToolAnswer } from "../base/data/tools.ts";
import { useTool } from "../base/data/use-tool.ts";
import { problemLine } from "../base/errors.ts";
import { ErrorText } from "../base/widgets/error-text.tsx";

/** That the terminal may not trade: whatever would send, change or close something by itself can't do so then. */
export function blockText(limits: Pick<ToolAnswer<"get_trade_limits">, "ea_limits"> | undefined): string {
  const told = limits?.ea_limits;
  return !told || "error" in told || !told.why ? "" : t("Diblokir: {reason}", { reason: problemLine(told) });
}

/** The same of the account on the screen. */
export function TerminalBlock() {
  const { connected } = useApp();
  const text = blockText(useTool("get_trade_limits", undefined, 10_000, connected).data);
  return connected && text ? <ErrorText>{text}</ErrorText> : null;
}
