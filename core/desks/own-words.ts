import { aimOf, beyondOnly, concerns } from "../../shared/aims.ts";
import { type AskedSize, askedSize } from "../../shared/asked-size.ts";
import { keepsClosing } from "../../shared/closing-words.ts";
import { speaksOfDemo } from "../../shared/demo-words.ts";
import { forbidsSide, onlyEnds, wantsNoOrder } from "../../shared/no-order.ts";
import { oneLine } from "../../shared/one-line.ts";
import { saidNow } from "../../shared/said-when.ts";
import { spelled } from "../../shared/spelled.ts";
import { mayEnter, takenBack } from "../../shared/takes-back.ts";
import type { TeamCase } from "../../shared/team.ts";
import type { TradingAccount } from "../accounts/trading-account.ts";
import type { AccountInfo, SymbolInfo } from "../bridge/records.ts";
import { unitsPerUsd } from "../broker/usd-rates.ts";
import type { TradeGuard } from "../risk/guard.ts";
import type { Wish, Wishes } from "../risk/guard-options.ts";
import { ct } from "../text/ct.ts";
import { withoutMessages } from "./message-words.ts";
import { type AimedOrder, aimAt, mayRuleOut, wordsFor } from "./words-for.ts";

const wishesOn = ({ opts }: TradeGuard, since?: string): Wishes =>
  opts.wishes?.(since) ?? { preferences: [], notes: [], mayBeReal: true };

/** What they have written for all desks. */
const standingOn = (guard: TradeGuard): readonly string[] => {
  const { preferences, notes } = wishesOn(guard);
  return [...preferences, ...notes].map(({ text }) => text);
};

/**
 * What its user has written of a case. The first line of a watch's request is the program's own, with an AI's reason: what
 * they have told the watch stands below it.
 */
export const writtenOf = ({ trigger, request }: Pick<TeamCase, "trigger" | "request">): string =>
  trigger === "watch" ? request.split("\n").slice(1).join("\n") : request;

/** Beside a wish for the order, "tell me when there is news" wants none less. */
const wantsNone = ({ side, symbol }: AimedOrder, wish: string) =>
  wantsNoOrder(`${side} ${symbol}.\n${wish}`) || forbidsSide(side, wish);
export const MOST_QUOTED = 200;

function isAgainst(order: AimedOrder, said: string): boolean {
  const rest = beyondOnly(said, aimAt(order));
  return rest === undefined || wantsNone(order, wordsFor(order, rest));
}

/**
 * Whether somebody may have said since that they don't want what this work was to do. What only reports is never meant.
 * `elsewhere`: it was set in another talk, so only words that name orders or an instrument can be about it.
 */
export function isWorkAgainst(work: string, said: string, elsewhere = false): boolean {
  const own = aimOf(spelled(work));
  const back = takenBack(said).filter(({ isNamed }) => isNamed || !elsewhere);
  if (onlyEnds(work)) return back.some((one) => one.ends && concerns(one.said, { ...own, sides: [] }));
  if (wantsNoOrder(work) && !mayEnter(work)) return false;
  return back.some((one) => one.entries && concerns(one.said, own));
}

/** The same for an order that was set elsewhere: only words that name orders or its instrument can be about that one. */
export const isOrderAgainst = (order: AimedOrder, said: string): boolean =>
  takenBack(said).some((one) => one.entries && one.isNamed && concerns(one.said, aimAt(order)));

/** Why a desk leaves its orders to its user, whatever its own settings say. `said`: what they have told that desk. */
export function whyLeft(guard: TradeGuard, said: readonly string[], order: AimedOrder): string | undefined {
  const { preferences, notes, mayBeReal } = wishesOn(guard);
  const now = guard.timeOfDay();
  const standing = ({ text, at }: Wish) => saidNow(withoutMessages(text), new Date(at), now);
  if (mayBeReal && [...said, ...[...preferences, ...notes].map(standing)].some(speaksOfDemo)) {
    return ct("Order ini menunggu Anda, karena kata-kata Anda menyebut akun demo dan akun ini real.");
  }
  // Words against every order set how a desk sends them, unless its user has chosen otherwise with them in sight.
  if (said.some((text) => !wantsNoOrder(text) && isAgainst(order, spelled(text)))) {
    return ct("Order ini menunggu Anda, karena kata-kata Anda tidak menginginkannya.");
  }
  const holding = (wishes: readonly Wish[]) => wishes.find((wish) => isAgainst(order, standing(wish)))?.text;
  const preference = holding(preferences);
  const text = oneLine(preference ?? holding(notes) ?? "", MOST_QUOTED);
  if (!text) return undefined;
  return preference === undefined
    ? ct('Order ini menunggu Anda, karena catatan Anda di Pengaturan > AI: "{text}"', { text })
    : ct('Order ini menunggu Anda, karena preferensi Anda di Pengaturan > AI: "{text}"', { text });
}

