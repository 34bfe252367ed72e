/*
 * Lets the user set alerts on one study and lists those already set for its type on this chart.
 * One select decides between a line crossing a value and an event of the study; from it follow the
 * source, the price check and the condition that is stored. A value that is far off raises a
 * question first, and only a second, later submit of the same value sets the alert. Adding and
 * deleting report to one flag, which shows when the list couldn't be stored.
 */
import { type FormEvent, useState } from "react";
import { cleanInputs } from "../../core/studies/inputs.ts";
import { t } from "../../shared/i18n/t.ts";
import { useAccountKey } from "../base/state/account-key.ts";
import { noteLastingDeed } from "../base/state/lasting-deed.ts";
import { unreadableFigure } from "../base/typed-price.ts";
import { aiConfirm } from "../base/widgets/ai-marks.ts";
import { Button, IconButton } from "../base/widgets/button.tsx";
import { ErrorText } from "../base/widgets/error-text.tsx";
import { Icon } from "../base/widgets/icons.tsx";
import { Select } from "../base/widgets/select.tsx";
import { AGAIN_MS } from "../base/widgets/single-press.ts";
import type { StudyDefinition } from "../studies/definitions.ts";
import { type StudyInstance, studyDigits, studyLabel } from "../studies/instance.ts";
import { deleteAlert } from "./delete.ts";
import { farValueText } from "./far-level.ts";
import { useObstacle } from "./obstacle.ts";
import {
  type AlertCondition,
  alertAccountMatches,
  isOfChart,
  newAlertId,
  newAlertRecord,
  type PriceAlert,
} from "./records.ts";
import { AlertStateChip } from "./state-chip.tsx";
import { addAlert, priceAlerts } from "./store.ts";
import { alertTitle, plotSource } from "./texts.ts";
import { typedFigure } from "./typed-figure.ts";
import { ALERT_STATE_LABELS, notStoredText } from "./words.ts";
import "./alerts.css";
import "./study-tab.css";

/**
 * Lets events share one select with the two directions: the prefix is cut off again to get the
 * key, and an event whose key is "above" can't be taken for the direction.
 */
const EVENT = "event:";

interface StudyAlertTabProps {
  study: StudyInstance;
  def: StudyDefinition;
  /** The chart's, as it was chosen and as the broker writes it. */
  symbol: string;
  brokerSymbol: string | undefined;
  digits: number;
  /** The chart's. */
  tf: string;
  /** Why the study takes no alert on this chart. */
  refused: string | undefined;
}

const stateText = ({ state }: PriceAlert): string =>
  state === "fired" ? t("sudah berbunyi") : state === "active" ? t("aktif") : ALERT_STATE_LABELS[state]();

/**
 * The answer of the deletion goes up to the tab, because this row may be gone by the time it
 * comes.
 */
function StudyAlert({ alert, onStored }: { alert: PriceAlert; onStored(stored: boolean): void }) {
  const { why, broken } = useObstacle(alert, undefined);
  return (
    <li>
      <p>
        {alertTitle(alert)}, {alert.symbol} {alert.tf}
      </p>
      <span title={broken ? why : undefined}>
        <AlertStateChip state={alert.state} text={stateText(alert)} broken={broken} />
      </span>
      <IconButton
        small
        label={t("Hapus alert {label}", { label: alertTitle(alert) })}
        onClick={() => void deleteAlert(alert).then(onStored)}
      >
        <Icon name="trash" size={16} />
      </IconButton>
    </li>
  );
}

