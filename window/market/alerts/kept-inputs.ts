import { useEffect, useRef } from "react";
import { cleanInputs } from "../../../core/studies/inputs.ts";
import type { StudyInputs } from "../../../core/studies/records.ts";
import { t } from "../../../shared/i18n/t.ts";
import {
  type AlertSource,
  alertAccountMatches,
  alertConditions,
  isOfChart,
  type PriceAlert,
} from "../../alerts/records.ts";
import { priceAlerts } from "../../alerts/store.ts";
import { conditionSummary } from "../../alerts/texts.ts";
import { currentAccountKey } from "../../base/state/account-key.ts";
import { findStudy } from "../../studies/definitions.ts";
import type { StudyInstance } from "../../studies/instance.ts";
import { useMarket } from "../context.tsx";
import { setNote } from "../messages.ts";
import { useMarketStudies } from "../studies/context.tsx";

/** A study with all inputs that it is drawn with, also those that its script gives while the user sets none. */
export type Drawn = Pick<StudyInstance, "uid" | "type" | "inputs">;

function drawnStudies(list: readonly StudyInstance[]): Drawn[] {
  return list.map(({ uid, type, inputs }) => {
    const def = findStudy(type);
    return { uid, type, inputs: def ? cleanInputs(def, inputs) : inputs };
  });
}

const hasInputs = (source: AlertSource, inputs: StudyInputs) =>
  Object.entries(source.inputs).every(([key, value]) => inputs[key] === value);

/** Those that watch a study as it was drawn before: it has other inputs now, and they keep theirs. */
export function alertsLeftBehind(alerts: readonly PriceAlert[], before: readonly Drawn[], now: readonly Drawn[]) {
  const isDrawn = (source: AlertSource, drawn: readonly Drawn[]) =>
    drawn.some(({ type, inputs }) => type === source.type && hasInputs(source, inputs));
  const changed = before.filter(({ uid }) => now.some((study) => study.uid === uid));
  return alerts.filter((alert) =>
    alertConditions(alert).some(({ source }) => source && isDrawn(source, changed) && !isDrawn(source, now)),
  );
}

/** Says so when a study on the chart gets other inputs than the alerts that watch it. */
export function useToldInputs(): void {
  const { symbol, brokerSymbol } = useMarket();
  const studies = useMarketStudies();
  const before = useRef<Drawn[]>([]);
  useEffect(() => {
    const now = drawnStudies(studies.list);
    const here = priceAlerts
      .get()
      .filter(({ state }) => state === "active")
      .filter((alert) => isOfChart(alert, { symbol, brokerSymbol }))
      .filter((alert) => alertAccountMatches(alert, currentAccountKey()));
    const left = alertsLeftBehind(here, before.current, now);
    before.current = now;
    if (left.length === 0) return;
    setNote(t("Alert tetap memakai input lamanya: {alerts}", { alerts: left.map(conditionSummary).join("; ") }));
  }, [studies, symbol, brokerSymbol]);
}
