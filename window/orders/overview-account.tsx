/*
 * Shows the account's worth, its closed results and its margin as three blocks side by side in one
 * section. The account and the closed profit come from separate hooks and may arrive at different
 * times, so each figure copes with its own source being absent and the headings stand from the
 * start. FigureList and Figure give the last two blocks their shape. The bar under the equity
 * takes its proportions from floatingSplit, and its legend repeats the same result in words and
 * numbers.
 */
import type { ReactNode } from "react";
import { t } from "../../shared/i18n/t.ts";
import { CountedSince, Equity, FreeMargin, MarginLevel, SignedValue, UsdNote } from "../account/figures.tsx";
import { useClosedProfit } from "../account/use-trade-profit.ts";
import { useAccount, useApp } from "../base/app-context.ts";
import { decimalsOf, formatAmount, formatNumber } from "../base/format.ts";
import { isUnlimitedLeverage } from "../slip/figures.ts";
import { floatingSplit } from "./floating-split.ts";
import "./overview-account.css";

/** What the account is worth, what it has brought, and what its margin still allows. */
export function OverviewAccount() {
  const { currency } = useApp();
  const { data: account } = useAccount();
  const closed = useClosedProfit();
  return (
    <section className="overview-account" aria-label={t("Akun")}>
      <div className="overview-equity">
        <h2>Equity</h2>
        <p>
          <span className="overview-equity-amount copyable">
            {account ? <Equity account={account}>{formatAmount(account.equity)}</Equity> : "–"}
          </span>{" "}
          {currency} <UsdNote value={account?.equity} />
        </p>
        {account && <FloatingSplitBar balance={account.balance} floating={account.floating_profit} />}
      </div>
      <FigureList title={t("Hasil ditutup")}>
        <Figure term={t("Hari ini")} since={closed?.today.since}>
          <SignedValue value={closed?.today.net} /> <UsdNote value={closed?.today.net} signed />
        </Figure>
        <Figure term={t("Minggu ini")} since={closed?.week.since}>
          <SignedValue value={closed?.week.net} /> <UsdNote value={closed?.week.net} signed />
        </Figure>
      </FigureList>
      <FigureList title="Margin">
        <Figure term={t("Dipakai")}>{formatAmount(account?.margin)}</Figure>
        <Figure term={t("Bebas")}>{account ? <FreeMargin account={account} /> : "–"}</Figure>
        <Figure term="Margin level">{account ? <MarginLevel account={account} /> : "–"}</Figure>
        <Figure term="Leverage">{account ? leverageText(account.leverage) : "–"}</Figure>
      </FigureList>
    </section>
  );
}

/**
 * A leverage of 500 reads "1:500"; one that counts as unlimited is put in words, since its number
 * would tell nothing.
 */
const leverageText = (leverage: number) => (isUnlimitedLeverage(leverage) ? t("Tak terbatas") : `1:${leverage}`);

/**
 * The children land directly in a `dl`, so they have to be groups of `dt` and `dd` such as Figure
 * draws.
 */
function FigureList({ title, children }: { title: string; children: ReactNode }) {
  return (
    <div>
      <h2>{title}</h2>
      <dl className="overview-figures">{children}</dl>
    </div>
  );
}

/**
 * Only the closed results pass `since`. For the margin figures it stays undefined and CountedSince
 * gets just that.
 */
function Figure({ term, since, children }: { term: string; since?: number; children: ReactNode }) {
  return (
    <div>
      <dt>
        {term} <CountedSince start={since} />
      </dt>
      <dd>{children}</dd>
    </div>
  );
}

/** How much of the equity is still in the market. */
function FloatingSplitBar({ balance, floating }: { balance: number; floating: number }) {
  // The bar and the percentage measure different things. With a balance of 1000, a loss of 250
  // gives 25 for both, but a gain of 1000 gives a share of 100 and a bar of 50, as the gain is
  // then half of the whole width.
  const { bar, share: percent, shown } = floatingSplit(balance, floating);
  // Without a balance there is no percentage, and both the spoken label and the legend then leave
  // it out.
  const share = percent === undefined ? undefined : formatNumber(percent, decimalsOf(percent));
  const loss = floating < 0;
  // Two whole sentences rather than one with a word put in, so that each can be translated by
  // itself.
  const spoken = loss ? "Floating rugi {share}% dari balance" : "Floating untung {share}% dari balance";
  // A balance of zero or less has no width to divide, so the bar is left out and only the legend
  // stays. The two spans share the width by flexGrow: a bar of 25 stands against 75. A bar of 0.42
  // is raised to 1 against 99.58, which keeps a tiny result visible.
  return (
    <>
      {balance > 0 && (
        <div
          className="floating-split"
          role="img"
          aria-label={shown && share !== undefined ? t(spoken, { share }) : t("Tidak ada floating")}
        >
          <span style={{ flexGrow: shown ? 100 - bar : 100 }} />
          {shown && (
            <span
              className={loss ? "floating-split-loss" : "floating-split-gain"}
              style={{ flexGrow: Math.max(bar, 1) }}
            />
          )}
        </div>
      )}
      <dl className="floating-split-legend">
        <div>
          <dt>Balance</dt>
          <dd>
            {formatAmount(balance)} <UsdNote value={balance} />
          </dd>
        </div>
        <div>
          <dt>Floating</dt>
          <dd>
            <SignedValue value={floating} />{" "}
            {shown && share !== undefined && (
              <span className="floating-share">{t("{share}% dari balance", { share })}</span>
            )}{" "}
            <UsdNote value={floating} signed />
          </dd>
        </div>
      </dl>
    </>
  );
}
