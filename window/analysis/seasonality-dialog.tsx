/*
 * Shows how a symbol moved through the years, in a dialog where the user picks how many years to
 * compare. The chosen number and the symbol drive useSeason, which reads daily bars, reduces them
 * to a season and keeps the result in one Loaded record. Body decides from that record between
 * waiting text, an error, a notice of too little history and the season itself. Season then hands
 * the same data to the legend, chart, month note, table and foot text.
 */
import { useEffect, useId, useMemo, useState } from "react";
import { type SeasonalityResult, seasonality } from "../../core/analysis/seasonality.ts";
import { locale, t } from "../../shared/i18n/t.ts";
import { callTool } from "../base/data/call-tool.ts";
import { aiAllow } from "../base/widgets/ai-marks.ts";
import { IconButton } from "../base/widgets/button.tsx";
import { ErrorText } from "../base/widgets/error-text.tsx";
import { Icon } from "../base/widgets/icons.tsx";
import { Modal } from "../base/widgets/modal.tsx";
import { SegmentedChoice } from "../base/widgets/segmented-choice.tsx";
import { fetchDailyHistory } from "./daily-history.ts";
import { SeasonChart, SeasonKey } from "./season-chart.tsx";
import { percentText } from "./season-layout.ts";
import { SeasonTable } from "./season-table.tsx";
import "./lean-parts.css";
import "./seasonality-dialog.css";

const SEASON_YEAR_CHOICES = [3, 5, 10] as const;
const SEASON_LINES = 4;
/** With fewer years a pattern may well be chance. */
const TELLING_YEARS = 5;

interface Loaded {
  symbol: string;
  /** As many as were asked for. */
  years: number;
  /**
   * Taken once when the read starts and used for the fetch, the calculation and the current month,
   * so that these agree even if the dialog stays open past midnight.
   */
  now: Date;
  /** None when nothing could be read. */
  season: SeasonalityResult | undefined;
  /**
   * May stand beside a season: bars read before the failure are still shown, with the error above
   * them.
   */
  error: string | undefined;
}

/** While the next answer is read, the last one stays. */
function useSeason(symbol: string, years: number): Loaded | undefined {
  const [loaded, setLoaded] = useState<Loaded>();
  useEffect(() => {
    // Set once the symbol or number of years changes or the dialog goes, so that a slow answer to
    // an earlier choice can't replace a newer one.
    let over = false;
    const now = new Date();
    void fetchDailyHistory(callTool, symbol, years, now.getTime()).then(({ bars, error }) => {
      // Only a failure without any bars leaves no season. No bars and no error still go through
      // the calculation, which lets Body tell a failed read from too little history.
      const season = error && bars.length === 0 ? undefined : seasonality(bars, now.getTime(), years);
      if (!over) setLoaded({ symbol, years, now, season, error });
    });
    return () => {
      over = true;
    };
  }, [symbol, years]);
  // An answer for other years of the same symbol may stay on the screen, but never one for another
  // symbol.
  return loaded?.symbol === symbol ? loaded : undefined;
}

/**
 * Zero counts as up here.
 */
const Percent = ({ value }: { value: number }) => <b data-tone={value >= 0 ? "up" : "down"}>{percentText(value)}</b>;

function MonthNote({ season, now }: { season: SeasonalityResult; now: Date }) {
  const month = now.getUTCMonth();
  const average = season.average[month];
  if (average === null) return null;
  // The running year is the one that isn't full. Without one, or without a value for this month,
  // the result is null and the sentence about this year is left out.
  const soFar = season.years.find(({ full }) => !full)?.months[month] ?? null;
  return (
    <p>
      <b>{now.toLocaleDateString(locale(), { month: "long", timeZone: "UTC" })}</b> {t("rata-rata")}{" "}
      <Percent value={average} />{" "}
      {t("dan naik di {n} dari {total} tahun terakhir.", { n: season.rose[month], total: season.fullYears })}{" "}
      {soFar !== null && (
        <>
          {t("Tahun ini sejauh ini")} <Percent value={soFar} />.
        </>
      )}
    </p>
  );
}

/**
 * `n` is the number of full years found, `years` the number asked for. With 3 found of 10 both
 * remarks appear; with 5 of 10 only the one about the broker's history; with 3 of 3 only the one
 * about too few years.
 */
