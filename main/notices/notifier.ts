import { groupBy } from "../../core/analysis/group-by.ts";
import { round } from "../../core/analysis/round.ts";
import type { EaEvent } from "../../core/bridge/records.ts";
import { timeText } from "../../core/report/page/format.ts";
import { stepDecimals } from "../../core/risk/volume.ts";
import { alertKindPhrase, eaAlertTag, isMoneyKind } from "../../shared/alert-kinds.ts";
import { gridName } from "../../shared/event-names.ts";
import { locale, type Phrase, t } from "../../shared/i18n/t.ts";
import { troubleText } from "../../shared/refusals/trouble-text.ts";

/** A note on the desktop; a click opens its route in the window. */
export interface DesktopNote {
  title: string;
  body: string;
  /** A screen, with ":" and a tab where it has tabs. */
  route: string;
  /** The key of the account that it is about: that one's screen opens. */
  account?: string;
  /** It takes the place of the last one with the same. */
  tag?: string;
  /** Another with the same tag tells more: what comes after that isn't shown, and what comes before it only gives way. */
  yields?: true;
}

/** The account that a note speaks of. */
export interface NoteAccount {
  key: string;
  label: string;
  /** Empty while unknown. */
  currency: string;
  /** Its broker's clock, in seconds. */
  brokerTime?: number;
}

interface NotifierHooks {
  /** Asked for each note at the moment it would show. */
  enabled: () => boolean;
  show: (note: DesktopNote) => void;
}

/** What happened longer ago, while its terminal or this program was away, is told with its time. */
const LATE_S = 5 * 60;

/** Until its first heartbeat, an account's expert has told nothing as it happened. */
const isLate = ({ time }: Pick<EaEvent, "time">, { brokerTime }: Pick<NoteAccount, "brokerTime">): boolean =>
  typeof time === "number" && (!brokerTime || brokerTime - time >= LATE_S);

/** `events` tell their broker's time. */
export function dated(
  note: DesktopNote,
  events: readonly Pick<EaEvent, "time">[],
  account: Pick<NoteAccount, "brokerTime">,
): DesktopNote {
  if (!isLate(events[0], account)) return note;
  const times = events.map(({ time }) => Number(time));
  const ends = [Math.min(...times), Math.max(...times)].map(timeText);
  const when = t("Terjadi {time} (server).", { time: [...new Set(ends)].join(" – ") });
  return { ...note, body: `${note.body} ${when}`.trimStart() };
}

/** Shorter outages are not worth a note. */
const LOST_AFTER_MS = 60_000;

/** From here to the account's expert, and from its terminal on to the broker. */
type Line = "expert" | "broker";

const LINES = {
  expert: {
    lost: {
      title: "EA terputus, akun {label}",
      body: "Aplikasi tidak lagi terhubung ke MetaTrader 5 akun {label}. Periksa apakah MT5 masih terbuka dan EA ZUV masih terpasang.",
    },
    back: { title: "EA tersambung kembali, akun {label}", body: "Koneksi ke MetaTrader 5 sudah pulih." },
  },
  broker: {
    lost: {
      title: "MT5 terputus dari broker, akun {label}",
      body: "Harga berhenti: alert tidak berbunyi dan order tidak bisa dikirim. Periksa koneksi internet dan login di MT5.",
    },
    back: {
      title: "MT5 tersambung lagi ke broker, akun {label}",
      body: "Harga berjalan lagi, dan alert dipantau lagi.",
    },
  },
} as const satisfies Record<Line, Record<"lost" | "back", Record<"title" | "body", Phrase>>>;

const CLOSED_BY: Partial<Record<string, Phrase>> = {
  SL: "kena stop loss",
  TP: "kena take profit",
  SO: "terkena stop out",
  STOP_OUT: "terkena stop out",
};

/** Why the broker has closed a position; none for what the user or a program closed, who know it already. */
export const closedBy = ({ event, entry, reason }: EaEvent): Phrase | undefined =>
  event === "deal" && entry === "OUT" ? CLOSED_BY[String(reason)] : undefined;

