/*
 * Draws the range bar: buttons for recent spans, a date form, and at the end the quick queue, the
 * account that orders go to and the server clock. The buttons and the form keep no range of their
 * own; they hand it to `goTo`, and a preset sets the timeframe first. Days are read on the chart's
 * clock, but the clock at the end shows the broker's time.
 */
import { type FormEvent, useId, useState } from "react";
import { type Phrase, t } from "../../shared/i18n/t.ts";
import { accountName } from "../account/account.ts";
import { useHideAccountNumbers } from "../account/hidden-numbers.ts";
import { useServerClockOffset } from "../account/server-clock.ts";
import { useApp } from "../base/app-context.ts";
import { barClock, displayTime, startOfDate } from "../base/chart/scales/time-axis.ts";
import { parseTimeframe } from "../base/chart/timeframes.ts";
import { useNow } from "../base/clocks.ts";
import { aiAllow } from "../base/widgets/ai-marks.ts";
import { Button } from "../base/widgets/button.tsx";
import { MomentInput } from "../base/widgets/moment-input.tsx";
import { Tip } from "../base/widgets/tip.tsx";
import { useMultiChart } from "./charts/multi-chart.ts";
import { useMarket } from "./context.tsx";
import { BeastPanel } from "./quick-queue/panel.tsx";
import { useChartClock } from "./settings/chart-clock.ts";
import { chartOnly, goTo, setTimeframe } from "./state.ts";
import { useBeastQueue } from "./trading/senders.ts";

/**
 * Longer spans take coarser candles to keep their number within reason: round the clock, a day of
 * M5 is 288 candles, 5 days of M30 are 240, 30 days of H1 are 720 and 90 days of H4 are 540.
 */
const RANGE_PRESETS: readonly { label: Phrase; days: number; tf: string }[] = [
  { label: "1 hari", days: 1, tf: "M5" },
  { label: "5 hari", days: 5, tf: "M30" },
  { label: "1 bulan", days: 30, tf: "H1" },
  { label: "3 bulan", days: 90, tf: "H4" },
];

function showLast(days: number, tf: string): void {
  setTimeframe(tf);
  // `back` is in seconds: 5 days make 432,000. A timeframe that can't be parsed leaves `spacing`
  // undefined.
  goTo({ back: days * 86_400, spacing: parseTimeframe(tf)?.seconds });
}

function DateForm() {
  const id = useId();
  const [day, setDay] = useState("");
  const clock = barClock(useMarket().plan.seconds, useChartClock());
  // `displayTime` takes seconds of broker time, so the offset is added in milliseconds before
  // dividing. Its first ten characters are the date, which the input needs as its upper limit. An
  // unknown offset counts as zero.
  const today = displayTime((useNow(60_000) + (useServerClockOffset() ?? 0)) / 1000, clock).slice(0, 10);
  const open = (event: FormEvent) => {
    // Otherwise the browser would submit the form itself and load the page anew.
    event.preventDefault();
    // The input is `required`, so the browser doesn't submit an empty `day`.
    goTo({ at: startOfDate(day, clock) });
  };
  return (
    <form className="mk-date" aria-label={t("Ke tanggal")} onSubmit={open}>
      <label htmlFor={id}>
        <span>{t("Ke tanggal")}</span>
        <MomentInput
          {...{ id, value: day }}
          type="date"
          required
          max={today}
          onChange={(e) => setDay(e.target.value)}
        />
      </label>
      <Button type="submit" kind="quiet" small>
        {t("Buka")}
      </Button>
    </form>
  );
}

function ServerClock() {
  const offset = useServerClockOffset();
  const now = useNow();
  // Without an offset there is no broker time to show, so the clock is left out.
  if (offset === undefined) return null;
  // The shifted time is read as UTC, which keeps the computer's own zone out of it: at 12:00:00
  // UTC with an offset of three hours, characters 11 to 18 of the ISO text are 15:00:00.
  return (
    <Tip side="top" text={t("Waktu server broker. Bawaannya waktu di chart mengikuti jam ini.")}>
      <span className="mk-clock">Server {new Date(now + offset).toISOString().slice(11, 19)}</span>
    </Tip>
  );
}

/** Where Sell and Buy send to, while the top bar that says so is hidden. */
function OrdersGoTo() {
  const { active, mode } = useApp();
  const hidden = useHideAccountNumbers();
  if (!chartOnly.use() || !active) return null;
  return (
    <b>
      {accountName(active, hidden)} · {mode === "LIVE" ? "LIVE" : t("Simulasi")}
    </b>
  );
}

export function RangeBar() {
  const { plan } = useMarket();
  // The date form is keyed by the active chart's slot, so moving to another chart starts it empty.
  const { slots, active } = useMultiChart();
  return (
    <div className="mk-range" data-ai-region="chart-range" {...aiAllow("chart")}>
      {RANGE_PRESETS.map(({ label, days, tf }) => (
        <Tip key={label} side="top" text={t("{range} terakhir, candle {tf}", { range: t(label), tf })}>
          <Button kind="quiet" small onClick={() => showLast(days, tf)}>
            {t(label)}
          </Button>
        </Tip>
      ))}
      <Tip side="top" text={t("Semua candle {tf} yang dimuat", { tf: plan.label })}>
        <Button kind="quiet" small onClick={() => goTo({ all: true })}>
          {t("Semua")}
        </Button>
      </Tip>
      <DateForm key={slots[active]?.id} />
      <div className="mk-range-end">
        <BeastPanel queue={useBeastQueue()} />
        <OrdersGoTo />
        <ServerClock />
      </div>
    </div>
  );
}
