import { type Phrase, t } from "../../shared/i18n/t.ts";
import { because, toUser } from "../../shared/refusals/refusals.ts";
import { useApp } from "../base/app-context.ts";
import type { ToolAnswer } from "../base/data/tools.ts";
import { useTool } from "../base/data/use-tool.ts";
import { problemLine } from "../base/errors.ts";
import { ErrorText } from "../base/widgets/error-text.tsx";

/** That the terminal may not trade: whatever would send, change or close something by itself can't do so then. */
export function blockText(
  limits: Pick<ToolAnswer<"get_trade_limits">, "ea_limits"> | undefined,
  text: Phrase & `${string}{reason}` = "Diblokir: {reason}",
): string {
  const told = limits?.ea_limits;
  return !told || "error" in told || !told.why ? "" : t(text, { reason: problemLine(told) });
}

/** The same beside an order, or before its user's first one. It is asked often: they are about to solve it in MT5. */
export function useTradingBlock(account?: string, enabled = true): string {
  const { data } = useTool("get_trade_limits", { account }, 2000, enabled);
  const told = data?.ea_limits;
  return !enabled || !told || "error" in told || !told.why
    ? ""
    : toUser(because("trading_blocked_now", { why: told.why }));
}

/** The same of the account on the screen. It names what is blocked: it may come right after a press, and isn't about that. */
export function TerminalBlock() {
  const { connected } = useApp();
  const limits = useTool("get_trade_limits", undefined, 10_000, connected).data;
  const text = blockText(limits, "Otomasi sedang terhenti: {reason}");
  return connected && text ? <ErrorText>{text}</ErrorText> : null;
}
