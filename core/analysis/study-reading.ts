import { calcBuiltin, plotsAsDrawn, STUDIES } from "../studies/catalogue.ts";
import { cleanInputs } from "../studies/inputs.ts";
import type { Candle, StudyEnv, StudyFace, StudyInputs } from "../studies/records.ts";
import { roundOrNull } from "./round.ts";

const RECENT_BARS = 50;
const RECENT_EVENTS = 5;

interface PlotReading {
  value: number | null;
  previous: number | null;
  /** Only of a plot that the chart draws moved in time. */
  shifted_bars?: number;
}

/** A study as the chart draws it over the last closed candle; the last candle of the list is still forming. */
export function readStudy(
  study: StudyFace,
  given: StudyInputs | undefined,
  candles: readonly Candle[],
  priceDigits: number,
  env: StudyEnv,
) {
  const i = candles.length - 2;
  const inputs = cleanInputs(study, given);
  // Studies on closed bars leave out the forming candle themselves. Cut off here too, they would lag one candle.
  const onClosedBars = STUDIES.some(({ id, updates }) => id === study.id && updates === "closed");
  const result = calcBuiltin(study.id, onClosedBars ? candles : candles.slice(0, -1), inputs, env)!;
  const plots = plotsAsDrawn(result);
  const digits = study.digits === "price" ? priceDigits : study.digits;

  const read = (key: string): PlotReading => {
    const shift = Math.round(result.draw?.shift?.[key] ?? 0);
    return {
      value: roundOrNull(plots[key]?.[i], digits),
      previous: roundOrNull(plots[key]?.[i - 1], digits),
      ...(shift !== 0 && { shifted_bars: shift }),
    };
  };
  const recent = (result.events ?? [])
    .filter((event) => event.i > i - RECENT_BARS)
    .slice(-RECENT_EVENTS)
    .reverse()
    .map((event) => ({ event: event.key, bar: candles[event.i].time, bars_ago: i - event.i }));
  return {
    type: study.id,
    name: [study.short, ...study.title.map((key) => inputs[key])].join(" "),
    inputs,
    values: Object.fromEntries(study.plots.map(({ key }) => [key, read(key)])),
    ...(study.levels && { levels: study.levels(inputs) }),
    ...(study.events && study.events.length > 0 && { event_kinds: study.events, recent_events: recent }),
  };
}
