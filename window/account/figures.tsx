/*
 * Renders the figures of an account: signed amounts, their worth in dollars, margin level, equity,
 * free margin and the side of an order. The margin figures first ask for a state; "ok" gives the
 * bare figure, and other states wrap it in one shared warning with a tip. Signs and warnings are
 * also put into words that are visually hidden, so that nothing depends on colour alone. The
 * dollar note reads the active account from context, while the others get their figures as props.
 */
import type { ReactNode } from "react";
import { equityState, type MarginFigures, type MarginState, marginState } from "../../core/analysis/margin-state.ts";
import { type Phrase, t } from "../../shared/i18n/t.ts";
import { type AccountFigures, useAccount, useApp } from "../base/app-context.ts";
import { formatNumber, formatSigned, formatWithUnit } from "../base/format.ts";
import { Tip } from "../base/widgets/tip.tsx";
import { freeMarginState, toUsdAmount } from "./account.ts";
import { countedSince } from "./counted-since.ts";
import "./figures.css";

/** Gain and loss by sign, arrow and word; colour only repeats it. */
export function SignedValue({ value, digits = 2 }: { value: number | null | undefined; digits?: number }) {
  // `Number.isFinite` converts nothing, so null, undefined, NaN and infinities all end here as a
  // dash. The `value!` below relies on that.
  if (!Number.isFinite(value)) return <>–</>;
  const way = value! > 0 ? "up" : value! < 0 ? "down" : "flat";
  return (
    <span className="signed-value" data-way={way}>
      {way !== "flat" && <span aria-hidden="true">{way === "up" ? "▲" : "▼"}</span>}
      {formatSigned(value, digits)}
      {way !== "flat" && <span className="unseen"> {way === "up" ? t("untung") : t("rugi")}</span>}
    </span>
  );
}

/** A signed amount in its colour, where there is no room for the arrow. One that isn't known is a dash. */
export function Amount({ value, currency }: { value: number; currency?: string }) {
  // NaN fails both comparisons and so gets no colour; its currency is left out as well.
  return (
    <span className={value > 0 ? "gain" : value < 0 ? "loss" : undefined}>
      {formatSigned(value)}
      {currency && Number.isFinite(value) && <small> {currency}</small>}
    </span>
  );
}

/**
 * Compared with undefined, as a start of 0 is a valid time. The `false` that comes out otherwise
 * is rendered as nothing.
 */
export const CountedSince = ({ start }: { start: number | undefined }) => start !== undefined && countedSince(start);

/** What an amount of the active account is in dollars; nothing for an account in dollars, or without a rate. */
export function UsdNote({ value, signed = false }: { value: number | null | undefined; signed?: boolean }) {
  const { currency } = useApp();
  const { data } = useAccount();
  if (typeof value !== "number" || Number.isNaN(value) || !currency || currency.toUpperCase() === "USD") return null;
  // With a rate of 1/150, −15,000 JPY come to −100 dollars. Undefined means that there is no rate
  // to go by, and then no note is shown.
  const usd = toUsdAmount(value, currency, data?.usd_per_unit);
  if (usd === undefined) return null;
  const amount = formatNumber(Math.abs(usd));
  // Decided on the written amount, not on the number: a loss too small to show reads as plain
  // zero, without a minus. A plus appears only where `signed` asks for it.
  const sign = amount === formatNumber(0) ? "" : usd < 0 ? "−" : signed ? "+" : "";
  // Cents convert at a fixed 100 to the dollar, so without a source the tip states that rate
  // instead.
  const source = data?.usd_rate_source;
  return (
    <Tip text={source ? t("Kurs broker, dari {source}", { source }) : "1 USD = 100 USC"}>
      <span className="usd-note">
        ≈ {sign}
        {amount} USD
      </span>
    </Tip>
  );
}

/**
 * "ok" has no words because callers return before looking them up. A state added to `MarginState`
 * fails to compile until it has words here.
 */
const MARGIN_WORDS = {
  caution: "mendekati margin call",
  danger: "di bawah batas margin call",
} as const satisfies Record<Exclude<MarginState, "ok">, Phrase>;

/** A figure that asks for attention, and says why. */
function Warned(props: { state: MarginState; mark?: string; why: string; word: string; children: ReactNode }) {
  // The mark is hidden from screen readers, which get `word` after the figure instead.
  return (
    <Tip text={props.why}>
      <span className={props.state === "danger" ? "loss" : "warn"} data-margin={props.state}>
        {props.mark && <span aria-hidden="true">{props.mark} </span>}
        {props.children}
        <span className="unseen">, {props.word}</span>
      </span>
    </Tip>
  );
}

export function MarginLevel({ account }: { account: MarginFigures }) {
  // A level of 0 is shown as a dash too, like one that is missing.
  if (!account.margin_level_pct) return <>–</>;
  const state = marginState(account);
  const level = `${formatNumber(account.margin_level_pct, 0)}%`;
  if (state === "ok") return <>{level}</>;
  const word = t(MARGIN_WORDS[state]);
  // Here the broker's margin call level is a percentage; `Equity` writes the same field as an
  // amount of money.
  const limit = formatNumber(account.margin_call_level, 0);
  return (
    <Warned
      state={state}
      mark={state === "danger" ? "▼" : "!"}
      why={t("Margin level {word} (batas broker {n}%)", { word, n: limit })}
      word={word}
    >
      {level}
    </Warned>
  );
}

/** The equity as its screen writes it, marked where the broker's margin call is an amount that it comes close to. */
export function Equity(props: {
  account: MarginFigures & Pick<AccountFigures, "equity" | "currency">;
  children: ReactNode;
}) {
  const { account, children } = props;
  // The state comes from the account's figures, not from `children`, so the caller may format the
  // equity in its own way.
  const state = equityState(account);
  if (state === "ok") return <>{children}</>;
  const word = t(MARGIN_WORDS[state]);
  const amount = formatWithUnit(account.margin_call_level, account.currency);
  return (
    <Warned
      state={state}
      mark={state === "danger" ? "▼" : "!"}
      why={t("Equity {word} (batas broker {amount})", { word, amount })}
      word={word}
    >
      {children}
    </Warned>
  );
}

export function FreeMargin({ account }: { account: AccountFigures }) {
  const amount = formatNumber(account.free_margin);
  // There is no caution stage here: whatever isn't "ok" is shown as danger.
  if (freeMarginState(account) === "ok") return <>{amount}</>;
  return (
    <Warned state="danger" why={t("Tidak ada margin bebas tersisa")} word={t("tidak ada margin bebas tersisa")}>
      {amount}
    </Warned>
  );
}

/** An order's or deal's side, such as "BUY_LIMIT". */
export function SideLabel({ side }: { side: string }) {
  // "BUY_LIMIT" gets the up arrow and reads "BUY LIMIT"; a side that doesn't start with BUY is
  // drawn as a sell.
  const buys = side.startsWith("BUY");
  return (
    <span className={`side-label ${buys ? "gain" : "loss"}`}>
      <span aria-hidden="true">{buys ? "▲" : "▼"}</span> {side.replaceAll("_", " ")}
    </span>
  );
}