/** In a study's settings: alerts on its lines and its events. */
export function StudyAlertTab(props: StudyAlertTabProps) {
  const { study, def, symbol, brokerSymbol, digits, tf: chartTf, refused } = props;
  const { type, inputs } = study;
  const { plots, events } = def;
  // A study with a timeframe of its own is watched on that one, whatever the chart shows.
  const tf = study.tf ?? chartTf;
  // Prefers the first plot that isn't a histogram, then any first plot. With no plots it is empty,
  // which keeps the form from being ready unless an event is chosen.
  const [plot, setPlot] = useState<string>((plots.find(({ kind }) => kind !== "hist") ?? plots.at(0))?.key ?? "");
  // A study without a line can only be watched for its events.
  const [way, setWay] = useState(plots.length === 0 && events.length > 0 ? EVENT + events[0].key : "above");
  // Starts from the first level that the study defines for its inputs, or empty without one. Read
  // once at mounting, so later changes of the inputs don't overwrite what was typed.
  const [text, setText] = useState(() => String(def.levels?.(cleanInputs(def, inputs))[0] ?? ""));
  const [stored, setStored] = useState(true);
  /** The value that its user was asked about: the same once more is meant. */
  const [asked, setAsked] = useState<{ price: number; at: number }>();
  const account = useAccountKey();
  // Matched by the study's type, not its inputs, so alerts from another instance of the same type
  // are listed too. Conditions under `and` aren't looked at.
  const alerts = priceAlerts
    .use()
    .filter((alert) => alert.source?.type === type && isOfChart(alert, { symbol, brokerSymbol }))
    .filter((alert) => alertAccountMatches(alert, account));
  const event = way.startsWith(EVENT) ? way.slice(EVENT.length) : undefined;
  const price = typedFigure(text, studyDigits(def, digits));
  // An event needs no figure, so unreadable text in the hidden field doesn't block it.
  const ready = refused === undefined && (event !== undefined || (plot !== "" && !Number.isNaN(price)));
  const line = event === undefined ? plots.find(({ key }) => key === plot) : undefined;
  // Undefined for an event, and then there is no question either: the far-value check is for lines
  // only.
  const source = line && plotSource(def, inputs, line);
  const question = source && farValueText(price, source);
  // Bound to the price that was asked about, so typing another value withdraws the question and
  // the next submit asks anew.
  const isAsked = question !== undefined && asked?.price === price;

  function addIndicatorAlert(submit: FormEvent): void {
    submit.preventDefault();
    const now = Date.now();
    // A repeated submit counts only when more than AGAIN_MS has passed, so a double click can't
    // confirm a question that nobody has read. One that comes too soon is noted as asked again,
    // and the wait starts over.
    const isMeant = !question || (isAsked && now - asked.at > AGAIN_MS);
    setAsked(isMeant ? undefined : { price, at: now });
    if (!isMeant) return;
    // With "above" and 70 typed this gives op "cross_up" at price 70. For an event the price is 0
    // and the plot empty, as the event's key alone says what to wait for.
    const cond: AlertCondition =
      source !== undefined
        ? { source, op: way === "above" ? "cross_up" : "cross_down", price }
        : { source: { type, inputs, plot: "", name: studyLabel(def, inputs) }, op: "event", price: 0, event };
    const alert = newAlertRecord({ id: newAlertId(), symbol, tf, digits, cond, account, now });
    noteLastingDeed("alert");
    // When storing fails, the store takes the new alert out of the list again, so the error text
    // is what remains to be seen.
    void addAlert(alert).then(setStored);
  }

  return (
    <div className="al-study" {...aiConfirm("alert")}>
      <form onSubmit={addIndicatorAlert}>
        {event === undefined && plots.length > 1 && (
          <Select
            label={t("Garis yang dipantau")}
            value={plot}
            options={plots.map(({ key, label }) => ({ value: key, label }))}
            onChange={setPlot}
          />
        )}
        <select aria-label={t("Arah")} value={way} onChange={({ target }) => setWay(target.value)}>
          <optgroup label={t("Garis menembus nilai")} disabled={plots.length === 0}>
            <option value="above">{t("menembus ke atas")}</option>
            <option value="below">{t("menembus ke bawah")}</option>
          </optgroup>
          {events.length > 0 && (
            <optgroup label={t("Kejadian")}>
              {events.map(({ key, label }) => (
                <option key={key} value={EVENT + key}>
                  {label}
                </option>
              ))}
            </optgroup>
          )}
        </select>
        {event === undefined && (
          <input
            inputMode="decimal"
            aria-label={t("Nilai batas")}
            placeholder={t("Nilai")}
            value={text}
            onChange={({ target }) => setText(target.value)}
          />
        )}
        <Button type="submit" disabled={!ready}>
          {t("Pasang alert")}
        </Button>
      </form>
      <p className="al-hint">
        {refused ??
          t(
            "Dipantau untuk {symbol} {tf} pada candle yang sudah tutup, selama aplikasi terbuka dan EA terhubung. Tiap alert berbunyi sekali.",
            { symbol, tf },
          )}
      </p>
      {event === undefined && text.trim() && Number.isNaN(price) && <ErrorText>{unreadableFigure()}</ErrorText>}
      {isAsked && <ErrorText>{question}</ErrorText>}
      {!stored && <ErrorText>{notStoredText()}</ErrorText>}
      <ul>
        {alerts.map((alert) => (
          <StudyAlert key={alert.id} alert={alert} onStored={setStored} />
        ))}
      </ul>
    </div>
  );
}