/**
 * The newest that they have written `since` then and that may be about an order which nobody will look at again before it leaves. It
 * needs no ban in it: only what plainly isn't about that order is left out.
 */
export function writtenSince(guard: TradeGuard, order: AimedOrder, since: string): string | undefined {
  const { preferences, notes } = wishesOn(guard, since);
  const [newest] = [...preferences, ...notes]
    .filter(({ text }) => mayRuleOut(order, withoutMessages(text)))
    .sort((a, b) => b.at.localeCompare(a.at));
  return newest && oneLine(newest.text, MOST_QUOTED);
}

/** The same where an AI of the desk has read it out of its user's words. One that fills in every field leaves it empty. */
export const leftByAi = (why = ""): string | undefined =>
  why.trim() ? ct("Order ini menunggu Anda. Kata AI-nya: {why}", { why }) : undefined;

/** "Tunjukkan risiko dalam dolar" says how to tell, and nothing of the size. */
const TELLS =
  /^(?:(?:always|please|selalu|tolong) )*(?:show|tell|explain|report|write|answer|give me|tunjukkan|tampilkan|sebutkan|jelaskan|laporkan|tulis(?:kan)?|jawab|kabari|beri ?tahu)\b/i;

/** Within this factor of the market, "ask me above 2000 dollars" may tell a price. */
const NEAR = 2;

/** "Never more than 0.02 lot, even on gold" and "0.02 lot, because gold moves fast" are about all instruments. */
const OF_ALL =
  /\b(?:(?<!at )all|(?<=\S )also|too(?= ?(?:$|[^\w ]))|even|especially|mostly|including|(?<!(?:'d|would) )like|same|because|semua|juga|bahkan|apalagi|terutama|termasuk|seperti|karena)\b/;

/** All that may say something of the size of a desk's orders on these symbols. */
export function sizeWords(guard: TradeGuard, said: readonly string[], symbols: readonly string[]): string {
  const isMeant = (sentence: string) => {
    const plain = spelled(sentence.trim());
    return OF_ALL.test(plain) || symbols.some((symbol) => concerns(plain, aimAt({ symbol })));
  };
  const sentences = standingOn(guard)
    .flatMap((text) => text.split(/[.;!?](?=\s)|\n/))
    .filter(isMeant);
  const sizes = sentences.map((one) =>
    // "Over 20 dollars, ask me" says it in both of its clauses.
    askedSize(one)?.asksAbove
      ? one
      : one
          .split(/,(?=\s)/)
          .filter((clause) => !TELLS.test(clause.trim()))
          .join(","),
  );
  return [...said, ...sizes].join("\n");
}

/**
 * What they ask of the size of an order on this account: losses in money as shares of the equity, the smallest lot as the
 * symbol's. Vague where a currency can't be converted, where an amount may be a price of this symbol instead, and where a total
 * may be passed by what is there already.
 */
export async function sizeAsked(
  { broker, guard }: Pick<TradingAccount, "broker" | "guard">,
  said: readonly string[],
  { equity, currency }: Pick<AccountInfo, "equity" | "currency">,
  { symbol, volume_min, bid }: Pick<SymbolInfo, "symbol" | "volume_min" | "bid">,
): Promise<AskedSize | undefined> {
  const asked = askedSize(sizeWords(guard, said, [symbol]));
  if (!asked) return undefined;
  const units = (of: string) => (of === currency ? 1 : of === "USD" ? unitsPerUsd(currency) : undefined);
  const shares = Object.entries(asked.money ?? {}).map(
    ([of, amount]) => (amount * (units(of) ?? Number.NaN) * 100) / equity,
  );
  const least = (...figures: (number | undefined)[]) => {
    const named = figures.filter((figure) => figure !== undefined);
    return named.length > 0 ? Math.min(...named) : undefined;
  };
  const percent = least(asked.percent, ...shares);
  const isShared =
    asked.isTotal &&
    (await Promise.all([broker.checked.getPositions(), broker.checked.getPendingOrders()])).flat().length > 0;
  const isPrice = asked.prices?.some((amount) => amount > bid / NEAR && amount < bid * NEAR);
  return {
    ...asked,
    percent,
    lot: least(asked.lot, asked.isLeast && volume_min),
    isVague: asked.isVague || isPrice || isShared || Number.isNaN(percent),
  };
}

/** Whether its user closes positions by themselves: their stop is all that ends them here. */
export const closesAlone = (guard: TradeGuard, said: readonly string[]): boolean =>
  [...said, ...standingOn(guard)].some(keepsClosing);
