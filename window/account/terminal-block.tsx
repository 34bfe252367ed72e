import { type Phrase, t } from "../../shared/i18n/t.ts";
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

/** The same of the account on the screen. It names what is blocked: it may come right after a press, and isn't about that. */
export function TerminalBlock() {
  const { connected } = useApp();
  const limits = useTool("get_trade_limits", undefined, 10_000, connected).data;
  const text = blockText(limits, "Otomasi sedang terhenti: {reason}");
  return connected && text ? <ErrorText>{text}</ErrorText> : null;
}