export function figure(value: unknown, maximumFractionDigits = 2, minimumFractionDigits = 2): string {
  if (typeof value !== "number") return String(value ?? "");
  return value.toLocaleString(locale(), { minimumFractionDigits, maximumFractionDigits });
}

/** Prices and lots lose their meaning when they are cut to cents. */
const exact = (value: unknown): string => figure(value, 8);

export function alertText({ kind, symbol, threshold, value }: EaEvent, currency: string): string {
  const known = alertKindPhrase(kind);
  const isPrice = String(kind).startsWith("price");
  // Both with as many decimals as the longer of them has.
  const decimals = isPrice ? Math.max(2, ...[threshold, value].map((price) => stepDecimals(Number(price)))) : 2;
  const amount = (given: unknown) =>
    `${figure(given, decimals, decimals)} ${isMoneyKind(kind) ? currency : ""}`.trimEnd();
  const fired = { what: known ? t(known) : String(kind), threshold: amount(threshold) };
  // Of one that fired while the line was cut, nobody knows the value.
  const text =
    value === undefined
      ? `${fired.what} ${fired.threshold}.`
      : t("{what} {threshold} (sekarang {value}).", { ...fired, value: amount(value) });
  return symbol ? `${symbol}: ${text}` : text;
}

const sumOf = (deals: readonly EaEvent[], field: "profit" | "volume"): number =>
  deals.reduce((sum, { [field]: value }) => sum + (typeof value === "number" ? value : 0), 0);

function closeNote(deals: readonly EaEvent[], reason: Phrase, { label, currency }: NoteAccount): DesktopNote {
  const [deal] = deals;
  const profit = sumOf(deals, "profit");
  const result = { sign: profit < 0 ? "−" : "+", profit: figure(Math.abs(profit)), currency };
  // A position is closed by a deal of the other side.
  const side = deal.type === "BUY" ? "Sell" : "Buy";
  const body =
    deals.length > 1
      ? t("{n} posisi {side} ditutup, {volume} lot. Hasil {sign}{profit} {currency}.", {
          ...{ n: deals.length, side, volume: exact(round(sumOf(deals, "volume"), 8)) },
          ...result,
        })
      : t("{side} {volume} lot ditutup di {price}. Hasil {sign}{profit} {currency}.", {
          ...{ side, volume: exact(deal.volume), price: exact(deal.price) },
          ...result,
        });
  return {
    title: t("{symbol} {reason}, akun {label}", { symbol: String(deal.symbol ?? ""), reason: t(reason), label }),
    body: currency ? body : body.replace(/ \.$/, "."),
    route: "ringkasan",
  };
}

/** What came of a grid at its target. */
function reachedText({ profit, early, grid_result, closed_so_far }: EaEvent, currency: string): string {
  const signed = (value: unknown) => `${Number(value) < 0 ? "−" : "+"}${figure(Math.abs(Number(value)))}`;
  if (grid_result !== undefined) {
    return t("Posisinya ditutup dan sisa ordernya dibatalkan. Hasil seluruh grid {profit} {currency}.", {
      profit: signed(grid_result),
      currency,
    });
  }
  if (closed_so_far !== undefined) {
    return t("Belum semuanya tertutup. Hasil yang sudah ditutup: {profit} {currency}.", {
      profit: signed(closed_so_far),
      currency,
    });
  }
  const result = { profit: figure(profit), currency };
  // While it was being sent something may have come of it that the expert doesn't know.
  return early
    ? t(
        "EA menutup yang sudah dikenalnya. Sisanya tidak dikirim, atau ditutup ZUV. Hasil yang ditutup EA: {profit} {currency}.",
        result,
      )
    : t("Posisinya ditutup dan sisa ordernya dibatalkan. Hasil {profit} {currency}.", result);
}

