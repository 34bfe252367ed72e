import type { WatchBoardFinding, WatchBoardRound, WatchBoardWatch } from "../../shared/desks.ts";
import { locale, type Phrase, t } from "../../shared/i18n/t.ts";
import { because, toUser } from "../../shared/refusals/refusals.ts";
import type { TicketOutcome, WatchConfig, WatchSizing } from "../../shared/watch.ts";
import { wibDayStart } from "../../shared/wib.ts";
import { countedSince } from "../account/counted-since.ts";
import {
  dayClockText,
  decimalsOf,
  figureText,
  formatNumber,
  formatPrice,
  formatSigned,
  isToday,
  localClock,
  lotText,
  weekdayLong,
} from "../base/format.ts";
import { joined } from "../base/joined.ts";
import { hasUnknownFate, waitsForUser } from "../team/cases.ts";

/** Further away, a weekday's name would be taken for the nearer day of that name. */
const NAMED_MS = 6 * 86_400_000;

/** With the weekday, or the date where that is more than some days away. */
export function dayAndClockText(time: string | number, now: number): string {
  const day = new Date(time);
  if (isToday(time, now) || Math.abs(day.getTime() - now) > NAMED_MS) return dayClockText(time, now);
  return `${weekdayLong(day.getDay())} ${localClock(time)}`;
}

/** Beside what is counted "today": when that began, if it isn't the user's own day. */
export const todaySince = (): string => countedSince(wibDayStart(Date.now()));

/** When the day of a watch's limit begins. Not every user's own day does then. */
export function dayBeginsText(): string {
  const begun = wibDayStart(Date.now());
  return todaySince() === ""
    ? t("Hari baru mulai pukul 00.00 WIB.")
    : t("Hari baru mulai pukul 00.00 WIB ({time} di komputer ini).", { time: localClock(begun) });
}

export const sideText = (side: WatchBoardFinding["side"]): string => side.toUpperCase();

export const sizingText = (sizing: WatchSizing): string =>
  sizing.mode === "risk"
    ? t("risiko {p}% ekuitas per entry", { p: figureText(sizing.percent) })
    : t("lot tetap {lot}", { lot: lotText(sizing.lot) });

/** What a watch can't do on a netting account. */
export const nettingText = (entry: WatchConfig["entry"]): string =>
  joined(" ", toUser(because("netting_account")), entry === "auto" && t("Dengan entry otomatis, putarannya dilewati."));

export const rText = (r: number | null): string =>
  r === null ? "" : `${formatSigned(Math.abs(r) < 0.05 ? 0 : r, 1)} R`;

/** What the tokens cost at API prices. */
export const costText = (usd: number): string => `≈ $${formatNumber(usd, usd >= 10 ? 0 : usd >= 1 ? 2 : 3)}`;

const compactFormats = new Map<string, Intl.NumberFormat>();

export function compactNumber(count: number): string {
  const format =
    compactFormats.get(locale()) ?? new Intl.NumberFormat(locale(), { notation: "compact", maximumFractionDigits: 1 });
  compactFormats.set(locale(), format);
  return format.format(count);
}

/** Empty while nothing was used. A cost of 0 is one that nobody knows. */
export function usageText({ tokens, cost_usd }: { tokens: number; cost_usd: number }): string {
  const tok = compactNumber(tokens);
  if (tokens <= 0) return "";
  return cost_usd > 0 ? t("{tok} token, {cost}", { tok, cost: costText(cost_usd) }) : t("{n} token", { n: tok });
}

const OUTCOME_KINDS: Record<TicketOutcome["kind"], Phrase> = {
  tp: "Take profit kena",
  sl: "Stop loss kena",
  not_filled: "Tidak terisi",
  closed: "Ditutup sebelum SL atau TP",
};

export const outcomeKindText = ({ kind }: TicketOutcome): string => t(OUTCOME_KINDS[kind]);

/** An order that was never filled has risked nothing. */
export const outcomeRText = ({ kind, r }: TicketOutcome): string => (kind === "not_filled" ? "" : rText(r));

/** As a class name. */
export function outcomeTone({ kind, r, profit }: TicketOutcome): "gain" | "loss" | "muted" {
  const result = kind === "not_filled" ? 0 : (profit ?? r ?? 0);
  return result > 0 ? "gain" : result < 0 ? "loss" : "muted";
}

/** One of a finding's prices, with as many decimals as the longest of them: each may have lost its last zeros. */
export function priceText(
  { entry, sl, tp, void_beyond, outcome }: Pick<WatchBoardFinding, "entry" | "sl" | "tp" | "void_beyond" | "outcome">,
  price: number | null,
): string {
  const all = [entry, sl, tp, void_beyond, outcome?.entry, outcome?.exit];
  return formatPrice(price, Math.max(2, ...all.map((each) => decimalsOf(each ?? 0))));
}