function footText(n: number, { years, error }: Loaded): string {
  const few =
    n === 1
      ? t("1 tahun data terlalu sedikit untuk disebut pola yang pasti.")
      : t("{n} tahun data terlalu sedikit untuk disebut pola yang pasti.", { n });
  const short =
    n === 1
      ? t("Broker hanya memberi riwayat 1 tahun penuh untuk simbol ini.")
      : t("Broker hanya memberi riwayat {n} tahun penuh untuk simbol ini.", { n });
  // After a failed page nobody knows how much the broker has.
  return [
    t("Kinerja masa lalu tidak menjamin hasil berikutnya."),
    n < TELLING_YEARS && few,
    n < years && !error && short,
  ]
    .filter(Boolean)
    .join(" ");
}

function Season({ season, loaded }: { season: SeasonalityResult; loaded: Loaded }) {
  // A line's place in this list is also its colour index in the legend, so the legend and the
  // chart must get the same list in the same order.
  const lines = useMemo(() => season.years.slice(0, SEASON_LINES), [season]);
  const full = season.years.filter((one) => one.full);
  const range = `${full.at(-1)?.year}–${full[0]?.year}`;
  const averageLabel = t("Rata-rata {range}", { range });
  return (
    <>
      <ul className="season-legend">
        {lines.map(({ year, full }, colour) => (
          <li key={year}>
            <SeasonKey of={colour} /> {year} {!full && `(${t("berjalan")})`}
          </li>
        ))}
        {season.averagePath.length > 0 && (
          <li>
            <SeasonKey of="average" /> {averageLabel}
          </li>
        )}
      </ul>
      <SeasonChart lines={lines} average={season.averagePath} averageLabel={averageLabel} />
      <MonthNote season={season} now={loaded.now} />
      <SeasonTable season={season} range={range} month={loaded.now.getUTCMonth()} />
      <p className="season-foot">{footText(season.fullYears, loaded)}</p>
    </>
  );
}

function Body({ loaded, loading }: { loaded: Loaded | undefined; loading: boolean }) {
  // A held answer without a season gives way to the waiting text during a new read, so an old
  // failure isn't taken for the new result. A held season stays visible meanwhile.
  if (!loaded || (loading && !loaded.season)) return <p className="muted">{t("Mengambil candle harian…")}</p>;
  const { season, error } = loaded;
  const shown = season?.years.length ? season : undefined;
  return (
    <>
      {error && !loading && (
        <ErrorText>{shown ? t("Riwayat yang lebih lama gagal dibaca: {error}", { error }) : error}</ErrorText>
      )}
      {shown && <Season season={shown} loaded={loaded} />}
      {!shown && !error && (
        <p className="muted">{t("Riwayat harian simbol ini belum cukup untuk dibandingkan per tahun.")}</p>
      )}
    </>
  );
}

export function SeasonalityDialog({ symbol, onClose }: { symbol: string; onClose(): void }) {
  const id = useId();
  const [years, setYears] = useState<number>(SEASON_YEAR_CHOICES[0]);
  const loaded = useSeason(symbol, years);
  // Derived by comparing the answer with the choice, so it is true from the very render in which
  // the user picks another number, and also while nothing is loaded.
  const loading = loaded?.years !== years;
  const options = SEASON_YEAR_CHOICES.map((n) => ({ value: n, label: t("{n} tahun", { n }) }));
  return (
    <Modal titleId={id} className="season" light onClose={onClose} ai={aiAllow("chart")}>
      <header>
        <div>
          <h2 id={id}>{t("Pola musiman {symbol}", { symbol })}</h2>
          <p className="muted">{t("Kenaikan kumulatif tiap tahun sejak 1 Januari, dari candle harian broker.")}</p>
        </div>
        <SegmentedChoice label={t("Jumlah tahun")} value={years} options={options} onChange={setYears} />
        <IconButton label={t("Tutup pola musiman")} data-autofocus onClick={onClose}>
          <Icon name="t-no" size={18} />
        </IconButton>
      </header>
      <div className="season-body" aria-busy={loading}>
        <Body loaded={loaded} loading={loading} />
      </div>
    </Modal>
  );
}
