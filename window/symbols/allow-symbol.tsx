import { useState } from "react";
import { t } from "../../shared/i18n/t.ts";
import { windowApi } from "../base/api.ts";
import { callTool } from "../base/data/call-tool.ts";
import { aiConfirm } from "../base/widgets/ai-marks.ts";
import { Button } from "../base/widgets/button.tsx";
import { ErrorText } from "../base/widgets/error-text.tsx";
import { requireRiskPin } from "../pin/state.ts";
import { passes } from "./rows.ts";
import { useSymbolList } from "./use-symbols.ts";
import "./allow-symbol.css";

/** Adds the symbol to the default limits; answers why it couldn't. */
async function allowSymbol(symbol: string): Promise<string | undefined> {
  const limits = await windowApi.riskGet();
  if (!limits.ok) return limits.error;
  const { allowed_symbols } = limits.data!;
  if (allowed_symbols.includes(symbol)) return undefined;
  const saved = await windowApi.riskSave({ ...limits.data!, allowed_symbols: [...allowed_symbols, symbol] });
  return saved.ok ? undefined : saved.error;
}

/** Whether orders on the symbol are refused: an account's own list may lack what the default limits allow. */
async function isRefused(symbol: string, brokerSymbol: string | undefined): Promise<boolean> {
  const limits = await callTool("get_trade_limits");
  return limits.ok && !passes(limits.data, symbol, brokerSymbol);
}

interface NoteProps {
  symbol: string;
  /** The broker's name of it, once that is known. */
  brokerSymbol?: string;
  onAllowed?: () => void;
}

/** Says that orders on this symbol will be refused, for as long as they are, and offers to allow it. */
export function SymbolNotAllowedNote({ symbol, brokerSymbol, onAllowed }: NoteProps) {
  const { isAllowed, refreshLimits } = useSymbolList();
  const [saving, setSaving] = useState(false);
  const [problem, setProblem] = useState<{ symbol: string; text: string }>();
  if (isAllowed(symbol, brokerSymbol)) return null;

  const allow = async () => {
    if (!(await requireRiskPin())) return;
    setSaving(true);
    let text = await allowSymbol(symbol);
    if (text === undefined && (await isRefused(symbol, brokerSymbol))) {
      text = t(
        "Simbol ini sudah diizinkan di batas bawaan, tetapi akun ini punya daftar simbol sendiri. Izinkan juga di Pengaturan > Akun > Akun MT5.",
      );
    }
    setSaving(false);
    setProblem(text === undefined ? undefined : { symbol, text });
    refreshLimits();
    if (text === undefined) onAllowed?.();
  };
  return (
    <div className="allow-symbol" role="status">
      <p>
        <b>{t("{symbol} belum diizinkan", { symbol })}</b> {t("di batas risiko, jadi order akan ditolak.")}
      </p>
      <Button small {...aiConfirm("risk")} disabled={saving} onClick={() => void allow()}>
        {saving ? t("Menyimpan…") : t("Izinkan simbol ini")}
      </Button>
      {problem?.symbol === symbol && <ErrorText>{problem.text}</ErrorText>}
    </div>
  );
}
