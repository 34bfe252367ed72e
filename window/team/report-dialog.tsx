/*
 * Shows the team's 30-day summary and a table with one row per role, inside a dialog. The board
 * passed in is the only source of data: its summary feeds the lead sentences and the cost line,
 * its roles feed the rows. Nothing is fetched or stored here, so the figures change only when the
 * caller renders with another board. The shared list of grade options sets the order of both the
 * colour key and the bar segments, which keeps the two in step.
 */
import type { TeamBoardData } from "../../shared/desks.ts";
import { t } from "../../shared/i18n/t.ts";
import { grade } from "../../shared/team.ts";
import { Dialog } from "../base/widgets/dialog.tsx";
import { AutomaticTag, RoleName } from "./marks.tsx";
import { GRADE_LABELS, leftOutText, numberText, sentences, signedText } from "./texts.ts";
import "./dialogs.css";

type RoleRecord = TeamBoardData["roles"][number];

/**
 * Puts up to four parts together. Apart from the first, a part whose count is zero is passed as
 * false instead of as a sentence full of zeroes. With 5 cases, 3 executed, 1 vetoed and 2 closed,
 * the first sentence reads "5 peluang: 3 mengirim order, 1 ditolak manajer risiko." and the second
 * speaks of the 2 that closed. A null total is worded as 0.
 */
function leadText(summary: TeamBoardData["summary"]): string {
  const { cases, executed, vetoed, closed: n, wins, totalR, vetoRight: a, vetoGraded: b } = summary;
  return sentences(
    cases === 0
      ? t("Belum ada peluang dalam 30 hari terakhir.")
      : t("{cases} peluang: {executed} mengirim order, {vetoed} ditolak manajer risiko.", {
          cases,
          n: cases,
          executed,
          vetoed,
        }),
    n > 0 && t("{n} peluang sudah tutup, {wins} untung, hasil {r}R.", { n, wins, r: signedText(totalR ?? 0) }),
    leftOutText(summary),
    b > 0 && t("Reviewer menilai {a} dari {b} penolakan risiko tepat.", { a, b }),
  );
}

function RoleGrades({ of }: { of: RoleRecord }) {
  // Tested before the counts, because a reviewer without grades would otherwise read as "not
  // graded yet".
  if (of.role === "reviewer") return <span className="muted">{t("penilai, tidak dinilai")}</span>;
  // A grade with a count of zero gets no segment in the bar, though the text beside it still names
  // all three counts.
  const given = grade.options.filter((name) => of[name] > 0);
  if (given.length === 0) return <span className="muted">{t("belum dinilai")}</span>;
  // Each segment grows by its count, so 6 right, 3 partly and 1 wrong share the free width 6:3:1.
  // The bar is hidden from screen readers because the text after it gives the same counts.
  return (
    <div className="team-grades">
      <span aria-hidden="true">
        {given.map((name) => (
          <i key={name} data-grade={name} style={{ flexGrow: of[name] }} />
        ))}
      </span>
      {t("{a} tepat, {b} sebagian, {c} keliru", { a: of.right, b: of.partly, c: of.wrong })}
    </div>
  );
}

function RoleRow({ of }: { of: RoleRecord }) {
  // Only the executor gets the automatic tag and a dash for its tokens; a row with another role
  // prints its token count.
  const isProgram = of.role === "executor";
  return (
    <tr data-tt-rep-role={of.role}>
      <td>
        <RoleName role={of.role} /> {isProgram && <AutomaticTag />}
      </td>
      <td>{t("{n} peluang", { n: of.cases })}</td>
      <td>
        <RoleGrades of={of} />
      </td>
      <td className="num">{isProgram ? "–" : numberText(of.tokens, 0)}</td>
    </tr>
  );
}

/** How each role has done over the last 30 days. */
export function TeamReportDialog({ board: { summary, roles }, onClose }: { board: TeamBoardData; onClose(): void }) {
  // Rows are keyed by role, so a role may occur only once in the board's list. The sentence on
  // cost is added only when the cost is above zero.
  return (
    <Dialog title={t("Rapor tim, 30 hari terakhir")} className="team-dialog-wide" light closeButton onClose={onClose}>
      <div className="team-report copyable" data-tt-rep>
        <p>{leadText(summary)}</p>
        <p className="team-report-key team-small" aria-hidden="true">
          {grade.options.map((name) => (
            <span key={name}>
              <i data-grade={name} /> {t(GRADE_LABELS[name])}
            </span>
          ))}
        </p>
        <table>
          <thead>
            <tr>
              <th>{t("Peran")}</th>
              <th>{t("Bekerja")}</th>
              <th>{t("Penilaian reviewer")}</th>
              <th className="num">{t("Token")}</th>
            </tr>
          </thead>
          <tbody>
            {roles.map((one) => (
              <RoleRow key={one.role} of={one} />
            ))}
          </tbody>
        </table>
        <p className="team-small">
          {sentences(
            t(
              "Penilaian ditulis reviewer setelah tiap peluang selesai, dari apa yang diketahui saat keputusan diambil. Jumlah yang kecil belum membuktikan apa-apa.",
            ),
            summary.costUsd > 0 &&
              t("Pemakaian AI setara {usd} USD menurut harga API yang diketahui.", {
                usd: numberText(summary.costUsd, 2),
              }),
          )}
        </p>
      </div>
    </Dialog>
  );
}
