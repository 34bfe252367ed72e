/*
 * Splits the period's result by symbol, side, session, weekday or hour, as a table with a bar for
 * each group. The caller holds the grouping and the query: `by` comes in with the answer, and a
 * new choice leaves through `onChange`. `Breakdown` decides between error, empty line, table and
 * waiting space, and adds a note when `whyOtherTotal` has one on the groups against the period's
 * profit. `Groups` orders the rows, picks the note on hours and sets the scale that `HalfBar`
 * draws to.
 */
import { type Phrase, t } from "../../shared/i18n/t.ts";
import { whyOtherTotal } from "../../shared/other-total.ts";
import { Amount } from "../account/figures.tsx";
import type { ToolAnswer } from "../base/data/tools.ts";
import type { CachedQuery } from "../base/data/use-cached-tool.ts";
import { formatNumber } from "../base/format.ts";
import { EmptyLine } from "../base/widgets/empty-state.tsx";
import { ErrorText } from "../base/widgets/error-text.tsx";
import { Section } from "../base/widgets/section.tsx";
import { SegmentedChoice } from "../base/widgets/segmented-choice.tsx";
import { BREAKDOWN_GROUPS, type BreakdownBy } from "./choices.ts";
import { GROUP_NAMES } from "./group-names.ts";
import { winRateText } from "./texts.ts";
import "./figures.css";

type Answer = ToolAnswer<"get_performance_breakdown">;

/** The rest of the screen goes by when a trade was closed. */
const NOTES: Partial<Record<BreakdownBy, Phrase>> = {
  hour: "Jam saat posisi dibuka, diurutkan menurut WIB. WITA satu jam dan WIT dua jam lebih dulu.",
  session: "Sesi dihitung dari jam posisi dibuka. Jam tiap sesi ditulis dalam WIB, WITA, dan WIT.",
  weekday:
    "Hari saat posisi dibuka, menurut tanggal di server broker, yang bisa berbeda beberapa jam dari tanggal di Indonesia.",
};
/** Hours that stay on the server's clock are neither sorted by WIB nor converted. */
const SERVER_HOURS: Phrase = "Jam saat posisi dibuka, menurut jam server broker.";

interface BreakdownProps {
  query: CachedQuery<Answer>;
  /** Of the period, as the screen tells it beside. */
  profit: number | undefined;
  by: BreakdownBy;
  onChange(by: BreakdownBy): void;
}

/**
 * Error and data are tested apart, so an error can stand above a table that is still there. The
 * waiting space needs both to be missing.
 */
export function Breakdown({ query: { data, error }, profit, by, onChange }: BreakdownProps) {
  const options = BREAKDOWN_GROUPS.map((group) => ({ value: group.by, label: t(group.label) }));
  // Serves as the heading of the first column and, in lower case, as part of the printed title.
  const label = options.find(({ value }) => value === by)?.label ?? by;
  // The two figures come from separate queries, so the comparison waits for both. The test is
  // against undefined because a profit of 0 is a figure to compare as well.
  const other = data && profit !== undefined && whyOtherTotal(profit, data.groups);
  return (
    <Section
      title={
        <>
          {t("Rincian hasil")}
          <span className="print-only"> {t("per {by}", { by: label.toLowerCase() })}</span>
        </>
      }
      control={<SegmentedChoice label={t("Kelompokkan per")} value={by} options={options} onChange={onChange} />}
    >
      {error && <ErrorText>{error}</ErrorText>}
      {data?.groups.length === 0 && <EmptyLine>{t("Belum ada trade tertutup di periode ini.")}</EmptyLine>}
      {data && data.groups.length > 0 && <Groups groups={data.groups} by={by} label={label} />}
      {other && <p className="figures-note">{other}</p>}
      {!data && !error && <div className="figures-waiting" />}
    </Section>
  );
}

/**
 * Needs at least one group, which `Breakdown` sees to: of an empty list, `every` would be true and
 * `Math.max` would give -Infinity.
 */
function Groups({ groups, by, label }: { groups: Answer["groups"]; by: BreakdownBy; label: string }) {
  // All or nothing: a single group without a WIB time keeps the whole table in the answer's order,
  // as it could not be placed among the others.
  const zoned = groups.every(({ wib }) => wib);
  // `toSorted` makes a new array, so the answer that the query holds keeps its order. The times
  // are compared as text, which puts "09" before "10".
  const rows = zoned ? groups.toSorted((a, b) => (a.wib ?? "").localeCompare(b.wib ?? "")) : groups;
  // The largest gain or loss, whichever is further from zero: of 50 and -80 it is 80, so both
  // directions share one scale.
  const max = Math.max(...groups.map(({ net_profit }) => Math.abs(net_profit)));
  // Symbol and side have no entry in `NOTES`, so they get no note. The sentence on summer time
  // below is left for sessions and for hours that were converted.
  const note = by === "hour" && !zoned ? SERVER_HOURS : NOTES[by];
  return (
    <>
      {note && (
        <p className="figures-note">
          {t(note)}
          {/* Only the broker's present offset from UTC is known. Weekdays stay on its own clock. */}
          {by !== "weekday" &&
            note !== SERVER_HOURS &&
            t(" Trade sebelum pergantian terakhir waktu musim panas di jam broker bisa meleset satu jam.")}
        </p>
      )}
      <table className="breakdown copyable">
        <thead>
          <tr>
            <th>{label}</th>
            <th className="breakdown-bars">{t("Profit bersih")}</th>
            <th className="num">Profit</th>
            <th className="num">Trade</th>
            <th className="num">Win rate</th>
            <th className="num">Profit factor</th>
          </tr>
        </thead>
        <tbody>
          {rows.map((row) => {
            const { name, under } = GROUP_NAMES[by](row, rows);
            // The group's own value is the key, so it has to be unique within an answer; the rows
            // may change places when sorted.
            return (
              <tr key={row.group}>
                <th scope="row">
                  {name} {under && <small className="figures-under">{under}</small>}
                </th>
                <td className="breakdown-bars">
                  <HalfBar value={row.net_profit} max={max} />
                </td>
                <td className="num">
                  <Amount value={row.net_profit} />
                </td>
                <td className="num">{formatNumber(row.trades, 0)}</td>
                <td className="num">{winRateText(row.wins, row.trades)}</td>
                <td className="num">{formatNumber(row.profit_factor)}</td>
              </tr>
            );
          })}
        </tbody>
      </table>
    </>
  );
}

/** Grows from a middle line, to the left for a loss. Its figure is read in the next cell. */
function HalfBar({ value, max }: { value: number; max: number }) {
  // A loss of 40 where the largest figure is 80 gives 0.5, drawn 25% wide, since a full bar takes
  // half the cell. If every group came out at zero, `max` is 0 and the share is set to 0 instead
  // of dividing by it.
  const share = max > 0 ? Math.min(1, Math.abs(value) / max) : 0;
  return <span className={`half-bar ${value < 0 ? "loss" : "gain"}`} style={{ width: `${share * 50}%` }} />;
}
