/*
 * Warns that a symbol isn't among the allowed ones and lets the user add it. Whether to show is
 * read from the symbol list; the button asks for the risk PIN, changes the limit and then
 * refreshes the limits, which is what makes the note disappear.
 */
import { useState } from "react";
import { t } from "../../shared/i18n/t.ts";
import { changeLimit } from "../account/change-limit.ts";
import { SharedLimitNote } from "../account/shared-limit-note.tsx";
import { windowApi } from "../base/api.ts";
import { useAccountKey } from "../base/state/account-key.ts";
import { aiConfirm } from "../base/widgets/ai-marks.ts";
import { Button } from "../base/widgets/button.tsx";
import { ErrorText } from "../base/widgets/error-text.tsx";
import { requireRiskPin } from "../pin/state.ts";
import { useSymbolList } from "./use-symbols.ts";
import "./allow-symbol.css";

interface NoteProps {
  symbol: string;
  /** The broker's name of it, once that is known. */
  brokerSymbol?: string;
  onAllowed?: () => void;
}

/** Says that orders on this symbol will be refused, for as long as they are, and offers to allow it. */
export function SymbolNotAllowedNote({ symbol, brokerSymbol, onAllowed }: NoteProps) {
  const { isAllowed, refreshLimits } = useSymbolList();
  const account = useAccountKey();
  const [saving, setSaving] = useState(false);
  // Kept with its symbol, so that an error about one symbol doesn't show once the note is about
  // another.
  const [problem, setProblem] = useState<{ symbol: string; text: string }>();
  // Must stay below the hooks, since React needs the same hooks in each render.
  if (isAllowed(symbol, brokerSymbol)) return null;

  const allow = async () => {
    if (!(await requireRiskPin())) return;
    setSaving(true);
    // Works on the list handed in as `now`, and the Set keeps a symbol that is already there from
    // being entered twice.
    const saved = await changeLimit(windowApi, account, "allowed_symbols", (now) => [...new Set([...now, symbol])]);
    setSaving(false);
    setProblem(saved.ok ? undefined : { symbol, text: saved.error });
    refreshLimits();
    if (saved.ok) onAllowed?.();
  };
  return (
    <div className="allow-symbol" role="status">
      <p>
        <b>{t("{symbol} belum diizinkan", { symbol })}</b> {t("di batas risiko, jadi order akan ditolak.")}{" "}
        <SharedLimitNote limit="allowed_symbols" />
      </p>
      <Button small {...aiConfirm("risk")} disabled={saving} onClick={() => void allow()}>
        {saving ? t("Menyimpan…") : t("Izinkan simbol ini")}
      </Button>
      {problem?.symbol === symbol && <ErrorText>{problem.text}</ErrorText>}
    </div>
  );
}
