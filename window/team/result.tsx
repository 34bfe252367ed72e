/*
 * Shows how a case came out: the profit and R of a closed trade, then the reviewer's grades with
 * their reasons. CaseResult decides whether there is anything to show, and either block can stand
 * without the other. The data comes from the case passed in; only the currency is taken from the
 * app's context, and the reviewer's reasons pass through the hidden-numbers hook before they are
 * shown.
 */
import { t } from "../../shared/i18n/t.ts";
import type { TeamExecution, TeamReview } from "../../shared/team.ts";
import { useAsShown } from "../account/hidden-numbers.ts";
import { useApp } from "../base/app-context.ts";
import { StatusChip } from "../base/widgets/status-chip.tsx";
import type { ShownCase } from "./cases.ts";
import { RoleName } from "./marks.tsx";
import { GRADE_LABELS, numberText, positionText, signedText } from "./texts.ts";

/**
 * Words how long a trade was open, in whole minutes below 120 and in hours from there on: 119
 * stays "119 menit", while 150 becomes 150 / 60 = 2.5 hours. The floor of 1 keeps a trade of a few
 * seconds from reading as 0 minutes. Both arguments must be dates that Date.parse can read.
 */
function openForText(from: string, to: string): string {
  const minutes = Math.max(1, Math.round((Date.parse(to) - Date.parse(from)) / 60_000));
  return minutes < 120
    ? t("terbuka {n} menit", { n: minutes })
    : t("terbuka {n} jam", { n: numberText(minutes / 60, 1) });
}

function ClosedTrade({ one, trade, closedAt }: { one: ShownCase; trade: TeamExecution; closedAt: string }) {
  const { currency } = useApp();
  const { profit, r, price, lot } = trade;
  // Facts that aren't known are false here and filtered out before the join, so no stray commas
  // appear. Without a fill time, the duration is counted from when the order was sent. A profit of
  // exactly 0 counts as a gain, here and in the figure.
  const facts = [
    positionText(one, lot),
    price !== null && t("masuk {price}", { price: numberText(price) }),
    openForText(trade.filled_at ?? trade.sent_at, closedAt),
    profit !== null && (profit >= 0 ? t("untung") : t("rugi")),
  ];
  return (
    <div>
      <p className="team-result-figure">
        {profit === null ? (
          <b data-tt-big>{t("Hasil belum terbaca")}</b>
        ) : (
          <b data-tt-big className={profit >= 0 ? "gain" : "loss"}>
            <small>{profit >= 0 ? "▲" : "▼"}</small> {signedText(profit)} {currency}
          </b>
        )}
        {r !== null && <span>{signedText(r)}R</span>}
      </p>
      <p className="muted">{facts.filter(Boolean).join(", ")}</p>
    </div>
  );
}

const GRADE_TONES = { right: "good", partly: "unsure", wrong: "bad" } as const;

/**
 * The row key joins role and reason, so one role may be graded more than once as long as the
 * reasons differ.
 */
function Grades({ grades }: Pick<TeamReview, "grades">) {
  const asShown = useAsShown();
  return (
    <table data-tt-grades>
      <thead>
        <tr>
          <th>{t("Peran")}</th>
          <th>{t("Penilaian")}</th>
          <th>{t("Alasan")}</th>
        </tr>
      </thead>
      <tbody>
        {grades.map(({ role, grade, why }) => (
          <tr key={`${role} ${why}`}>
            <td>
              <RoleName role={role} />
            </td>
            <td>
              <StatusChip tone={GRADE_TONES[grade]} text={t(GRADE_LABELS[grade])} />
            </td>
            <td>{asShown(why)}</td>
          </tr>
        ))}
      </tbody>
    </table>
  );
}

/** What the trade came to, and what the reviewer thought of each role. */
export function CaseResult({ one }: { one: ShownCase }) {
  const { execution } = one;
  const grades = one.review?.grades ?? [];
  // A closed trade is shown whatever the status, but grades on their own wait until the case is
  // done. A rejected case that is done and has grades thus shows only the table; the same case
  // while still under review shows nothing.
  if (!execution?.closed_at && (one.status !== "done" || grades.length === 0)) return null;
  return (
    <div className="team-result copyable" data-tt-result>
      {execution?.closed_at && <ClosedTrade one={one} trade={execution} closedAt={execution.closed_at} />}
      {grades.length > 0 && <Grades grades={grades} />}
    </div>
  );
}
