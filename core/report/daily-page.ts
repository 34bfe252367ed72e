/*
 * Draws the daily report on what AIs did on an account during one day in WIB. `dailyFigures` first
 * turns the collected rows into counts, from which the headline, the opening sentences and the
 * warning about uncertain orders are made. Six functions then each take the whole report and draw
 * one section with a table, or a sentence where there are no rows. They share the helpers that put
 * sources, statuses and outcomes into words, so that the same code reads alike in every section.
 */
import { t } from "../../shared/i18n/t.ts";
import { outsideAi } from "../../shared/outside-ai.ts";
import { toUser } from "../../shared/refusals/refusals.ts";
import { wibMoment } from "../../shared/wib.ts";
import type { AuditOutcome } from "../store/audit.ts";
import { ct } from "../text/ct.ts";
import type { CorePhrase } from "../text/en/index.ts";
import { type DailyReportData, dailyFigures } from "./daily-report.ts";
import { type Column, notShown, result, section, status, tableOr } from "./page/blocks.ts";
import { joined, longDate, lots, NONE, sentences, signed, type Tone } from "./page/format.ts";
import type { Content, Html } from "./page/html.ts";
import { page } from "./page/page.ts";
import { windowDeed, windowDetail } from "./window-words.ts";

/**
 * Looked up by `caller`. A source that isn't listed is shown as it was stored.
 */
const CALLERS = new Map<string, CorePhrase>([
  ["terminal", "Terminal AI"],
  ["mcp", "AI luar (MCP)"],
  ["chat", "AI Chat"],
  ["user", "Anda"],
]);

/**
 * Each entry is spread into `told` as its word and look, so the order within it matters. Since the
 * type demands every outcome, a new one can't be left without a word.
 */
const OUTCOMES: Record<AuditOutcome, [word: CorePhrase, look?: Tone]> = {
  previewed: ["disiapkan"],
  rejected: ["ditolak", "loss"],
  dry_run: ["DRY_RUN"],
  executed: ["terkirim", "gain"],
  failed: ["gagal", "loss"],
  unknown: ["tidak pasti", "loss"],
};

/** Of plans, conditional orders and tasks. How a task's last run went comes in words already. */
const STATUSES = new Map<string, CorePhrase>([
  ["created", "dibuat"],
  ["planned", "menunggu entry"],
  ["stopped", "gugur: harga sudah menyentuh SL-nya"],
  ["active", "aktif"],
  ["done", "selesai"],
  ["cancelled", "dibatalkan"],
  ["expired", "kedaluwarsa"],
  ["pending", "menunggu"],
  ["triggered", "mengirim order"],
  ["sent", "terkirim"],
  ["failed", "gagal"],
  ["paused", "dijeda"],
  ["missed", "terlewat"],
]);

/**
 * A status without an entry passes through unchanged. Task results rely on this, as they may be
 * sentences and not codes.
 */
function statusText(status: string): string {
  const word = STATUSES.get(status);
  return word ? ct(word) : status;
}

type Figures = ReturnType<typeof dailyFigures>;

export function renderDailyHtml(data: DailyReportData): string {
  const { account, day, mode, paused, currency } = data;
  const figures = dailyFigures(data);
  const { count: closed, net } = figures.closed;
  // `dailyFigures` leaves these two out when they are zero, so the defaults bring the zero back
  // for the comparisons below.
  const { closes: closings = 0, changes = 0 } = figures.orders;
  // Serves as the headline and also goes into the page's data, so the two can't differ.
  const title = headline(figures, didNothing(data));
  // The page's data gets these few values and not the rows of the tables.
  const island = { account, title, day, mode, paused, closed, net, currency };
  // Undefined when no order is uncertain, which leaves the warning out.
  const n = figures.orders.unknown;
  return page({
    title: ct("Rapor harian AI {day}", { day }),
    data: island,
    acct: `${ct("Rapor harian AI, akun")} ${account}`,
    headline: title,
    lede: sentences(
      `${longDate(day)} (WIB). ${ct("Mode")} ${mode}.`,
      closings > 0 && `${ct("Penutupan posisi oleh AI:")} ${closings}.`,
      changes > 0 && `${ct("Perubahan SL, TP, stop otomatis, dan order menunggu oleh AI:")} ${changes}.`,
      closed > 0 &&
        `${ct("Posisi tertutup di akun ini, oleh siapa pun:")} ${closed}, ${ct("hasil bersih")} ${joined(" ", signed(net), currency)}.`,
      paused !== null && `${ct("AI sedang dijeda:")} ${paused}`,
    ),
    warnings: [
      ...(n ? [ct("{n} order mungkin sudah terkirim. Periksa di MetaTrader.", { n })] : []),
      ...data.warnings.map(toUser),
    ],
    body: [actions, decisions, plans, automations, inWindow, closes].map((part) => part(data)),
  });
}

