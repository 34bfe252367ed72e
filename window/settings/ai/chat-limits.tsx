/*
 * Edits the two spending limits and the amount of chat history as one form. Each dollar box keeps
 * its raw text in state, and the amounts are worked out from that text on every render, so
 * validity always matches what is on screen. Nothing leaves the form before submit, which hands
 * all three values to `onSave` in one patch.
 */
import { type FormEvent, useState } from "react";
import { type ChatSettingsView, MAX_DAILY_USD, MAX_MONTHLY_USD } from "../../../shared/chat.ts";
import { CHAT_COST_HINT } from "../../../shared/i18n/passages.ts";
import { t } from "../../../shared/i18n/t.ts";
import { Button } from "../../base/widgets/button.tsx";
import { Field } from "../../base/widgets/field.tsx";
import { Select } from "../../base/widgets/select.tsx";
import { DollarField } from "./dollar-field.tsx";
import { dollarsText, typedDollars } from "./dollars.ts";

/**
 * 0 stands for the whole conversation. The form adds the stored number through a Set, so a stored
 * 15 becomes a sixth choice at the end, while a stored 20 adds nothing.
 */
const HISTORY_TURNS = [5, 10, 20, 50, 0];

const historyChoice = (n: number) => ({
  value: n,
  label: n === 0 ? t("Seluruh percakapan") : t("{n} pertanyaan terakhir", { n }),
});

interface ChatLimitsFormProps {
  /**
   * Seeds the state on mount only; a later value does not replace what is being typed.
   */
  first: ChatSettingsView;
  onSave(patch: Partial<ChatSettingsView>): void;
}

export function ChatLimitsForm({ first, onSave }: ChatLimitsFormProps) {
  const [daily, setDaily] = useState(dollarsText(first.dailyLimitUsd));
  const [monthly, setMonthly] = useState(dollarsText(first.monthlyLimitUsd));
  const [historyTurns, setHistoryTurns] = useState(first.historyTurns);
  // Undefined marks text that cannot be used as an amount up to the maximum. Only undefined blocks
  // saving; any other answer is passed on as the limit.
  const dailyLimitUsd = typedDollars(daily, MAX_DAILY_USD);
  const monthlyLimitUsd = typedDollars(monthly, MAX_MONTHLY_USD);
  const wrong = dailyLimitUsd === undefined || monthlyLimitUsd === undefined;
  const submit = (event: FormEvent) => {
    event.preventDefault();
    if (!wrong) onSave({ dailyLimitUsd, monthlyLimitUsd, historyTurns });
  };
  return (
    <form className="settings-form chat-limits" onSubmit={submit}>
      <div className="settings-fields">
        <DollarField
          label={t("Batas per hari (USD)")}
          placeholder={t("Tanpa batas")}
          max={MAX_DAILY_USD}
          text={daily}
          saved={first.dailyLimitUsd}
          onChange={setDaily}
        />
        <DollarField
          label={t("Batas per bulan (USD)")}
          placeholder={t("Tanpa batas")}
          max={MAX_MONTHLY_USD}
          text={monthly}
          saved={first.monthlyLimitUsd}
          onChange={setMonthly}
        />
        <Field label={t("Riwayat yang ikut dikirim")}>
          {(control) => (
            <Select
              {...control}
              label={t("Riwayat yang ikut dikirim")}
              value={historyTurns}
              options={[...new Set([...HISTORY_TURNS, first.historyTurns])].map(historyChoice)}
              onChange={setHistoryTurns}
            />
          )}
        </Field>
      </div>
      <p className="settings-hint">{t(CHAT_COST_HINT)}</p>
      <div className="settings-actions">
        <Button kind="main" type="submit" disabled={wrong}>
          {t("Simpan")}
        </Button>
      </div>
    </form>
  );
}
