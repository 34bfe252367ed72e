/*
 * Turns the stored choices into a request for the calendar and shows the answer as a strip, a
 * table and a dialog for sharing. Events get their true instants from the broker's offset, and
 * only then are they cut to the chosen period. The strip gets them uncut, so that it finds the
 * next release even when the table shows past days.
 */
import { useMemo, useState } from "react";
import { t } from "../../shared/i18n/t.ts";
import { useApp } from "../base/app-context.ts";
import { clockZone, useNow, ZONE_LABELS, zoneDayStart } from "../base/clocks.ts";
import { useTool } from "../base/data/use-tool.ts";
import { Button } from "../base/widgets/button.tsx";
import { EmptyLine } from "../base/widgets/empty-state.tsx";
import { ErrorText } from "../base/widgets/error-text.tsx";
import { Page, PageHead } from "../base/widgets/page.tsx";
import { SegmentedChoice } from "../base/widgets/segmented-choice.tsx";
import { WhileConnected } from "../connection/wait.tsx";
import { emptyCalendarText, useFigures } from "../news/news.ts";
import {
  CALENDAR_CURRENCIES,
  CALENDAR_PERIODS,
  calendarCurrencies,
  calendarImpact,
  calendarPeriod,
  PERIOD_KEYS,
} from "./choices.ts";
import { NextReleaseStrip, ZONES } from "./next-release.tsx";
import { CurrencyChips, ImpactChoice } from "./parts.tsx";
import { MINUTE, type Release, withInstants } from "./releases.ts";
import { CalendarShareDialog } from "./share/dialog.tsx";
import { CalendarTable } from "./table.tsx";
import { useServerOffset } from "./use-offset.ts";
import "./screen.css";

/** The economic releases that the terminal knows, day by day. */
export function CalendarScreen() {
  const { connected } = useApp();
  const period = calendarPeriod.use();
  const impact = calendarImpact.use();
  const currencies = calendarCurrencies.use();
  const chosenZone = clockZone.use();
  // Holds what is to be shared: one release, the whole list, or nothing while the dialog is
  // closed.
  const [sharing, share] = useState<Release | "list">();

  const { hours_back, hours_ahead } = CALENDAR_PERIODS[period];
  // No chosen currency means all of them, so the full list is sent in place of an empty one.
  const asked = currencies.length > 0 ? currencies : CALENDAR_CURRENCIES;
  const args = { currencies: asked, hours_back, hours_ahead, min_importance: impact, limit: 2000 };
  const { data, error, stale } = useFigures(useTool("get_economic_calendar", args, 5 * MINUTE, connected));

  const offset = useServerOffset(data);
  // Without an offset the broker's times can't be turned into another zone. They are then read as
  // if they were UTC and shown on the server's own clock, which gives back the same digits. With
  // an offset of three hours, 15:30 there is 12:30 UTC, or 19:30 WIB.
  const zone = offset === null ? "server" : chosenZone;
  // Kept as one object while its parts stay the same, since `known` is worked out anew whenever
  // `clock` changes.
  const clock = useMemo(() => ({ zone, offset: offset ?? 0 }), [zone, offset]);
  const now = useNow(MINUTE);
  const events = data?.events;
  const known = useMemo(() => withInstants(events ?? [], clock.offset), [events, clock]);
  // The request goes back thirty hours, which can reach into yesterday, so the table starts at
  // midnight in the shown zone. The past week ends at `now` instead, for its request also looks
  // ahead. Outside that period `from` stays the same all day, and the minute's tick doesn't filter
  // the list again.
  const [from, to] = period === "past7" ? [0, now] : [zoneDayStart(now, zone, clock.offset), Number.POSITIVE_INFINITY];
  const releases = useMemo(() => known.filter(({ at }) => at >= from && at <= to), [known, from, to]);

  // The strip and the choice of zone wait for the offset. Where no release is left to list, the
  // line says whether the calendar is empty, the filter matches nothing or the answer is still
  // awaited; if the request failed without any data, the error stands alone. The dialog exists
  // only while something is being shared, so it starts afresh each time.
  return (
    <WhileConnected what={t("Kalender ekonomi")} known={data !== undefined}>
      <Page className="calendar">
        <PageHead title={t("Kalender ekonomi")} lead={t("Sumber: kalender MT5.")}>
          <Button kind="main" onClick={() => share("list")}>
            {t("Bagikan")}
          </Button>
        </PageHead>
        {offset !== null && <NextReleaseStrip releases={known} clock={clock} onShare={share} />}
        <div className="calendar-filters">
          <SegmentedChoice
            label={t("Periode")}
            value={period}
            options={PERIOD_KEYS.map((value) => ({ value, label: t(CALENDAR_PERIODS[value].label) }))}
            onChange={calendarPeriod.set}
          />
          <ImpactChoice value={impact} onChange={calendarImpact.set} />
          {offset !== null && (
            <SegmentedChoice
              label={t("Zona waktu")}
              value={zone}
              options={ZONES.map((value) => ({ value, label: ZONE_LABELS[value] }))}
              onChange={clockZone.set}
            />
          )}
        </div>
        <div className="calendar-filters">
          <CurrencyChips chosen={currencies} onChange={calendarCurrencies.set} />
          <p className="calendar-caption">
            {t(currencies.length === 0 ? "Semua mata uang" : "XAUUSD dan BTCUSD digerakkan berita USD.")}
          </p>
        </div>
        {error && <ErrorText>{error}</ErrorText>}
        <div className="calendar-result" data-stale={stale || undefined}>
          {releases.length > 0 ? (
            <CalendarTable releases={releases} clock={clock} onShare={share} />
          ) : (
            (data || !error) && (
              <EmptyLine>
                {data?.calendar_empty
                  ? emptyCalendarText()
                  : t(data ? "Tidak ada rilis yang cocok dengan filter ini." : "Membaca kalender…")}
              </EmptyLine>
            )
          )}
        </div>
        {sharing && (
          <CalendarShareDialog
            start={sharing}
            zone={zone}
            impact={impact}
            currencies={currencies}
            offset={offset}
            onClose={() => share(undefined)}
          />
        )}
      </Page>
    </WhileConnected>
  );
}