/** Conditional orders, tasks and plans of the user's own stand in the report as well. */
const didNothing = ({ actions, decisions, plans, automations, app, cases }: DailyReportData): boolean =>
  [...actions, ...decisions, ...app].length + cases === 0 &&
  [...plans, ...automations].every(({ by, ender }) => by === "user" && !ender) &&
  plans.every(({ changer }) => !changer || changer.by === "user");

/** Never "no orders" while one may have been sent. */
function headline({ orders }: Figures, isQuiet: boolean): string {
  // Counts refused and failed steps of any kind, closes and changes included, while the numbers of
  // sent and tried orders below cover orders alone.
  const r = orders.refused + orders.failed;
  // The first case that holds wins. With two orders sent and one uncertain, the headline tells of
  // the two, and the warning on the page covers the third. An uncertain order comes before a
  // DRY_RUN one, because it may have reached the market.
  if (isQuiet) return ct("AI tidak melakukan apa pun hari ini");
  if (orders.sent > 0) return ct("AI mengirim {n} order, {r} ditolak", { n: orders.sent, r });
  if (orders.unknown) return ct("{n} order AI mungkin terkirim, {r} ditolak", { n: orders.unknown, r });
  if (orders.dry_run > 0) return ct("AI mencoba {n} order dalam DRY_RUN, {r} ditolak", { n: orders.dry_run, r });
  return ct("AI tidak mengirim order, {r} ditolak", { r });
}

/** `client`: what an outside AI calls itself. */
function caller(source: string | null, client?: string | null): string {
  // A client's own name says more than the general word for its source, so it goes first.
  // `outsideAi` gets it before it is shown.
  if (client) return `${outsideAi(client)} (MCP)`;
  // A missing source gives the placeholder. `actions` passes "user" in that case, because there it
  // stands for the user's own answer to what an AI had prepared.
  if (source === null) return NONE;
  const word = CALLERS.get(source);
  return word ? ct(word) : source;
}

/** How it stands, and which AI has ended it. */
const standing = ({ status, ender }: Pick<DailyReportData["automations"][number], "status" | "ender">): string =>
  joined(" ", statusText(status), ender && ct("oleh {ai}", { ai: caller(ender.by, ender.client) }));

const told = (word: CorePhrase, look?: Tone): Html => status(ct(word), look);

/**
 * The heading is translated when the column is made, so columns are built anew in each rendering
 * and not kept as constants.
 */
const word = <Row>(head: CorePhrase, cell: (row: Row) => Content): Column<Row> => ({
  head: ct(head),
  cell,
  kind: "word",
});
/**
 * `kind` has to come after the spread, or the one from `word` would win.
 */
const prose = <Row>(head: CorePhrase, cell: (row: Row) => Content): Column<Row> => ({
  ...word(head, cell),
  kind: "prose",
});

/**
 * Cuts off eleven characters, the length of a date and a space: the whole report is about one day,
 * so the time is enough.
 */
const inWib = ({ at }: { at: string }): string => wibMoment(Date.parse(at)).slice(11);

/**
 * Within the function `actions` means the rows taken from the report, and `typeof actions` gives
 * their type; the sections below do the same. A symbol of "*" stands for several at once.
 */
const actions = ({ actions }: DailyReportData): Html =>
  section(
    "act",
    ct("Order dan tindakan"),
    ct("Setiap langkah order yang diambil AI, termasuk yang ditolak pagar risiko. Jam dalam WIB."),
    tableOr<(typeof actions)[number]>(ct("Tidak ada langkah order dari AI hari ini."), actions, [
      word("Jam", inWib),
      word("Oleh", (row) => caller(row.source ?? "user", row.client)),
      word("Tindakan", (row) => row.action),
      word("Simbol", (row) => (row.symbol === "*" ? t("beberapa simbol") : row.symbol || NONE)),
      word("Hasil", (row) => told(...OUTCOMES[row.outcome])),
      prose("Keterangan", (row) => row.detail),
    ]),
  );

