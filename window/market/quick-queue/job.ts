import type { Side, TradeReply } from "../../../core/bridge/records.ts";
import { t } from "../../../shared/i18n/t.ts";
import { toUser } from "../../../shared/refusals/refusals.ts";
import type { Reason } from "../../../shared/refusals/wording.ts";
import { roundTo } from "../../base/chart/view/numbers.ts";
import type { Actor } from "../../base/data/actor.ts";
import { formatNumber, lotText } from "../../base/format.ts";
import { sideName } from "../../base/type-name.ts";

/** A click on Sell or Buy: what the screen showed at that moment. */
export interface QuickClick {
  account: string;
  symbol: string;
  side: Side;
  lot: number;
  digits: number;
  /** The ask for a buy, the bid for a sell. */
  click: number | undefined;
}

/** What `preview_order` is asked. */
export const marketOrder = ({ account, symbol, side, lot }: QuickClick) =>
  ({ account, symbol, side, type: "market", volume: lot }) as const;

/** Each state, and what it is counted as. */
export const JOB_GROUPS = {
  queue: "waiting",
  fly: "flying",
  sent: "sent",
  dry: "validated",
  unknown: "unsure",
  /** Its answer was lost, and its user has looked what became of it. */
  checked: "checked",
  fail: "bad",
  full: "bad",
  hold: "bad",
  old: "cancelled",
  /** Its AI could wait no longer for what came of it. */
  late: "cancelled",
  cut: "cancelled",
  stop: "cancelled",
} as const;

export type JobState = keyof typeof JOB_GROUPS;

export interface Fill {
  order?: number;
  fill?: number;
  /** The lots that were filled, where these are fewer than were asked for. */
  part?: number;
  /** What was open on the other side, and stays open. */
  against?: { held: Side; volume: number };
  /** Why the pause around news was not kept, where MT5 told no calendar. */
  unkept?: Reason;
  /** Why MT5 would have sent nothing, where an order was only validated. */
  blocked?: Reason;
  /** The fill less the price at the click. */
  gap?: number;
}

export interface BeastJob extends QuickClick, Fill {
  /** The AI that clicked, if one did. */
  actor?: Actor;
  id: number;
  /** When it was clicked. */
  t0: number;
  /** When its turn came. */
  begun?: number;
  st: JobState;
  why?: string;
  /** The order whose refusal or silence has ended its waiting. */
  behind?: number;
  /** Of an order whose answer was lost, also once it is known what became of it. */
  token?: string;
  /** Of a refusal. */
  reasons?: readonly Reason[];
  /** Shows its slip. */
  ask?(): void;
}

export const isLive = ({ st }: BeastJob): boolean => st === "queue" || st === "fly";
/** It never left, and that wasn't its user's doing. */
export const isUnsent = ({ st }: BeastJob): boolean => ["bad", "cancelled"].includes(JOB_GROUPS[st]) && st !== "stop";
export const isGood = ({ st }: BeastJob): boolean => st === "sent" || st === "dry" || st === "checked";
const isProblem = (job: BeastJob): boolean =>
  job.st === "unknown" || JOB_GROUPS[job.st] === "bad" || unexpectedText(job) !== "";

/** The newest problem, unless an order has gone well since. It may be an order that was sent, but did other than was meant. */
export function latestProblem(jobs: readonly BeastJob[]): BeastJob | undefined {
  const last = jobs.findLast((job) => isProblem(job) || isGood(job));
  return last && isProblem(last) ? last : undefined;
}

export function fillOf(reply: TradeReply, { click, digits, lot }: QuickClick): Fill {
  const { order, fill_price: fill, filled_volume: filled = lot, why = [] } = reply;
  const part = filled < lot ? filled : undefined;
  const against = why.find(({ code }) => code === "opposite_held")?.facts as Fill["against"];
  const unkept = why.find(({ code }) => code === "news_unread");
  const blocked = why.find(({ code }) => code === "trading_blocked_now");
  const told = { order, part, against, unkept, blocked };
  if (!fill || fill < 0) return told;
  return { ...told, fill, gap: click === undefined ? undefined : roundTo(fill - click, digits) };
}

const partText = ({ part }: Fill): string | undefined =>
  part === undefined ? undefined : t("Baru {lots} lot yang terisi.", { lots: lotText(part) });

/** Whoever wanted to get out by the other button must hear that they are in twice. */
const againstText = ({ against }: Fill): string | undefined =>
  against &&
  t("Ini tidak menutup {name} {lots} lot Anda: keduanya terbuka sekarang.", {
    name: sideName(against.held),
    lots: lotText(against.volume),
  });

/** What an order that went through did otherwise than its user meant, or would have done. */
export const unexpectedText = (fill: Fill): string =>
  [fill.blocked && toUser(fill.blocked), againstText(fill), partText(fill)].filter(Boolean).join(" ");

export const unkeptText = ({ unkept }: Fill): string | undefined => unkept && toUser(unkept);

/** "Buy 0,10" */
export const orderName = ({ side, lot }: QuickClick): string => `${sideName(side)} ${lotText(lot)}`;

/** How far a fill is from the price at the click, and whether that is good. */
export function gapText(gap: number, { side, digits }: Pick<QuickClick, "side" | "digits">): string {
  const isBetter = side === "BUY" ? gap < 0 : gap > 0;
  return t(isBetter ? "lebih baik {gap}" : "lebih buruk {gap}", { gap: formatNumber(Math.abs(gap), digits) });
}

function fillText({ fill, gap, order, ...click }: BeastJob): string {
  if (fill === undefined) return order ? t("Terkirim, order #{order}", { order }) : t("Terkirim");
  const price = formatNumber(fill, click.digits);
  if (gap === undefined) return t("Terisi di {price}.", { price });
  if (gap === 0) return t("Terisi {price}, sama dengan harga klik", { price });
  return t("Terisi {price}, {gap}", { price, gap: gapText(gap, click) });
}

function sentText(job: BeastJob): string {
  const [text, unkept] = [fillText(job), unkeptText(job)];
  const filled = unkept ? `${text.replace(/\.$/, "")}. ${unkept}` : text;
  // First, since the strip may have no room for all of it.
  return [unexpectedText(job), filled].filter(Boolean).join(" ");
}

export function beastJobText(job: BeastJob, limit: number, ageSec: number): string {
  const { why = "" } = job;
  const texts: Record<JobState, () => string> = {
    queue: () => t("Antre"),
    fly: () => t("Dikirim ke MT5"),
    sent: () => sentText(job),
    dry: () => [unexpectedText(job), t("Mode simulasi: divalidasi, tidak dikirim")].filter(Boolean).join(" "),
    unknown: () => t("Belum pasti: {why}", { why }),
    checked: () => t("Tanpa jawaban MT5, sudah Anda periksa"),
    fail: () => t("Gagal: {why}", { why }),
    full: () => t("Tidak diantrekan: antrean penuh ({n})", { n: limit }),
    hold: () => (why ? t("Tidak diantrekan: {why}", { why }) : t("Tidak diantrekan: jeda sesudah penolakan")),
    old: () => t("Dibatalkan: antre lebih dari {n} detik", { n: ageSec }),
    late: () => t("Dibatalkan: AI tidak bisa menunggu lebih lama"),
    cut: () => (why ? t("Dibatalkan: {why}", { why }) : t("Dibatalkan: antrean dihentikan")),
    stop: () => t("Dibatalkan oleh Anda"),
  };
  return texts[job.st]();
}
