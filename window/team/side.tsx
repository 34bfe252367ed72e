/*
 * Draws the column of figures beside a case: risk checks, the locked plan, the AI usage and the
 * last 30 days. The first three need a shown case, the last only a board whose summary counts at
 * least one case. Sections leave themselves out when they have nothing to show, so the column can
 * be nearly empty. Everything is read from the case and board passed in; nothing here changes
 * them.
 */
import type { ComponentProps, ReactNode } from "react";
import type { TeamBoardData } from "../../shared/desks.ts";
import { t } from "../../shared/i18n/t.ts";
import type { RiskCheck } from "../../shared/team.ts";
import { checkTexts, isFound } from "../../shared/team-checks.ts";
import { stripSymbolSuffix } from "../account/account.ts";
import { paidText } from "../base/paid-text.ts";
import { Icon } from "../base/widgets/icons.tsx";
import type { ShownCase } from "./cases.ts";
import { useTimeLeft } from "./marks.tsx";
import { sentLot } from "./notes.ts";
import { teamRoleName } from "./roles.ts";
import {
  entryRangeText,
  leftOutText,
  numberText,
  ruleFigures,
  sentences,
  signedText,
  splitText,
  targetsText,
} from "./texts.ts";
import "./side.css";

/**
 * Takes name and children out first and spreads the rest on the wrapper, so attributes such as
 * `data-tt-split` land on the div and not on the value.
 */
const Fact = ({ name, children, ...marks }: { name: ReactNode } & ComponentProps<"div">) => (
  <div {...marks}>
    <dt>{name}</dt>
    <dd>{children}</dd>
  </div>
);

function CheckMark(check: RiskCheck) {
  // Only a hard check that fails gets the cross, and only a check that passed with something found
  // gets the tick. Everything else is a warning: a soft check that fails, but also a check that is
  // ok without a finding.
  const [icon, look, said] =
    check.hard && !check.ok
      ? (["t-no", "loss", t("Gagal")] as const)
      : check.ok && isFound(check)
        ? (["t-ok", "gain", t("Lolos")] as const)
        : (["t-warn", "warn", t("Peringatan")] as const);
  // The icon alone says nothing to a screen reader, so the verdict is given as the label of an
  // image.
  return (
    <span className={look} role="img" aria-label={said}>
      <Icon name={icon} size={15} />
    </span>
  );
}

const RiskChecks = ({ checks }: { checks: readonly RiskCheck[] }) => (
  <section data-tt-checks>
    <h3>
      <Icon name="r-risk" size={15} />
      {t("Hitungan risiko")}
    </h3>
    <ul className="team-checks">
      {checks.map((check) => {
        const { name, found } = checkTexts(check);
        return (
          <li key={check.id}>
            <CheckMark {...check} />
            <p>
              <span className="muted">{name}</span> <span>{found}</span>
            </p>
          </li>
        );
      })}
    </ul>
    <p className="team-small">
      {t("Dihitung aplikasi. Tanda silang menolak rencana; tanda segitiga ditimbang manajer risiko.")}
    </p>
  </section>
);

/**
 * A component of its own because it calls a hook: LockedPlan returns early and shows this only at
 * times, and hooks may not be called conditionally.
 */
const ValidFor = ({ until }: { until: string }) => (
  <Fact name={t("Berlaku")}>{t("sisa {time}", { time: useTimeLeft(Date.parse(until)) })}</Fact>
);

