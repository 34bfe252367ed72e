/*
 * Renders the form that sets one alert on an account, from a kind, a figure and, for a price, a
 * symbol. The fields live in `unsentAlert`, and each edit is merged into what was there. On submit
 * they go to `setEaAlert` with the text as typed, and its answer decides the rest: a refusal is
 * remembered and its error handed to `onError`, a success empties the text and fills the status
 * line. The same request pressed again after a refusal and a rest goes out with `saidAgain`.
 */
import { type FormEvent, useState } from "react";
import { t } from "../../../shared/i18n/t.ts";
import { failed } from "../../../shared/result.ts";
import { useInDollars } from "../../account/own-money.tsx";
import { useApp } from "../../base/app-context.ts";
import { useTool } from "../../base/data/use-tool.ts";
import { joined } from "../../base/joined.ts";
import { Unsent, useUnsent } from "../../base/state/unsent.ts";
import { aiConfirm } from "../../base/widgets/ai-marks.ts";
import { Button } from "../../base/widgets/button.tsx";
import { Field } from "../../base/widgets/field.tsx";
import { typedFigure } from "../typed-figure.ts";
import { EA_ALERT_KINDS } from "./kinds.ts";
import { setEaAlert } from "./set.ts";

/** The second press of an unsteady hand doesn't say it again. */
const REST_MS = 1200;

/** `chosen` is the symbol that its user has chosen here; empty while it is the chart's. */
const EMPTY_FORM = { ...EA_ALERT_KINDS[0], chosen: "", text: "" };
const unsentAlert = new Unsent<typeof EMPTY_FORM>("ea-alert");

interface EaAlertFormProps {
  /** The value of an `AccountSelect`. */
  choice: string;
  chartSymbol: string;
  /** Without a text, the last error is taken back. */
  onError(error: string | undefined): void;
}

export function EaAlertForm({ choice, chartSymbol, onError }: EaAlertFormProps) {
  const { accounts, active, currency } = useApp();
  const allowed = useTool("get_trade_limits", undefined, 60_000).data?.server_limits.allowed_symbols;
  const [{ kind, unit, chosen, text }, setForm] = useUnsent(unsentAlert, () => EMPTY_FORM);
  // A pick in the kind list hands over its whole entry, so `kind` and `unit` change together,
  // while `chosen` and `text` stay.
  const change = (typed: Partial<typeof EMPTY_FORM>) => setForm((before) => ({ ...before, ...typed }));
  /** What was refused: the same once more is meant. */
  const [refused, setRefused] = useState<{ said: string; at: number }>();
  const [busy, setBusy] = useState(false);
  const [isSet, setIsSet] = useState(false);

  // Until the limits have answered, the chart's symbol is the only option. The set keeps it from
  // being listed twice where the allowed symbols hold it too.
  const symbols = [...new Set([...(allowed ?? []), chartSymbol])];
  // A choice outside the list gives way to the chart's symbol, so the select has a matching
  // option. `chosen` itself stays, and counts again once the list holds it.
  const symbol = symbols.includes(chosen) ? chosen : chartSymbol;
  // A choice that is no account's key, such as `all`, means the active account.
  const target = accounts.find(({ key }) => key === choice) ?? active;
  const isActive = target?.key === active?.key;
  // The app's `currency` belongs to the active account alone; another one shows that of its last
  // known state, or plain words without one.
  const money = (isActive && currency) || target?.last?.currency || t("mata uang akun");
  const unitText = { price: t("harga"), percent: "%", money }[unit];
  const inDollars = useInDollars(isActive ? undefined : target?.last);
  const dollars = unit === "money" && inDollars(typedFigure(text, 2));

  async function submit(event: FormEvent): Promise<void> {
    event.preventDefault();
    if (!text.trim()) return onError(t("Isi nilai alert dengan angka."));
    setBusy(true);
    // Emptied first, so that a second success changes the status text again: a screen reader
    // announces only a change.
    setIsSet(false);
    const wanted = { kind, text, account: target?.key, ...(unit === "price" && { symbol }) };
    // Any other kind, text, symbol or account gives another string, so "70" after a refused "70.0"
    // counts as a new request.
    const said = JSON.stringify(wanted);
    // The rest runs from the refusal's arrival, not from the press. Pressed 900 ms after it, the
    // request goes out as a first one, and another refusal starts the 1200 ms anew; pressed after
    // 1300 ms, it counts as said again.
    const saidAgain = said === refused?.said && Date.now() - refused.at > REST_MS;
    // A rejection becomes an answer through `failed`, so the lines below run for it too and the
    // button doesn't stay disabled.
    const answer = await setEaAlert({ ...wanted, saidAgain }).catch(failed);
    setBusy(false);
    setRefused(answer.ok ? undefined : { said, at: Date.now() });
    onError(answer.ok ? undefined : answer.error);
    setIsSet(answer.ok);
    if (!answer.ok) return;
    unsentAlert.forget(active?.key);
    // Kind and symbol stay for the next alert.
    change({ text: "" });
  }

  return (
    <form className="al-ea-form" onSubmit={(event) => void submit(event)} {...aiConfirm("alert")}>
      <Field label={t("Kondisi")}>
        {(control) => (
          <select {...control} value={kind} onChange={({ target }) => change(EA_ALERT_KINDS[target.selectedIndex])}>
            {EA_ALERT_KINDS.map(({ kind, label }) => (
              <option key={kind} value={kind}>
                {t(label)}
              </option>
            ))}
          </select>
        )}
      </Field>
      {unit === "price" && (
        <Field label={t("Simbol")}>
          {(control) => (
            <select {...control} value={symbol} onChange={(event) => change({ chosen: event.target.value })}>
              {symbols.map((name) => (
                <option key={name}>{name}</option>
              ))}
            </select>
          )}
        </Field>
      )}
      <Field label={joined(" ", `${t("Nilai")} (${unitText})`, dollars)}>
        {(control) => (
          <input
            {...control}
            inputMode="decimal"
            autoComplete="off"
            value={text}
            onChange={(event) => change({ text: event.target.value })}
          />
        )}
      </Field>
      <Button kind="main" type="submit" disabled={busy}>
        {accounts.length > 1 && target ? t("Pasang di {account}", { account: target.label }) : t("Pasang alert")}
      </Button>
      {/* The list below shows it to who sees. */}
      <p className="unseen" role="status">
        {isSet && t("Alert dipasang di EA.")}
      </p>
    </form>
  );
}