/**
 * The report holds at most 200 decisions. Of 230, the table has 200 rows and `more` is 30, which
 * is told beneath it.
 */
const decisions = ({ decisions, decisions_not_shown: more }: DailyReportData): Html =>
  section(
    "dec",
    ct("Keputusan"),
    ct("Alasan yang dicatat AI lewat log_decision."),
    tableOr<(typeof decisions)[number]>(ct("AI tidak mencatat keputusan hari ini."), decisions, [
      word("Jam", inWib),
      word("Simbol", (row) => row.symbol || NONE),
      word("Tiket", (row) => row.ticket || NONE),
      word("Mode", (row) => (row.mode === "DRY_RUN" ? ct("Simulasi") : row.mode || NONE)),
      prose("Catatan", (row) => row.note),
    ]),
    notShown(more),
  );

/**
 * A plan made by one AI and altered by another names both in one cell. Who ended it stands with
 * the status instead.
 */
const plans = ({ plans }: DailyReportData): Html =>
  section(
    "plan",
    ct("Rencana trade"),
    ct("Rencana yang dibuat atau diubah hari ini."),
    tableOr<(typeof plans)[number]>(ct("Tidak ada rencana trade hari ini."), plans, [
      { head: "#", cell: (row) => row.id },
      word("Simbol", (row) => row.symbol),
      word("Arah", (row) => row.side),
      { head: ct("Entry"), cell: (row) => row.entry },
      { head: "SL", cell: (row) => row.sl },
      { head: "TP", cell: (row) => row.tps || NONE },
      prose("Status", standing),
      prose("Oleh", ({ by, client, changer }) =>
        joined(", ", caller(by, client), changer && ct("diubah {ai}", { ai: caller(changer.by, changer.client) })),
      ),
      prose("Hasil", (row) => row.outcome || NONE),
    ]),
  );

/**
 * Conditional orders and scheduled tasks share this table and are told apart by their kind. Both
 * have a status of their own, which `standing` puts into words.
 */
const automations = ({ automations }: DailyReportData): Html =>
  section(
    "auto",
    ct("Otomasi"),
    ct("Order bersyarat dan tugas terjadwal yang dibuat, berjalan, atau berakhir hari ini."),
    tableOr<(typeof automations)[number]>(ct("Tidak ada otomasi hari ini."), automations, [
      { head: "#", cell: (row) => row.id },
      word("Jenis", (row) => row.kind),
      prose("Isi", (row) => row.what),
      prose("Status", standing),
      word("Oleh", (row) => caller(row.by, row.client)),
    ]),
  );

/**
 * These rows are steps in the program's window and are counted apart from orders. A refused one
 * stays listed, with its result marked as a loss is.
 */
const inWindow = ({ app }: DailyReportData): Html =>
  section(
    "app",
    ct("Di jendela aplikasi"),
    ct(
      "Yang diklik atau diubah AI di jendela ZUV, termasuk yang ditolak. Tanda jadwal: dalam sesi yang dimulai tugas terjadwal.",
    ),
    tableOr<(typeof app)[number]>(ct("AI tidak mengoperasikan jendela aplikasi hari ini."), app, [
      word("Jam", inWib),
      word("Oleh", (row) => joined(" ", caller(row.source, row.client), row.scheduled && `(${ct("jadwal")})`)),
      prose("Tindakan", windowDeed),
      word("Hasil", (row) => (row.ok ? told("selesai", "gain") : told("ditolak", "loss"))),
      prose("Keterangan", windowDetail),
    ]),
  );

/**
 * If the closes couldn't be read, the warning takes the place of the sentence for an empty table:
 * "none closed today" would claim what isn't known. The currency may be empty too, and the heading
 * then goes without its bracket.
 */
const closes = ({ closed, currency: cur, warnings }: DailyReportData): Html =>
  section(
    "closed",
    ct("Posisi yang tertutup"),
    ct("Semua penutupan di akun ini hari ini, oleh siapa pun."),
    tableOr<(typeof closed)[number]>(
      warnings.map(toUser)[0] ?? ct("Tidak ada posisi yang tertutup hari ini."),
      closed,
      [
        word("Jam", inWib),
        word("Simbol", (row) => row.symbol),
        word("Arah", (row) => row.side),
        { head: "Lot", cell: (row) => lots(row.volume) },
        { head: cur ? ct("Hasil ({cur})", { cur }) : ct("Hasil"), cell: (row) => result(row.profit) },
      ],
    ),
  );