function LockedPlan({ one }: { one: ShownCase }) {
  const { plan, risk, execution, symbol, status } = one;
  const { lot: worked, approved_lot: approved, approved_lot_split: split, approval_expires_at: until } = risk;
  // The lot that was sent comes first, then the approved one, then that of the execution. With
  // none of them there is nothing locked, and the section is left out.
  const lot = sentLot(one) ?? approved ?? execution?.lot ?? null;
  if (!plan || lot === null) return null;
  const rules = ruleFigures(plan);
  // The worked-out lot is struck through only when the final one is smaller: 0.10 worked and 0.05
  // approved shows both, equal lots show one. The split per target belongs to the approved lot, so
  // it is hidden once the shown lot differs, as its parts would no longer add up to it. The time
  // left matters only while the approval is waiting to be used.
  return (
    <section data-tt-lock>
      <h3>
        <Icon name="t-lock" size={15} />
        {t("Rencana terkunci")}
      </h3>
      <dl>
        <Fact name={t("Simbol, arah")}>
          {stripSymbolSuffix(symbol)} {plan.side}
        </Fact>
        <Fact name="Entry">
          {plan.order_type} {entryRangeText(plan)}
        </Fact>
        <Fact name="SL">{numberText(plan.sl)}</Fact>
        <Fact name="TP">{targetsText(plan)}</Fact>
        {rules.map(([name, value]) => (
          <Fact key={name} name={name}>
            {value}
          </Fact>
        ))}
        <Fact name="Lot">
          {worked !== null && lot < worked && <s className="muted">{numberText(worked)}</s>} {numberText(lot)}
        </Fact>
        {split && split.length > 1 && lot === approved && (
          <Fact name={t("Per target")} data-tt-split>
            {splitText(split)}
          </Fact>
        )}
        {status === "approved" && until && <ValidFor until={until} />}
      </dl>
      <p className="team-small">
        {sentences(
          t("Aplikasi hanya mengirim persis isi ini. Batas risiko Anda tetap berlaku di atasnya."),
          rules.length > 0 && t("Break-even dan trailing stop hanya berjalan selama MT5 terbuka."),
        )}
      </p>
    </section>
  );
}

function Usage({ usage }: Pick<ShownCase, "usage">) {
  const roles = Object.entries(usage);
  if (roles.length === 0) return null;
  // A role without a known cost counts as 0, so the sum covers only the roles whose cost is known.
  // At 0 the sentence on cost is dropped.
  const cost = roles.reduce((sum, [, { cost_usd = 0 }]) => sum + cost_usd, 0);
  // Services pass through a Set, so three roles on two services give two sentences on payment, not
  // three.
  return (
    <section data-tt-usage>
      <h3>{t("Pemakaian AI")}</h3>
      <dl>
        {roles.map(([role, { tokens }]) => (
          <Fact key={role} name={teamRoleName(role)}>
            {t("{n} token", { n: numberText(tokens, 0) })}
          </Fact>
        ))}
      </dl>
      <p className="team-small">
        {sentences(
          ...[...new Set(roles.map(([, { service }]) => service))].map(paidText),
          cost > 0 && t("Setara {usd} USD menurut harga API.", { usd: numberText(cost, 3) }),
        )}
      </p>
    </section>
  );
}

/**
 * A null total shows a dash, which keeps "no result yet" apart from a real 0R; that one is styled
 * as a gain. While no veto has been graded, a sentence explains when grading happens instead of
 * claiming "0 of 0".
 */
function LastDays({ summary }: Pick<TeamBoardData, "summary">) {
  const { cases, executed, vetoed, totalR, closed, vetoRight: a, vetoGraded: b } = summary;
  return (
    <section data-tt-trust>
      <h3>{t("30 hari terakhir")}</h3>
      <dl className="team-figures">
        <Fact name={t("Peluang")}>{numberText(cases)}</Fact>
        <Fact name={t("Order dikirim")}>{numberText(executed)}</Fact>
        <Fact name={t("Ditolak risiko")}>{numberText(vetoed)}</Fact>
        <Fact name={t("Hasil")}>
          {totalR === null ? "–" : <span className={totalR >= 0 ? "gain" : "loss"}>{signedText(totalR)}R</span>}
        </Fact>
      </dl>
      <p className="team-small">
        {sentences(
          b > 0
            ? t("Reviewer menilai {a} dari {b} penolakan risiko tepat.", { a, b })
            : t("Penolakan risiko dinilai reviewer setelah peluang selesai."),
          closed > 0 && t("Hasil dari {n} peluang yang sudah tutup.", { n: closed }),
          leftOutText(summary),
        )}
      </p>
    </section>
  );
}

/** What the program itself vouches for: its arithmetic, what it will send, what it cost, how the team has done. */
export const SideColumn = ({ one, board }: { one: ShownCase | undefined; board: TeamBoardData | undefined }) => (
  // biome-ignore lint/a11y/noNoninteractiveTabindex: the keyboard scrolls it
  <aside className="team-side copyable" tabIndex={0} aria-label={t("Angka peluang dan tim")}>
    {one && one.risk.checks.length > 0 && <RiskChecks checks={one.risk.checks} />}
    {one && <LockedPlan one={one} />}
    {one && <Usage usage={one.usage} />}
    {board && board.summary.cases > 0 && <LastDays summary={board.summary} />}
  </aside>
);