/** Of several symbols, sides or reasons. */
function closesNote(deals: readonly EaEvent[], { label, currency }: NoteAccount): DesktopNote {
  const kinds = groupBy(deals, (deal) => `${deal.symbol ?? ""} ${t(closedBy(deal)!)}`);
  const list = [...kinds].map(([kind, { length }]) => (length > 1 ? `${kind} (${length})` : kind)).join(", ");
  const profit = sumOf(deals, "profit");
  const result = `${profit < 0 ? "−" : "+"}${figure(Math.abs(profit))} ${currency}`.trimEnd();
  return {
    title: t("{n} posisi ditutup broker, akun {label}", { n: deals.length, label }),
    body: t("Hasil {result}: {list}.", { result, list }),
    route: "ringkasan",
  };
}

/** Tells the user on the desktop what happened in the terminals. */
export class Notifier {
  readonly #hooks: NotifierHooks;
  /** By line and account: the wait before an outage is told, or that it was told. */
  readonly #lost = new Map<string, NodeJS.Timeout | "told">();

  constructor(hooks: NotifierHooks) {
    this.#hooks = hooks;
  }

  event(event: EaEvent, account: NoteAccount): void {
    if (event.event === "alert") {
      const title = t("Alert terpicu, akun {label}", { label: account.label });
      const note = { title, body: alertText(event, account.currency), route: "alert" };
      const same = typeof event.id === "number" && { tag: eaAlertTag(account.key, event.id), yields: true as const };
      // Without its value, it fired while nobody heard it, however recently.
      const late = dated(note, [event], event.value === undefined ? {} : account);
      this.#show({ ...late, ...same }, account);
    }
    // What refused a close stands before whoever pressed it.
    if (event.event === "warning") {
      const { label } = account;
      const title = event.symbol
        ? t("Periksa {symbol}, akun {label}", { symbol: String(event.symbol), label })
        : t("Periksa akun {label}", { label });
      this.#show({ title, body: troubleText(event.why), route: "ringkasan" }, account);
    }
    if (event.event === "basket") {
      const note = {
        title: t("{grid} mencapai target total, akun {label}", { grid: gridName(event), label: account.label }),
        body: reachedText(event, account.currency),
        route: "ringkasan",
      } as const;
      this.#show(dated(note, [event], account), account);
    }
    this.closed([event], account);
  }

  /** What was closed together, as by a grid's stop: the system shows one note at a time. */
  closed(deals: readonly EaEvent[], account: NoteAccount): void {
    const [first] = deals;
    const reason = closedBy(first);
    if (!reason) return;
    const isOneKind = deals.every(
      ({ symbol, type, reason }) => symbol === first.symbol && type === first.type && reason === first.reason,
    );
    const note = isOneKind ? closeNote(deals, reason, account) : closesNote(deals, account);
    this.#show(dated(note, deals, account), account);
  }

  /** The account's expert has left, or its terminal has lost the broker. Tell it as often as you like. */
  disconnected(account: NoteAccount, line: Line = "expert"): void {
    const { key, label } = account;
    // Without its expert, nobody knows how the terminal stands with its broker.
    if (line === "expert" && this.#lost.get(`broker ${key}`) !== "told") this.#forget(`broker ${key}`);
    const outage = `${line} ${key}`;
    if (this.#lost.has(outage)) return;
    const tell = () => {
      this.#lost.set(outage, "told");
      const { title, body } = LINES[line].lost;
      this.#show({ title: t(title, { label }), body: t(body, { label }), route: "ringkasan" }, account);
    };
    this.#lost.set(outage, setTimeout(tell, LOST_AFTER_MS).unref());
  }

  connected(account: NoteAccount, line: Line = "expert"): void {
    const { key, label } = account;
    if (this.#forget(`${line} ${key}`) !== "told") return;
    const { title, body } = LINES[line].back;
    this.#show({ title: t(title, { label }), body: t(body), route: "ringkasan" }, account);
  }

  #forget(outage: string): NodeJS.Timeout | "told" | undefined {
    const lost = this.#lost.get(outage);
    this.#lost.delete(outage);
    if (lost !== "told") clearTimeout(lost);
    return lost;
  }

  #show(note: DesktopNote, { key: account }: NoteAccount): void {
    if (this.#hooks.enabled()) this.#hooks.show({ ...note, account });
  }
}