/** Nothing where the stop risks nothing, or there is none. */
export function rewardText({ side, entry, sl, tp }: Pick<WatchBoardFinding, "side" | "entry" | "sl" | "tp">): string {
  if (entry === null || tp === null || !sl) return "–";
  const risk = side === "buy" ? entry - sl : sl - entry;
  return risk > 0 ? `1 : ${formatNumber(Math.abs(tp - entry) / risk, 1)}` : "–";
}

/** What it means that a watch is off. What the team holds for it is told by `teamHoldsText`. */
export function offText({
  tried,
  created_by,
  bare,
  open,
  team_holds,
}: Pick<WatchBoardWatch, "tried" | "created_by" | "bare" | "open" | "team_holds">): string {
  if (created_by !== "user" && !tried) return t("Dibuat AI dan belum Anda nyalakan.");
  if (open === 0 && team_holds > 0) return t("Mati.");
  return bare
    ? t("Mati. Order dan posisinya tetap di broker tanpa SL dan TP, sampai Anda menutupnya.")
    : t("Mati. Order dan posisinya tetap di broker dengan SL dan TP-nya, tetapi tidak ditinjau lagi.");
}

/** Of what a watch has handed to the team, since that goes on without it. */
export const teamHoldsText = ({ team_holds: n }: Pick<WatchBoardWatch, "team_holds">): string =>
  n > 0 ? t("Tim terus mengurus order dan posisi dari {n} peluangnya.", { n }) : "";

/** Of what a watch has found before its rule was changed, where that may still open a position. */
export function oldRuleText(findings: readonly Pick<WatchBoardFinding, "old_rule" | "status">[]): string {
  const count = (...of: WatchBoardFinding["status"][]) =>
    findings.filter(({ old_rule, status }) => old_rule && of.includes(status)).length;
  const [orders, ofTeam, waiting] = [count("sent"), count("handed"), count("waiting")];
  return joined(
    " ",
    orders > 0 &&
      t(
        "{n} order dari aturan lama masih di broker dan bisa terisi. Batalkan di kartunya, di Peluang, bila tidak lagi Anda inginkan.",
        { n: orders },
      ),
    ofTeam > 0 &&
      t("{n} order Tim dari aturan lama masih bisa terisi. Batalkan di Tim bila tidak lagi Anda inginkan.", {
        n: ofTeam,
      }),
    waiting > 0 && t("{n} peluang dari aturan lama masih menunggu keputusan Anda.", { n: waiting }),
  );
}

export function roundStatusText({ status, findings, actions }: WatchBoardRound) {
  if (status === "running") return { tone: "running", text: t("AI sedang menganalisa") };
  if (status === "skipped") return { tone: "free", text: t("Dilewati tanpa AI") };
  if (status === "failed") return { tone: "bad", text: t("Tidak selesai") };
  if (findings > 0) return { tone: "found", text: t("Peluang ditemukan") };
  return { tone: "plain", text: t(actions > 0 ? "Posisi diurus" : "AI memeriksa") };
}

/** What its own case has come to. */
function teamText(team: NonNullable<WatchBoardFinding["team"]>): string {
  const { status, summary, profit, currency, r } = team;
  if (waitsForUser(team)) return t("menunggu Eksekusi Anda");
  if (hasUnknownFate(team)) return t("order mungkin sudah terkirim");
  if (status === "waiting_entry") return t("ordernya menunggu harga");
  if (status === "active") return t("posisinya terbuka");
  if (profit !== null) {
    const result = {
      profit: `${formatSigned(profit, 2)} ${currency}`.trimEnd(),
      r: r === null ? "" : ` (${rText(r)})`,
    };
    return joined(" ", t("Posisi ditutup. Hasil {profit}{r}.", result), summary);
  }
  if (status === "reviewing") return summary || t("posisinya sudah ditutup");
  return status === "done" ? summary || t("selesai") : t("Tim masih bekerja");
}

export function findingStatusText({ status, status_note, team, created_at, valid_until }: WatchBoardFinding): string {
  const time = dayClockText(created_at);
  if (status === "handed" && team) {
    return t("Diserahkan ke Tim {time}, peluang #{id}: {what}", { time, id: team.id, what: teamText(team) });
  }
  if (status_note) return `${status_note} (${time})`;
  if (status === "expired") return t("Gugur {time}: masa berlakunya habis", { time: dayClockText(valid_until) });
  return t(status === "skipped" ? "Dilewati {time}" : "Ditemukan {time}", { time });
}
