import { store } from "../base/state/store.ts";
import { type AlertSource, alertConditions, type PriceAlert } from "./records.ts";
import { accountOf } from "./watching.ts";

export interface ScriptTrouble {
  /** For the user, in their language. */
  text: string;
  /** For an AI. */
  ai: string;
}

/** Why scripts that alerts watch have no values, as the monitor found them last. */
const troubles = store<ReadonlyMap<string, ScriptTrouble>>(new Map());

const keyOf = (alert: PriceAlert, { type, plot, label, inputs }: AlertSource): string =>
  JSON.stringify([accountOf(alert), alert.symbol, alert.tf, type, plot, label, inputs]);

/** Without any it runs well. */
export function noteScript(alert: PriceAlert, source: AlertSource, trouble: ScriptTrouble | undefined): void {
  const key = keyOf(alert, source);
  if (troubles.get().get(key)?.text === trouble?.text) return;
  const others = [...troubles.get()].filter(([known]) => known !== key);
  troubles.set(new Map(trouble === undefined ? others : [...others, [key, trouble]]));
}

/** Why an active alert can't fire for a script's sake. */
export const scriptTroubleOf = (alert: PriceAlert, all = troubles.get()): ScriptTrouble | undefined =>
  alert.state === "active"
    ? alertConditions(alert)
        .map(({ source }) => source && all.get(keyOf(alert, source)))
        .find((trouble) => trouble !== undefined)
    : undefined;

export const useScriptTrouble = (alert: PriceAlert) => troubles.usePart((all) => scriptTroubleOf(alert, all)?.text);
