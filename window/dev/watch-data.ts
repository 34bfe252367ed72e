/*
 * Builds a made-up watch board of any size, with its watches, findings and rounds. Each row is
 * made from its index alone: a full default row comes first, and a short list of variants, taken
 * in turn, overrides some of its fields. Times are counted back from one instant, so the board
 * looks recent whenever it is loaded. The rows tell one story in matching numbers, so a changed
 * price, lot or result has to be changed in the others too.
 */
import type { WatchBoardData, WatchBoardFinding, WatchBoardRound, WatchBoardWatch } from "../../shared/desks.ts";
import { type TicketOutcome, watchConfig } from "../../shared/watch.ts";

/**
 * Read once when the module loads, so that the distances between all the times stay exact.
 */
const start = Date.now();
/**
 * A negative number of minutes lies in the future: ago(-12) is twelve minutes after the start.
 */
const ago = (minutes: number) => new Date(start - minutes * 60_000).toISOString();

/**
 * The numbers fit the finding below: bought at 2391.5 with the stop at 2382.5, the risk is 9. The
 * exit at 2409.5 gains 18, which is r 2, and 36 USD is twice the risk_money of 18.
 */
const WON: TicketOutcome = {
  ...{ kind: "tp", filled_at: ago(50), closed_at: ago(2) },
  ...{ entry: 2391.5, exit: 2409.5, profit: 36, currency: "USD", r: 2 },
};
const LOST: TicketOutcome = { ...WON, kind: "sl", closed_at: ago(2000), exit: 2382.5, profit: -18, r: -1 };

/**
 * Even indexes give a gold watch that is enabled, asks before it enters and has results; odd ones
 * give a euro watch that is off, enters by itself and has none. From the third on the index joins
 * the name, so index 2 is "Emas sesi London 2".
 */
function madeUpWatch(index: number): WatchBoardWatch {
  const first = index % 2 === 0;
  const result = { at: ago(2100), symbol: "XAUUSD", side: "buy", order_type: "limit", entry: 2391.5 } as const;
  // Parsed by the shared schema, so a config that no longer fits it throws here instead of
  // reaching the screen half right.
  const config = watchConfig.parse({
    ...{ symbols: first ? ["XAUUSD", "XAGUSD"] : ["EURUSD"], timeframe: "M15", every_min: 15 },
    schedule: { kind: "simple", days: [1, 2, 3, 4, 5], all_day: !first, from: "13:00", to: "22:00" },
    brief: "Pullback ke zona permintaan H1 searah tren.",
    entry: first ? "ask" : "auto",
    sizing: { mode: "lot", lot: first ? 0.02 : 0.5 },
  });
  return {
    id: index + 1,
    name: `${first ? "Emas sesi London" : "Euro pagi"}${index > 1 ? ` ${index}` : ""}`,
    ...{ config, agreed: config, updated_at: ago(2000) },
    ...{ enabled: first, created_by: first ? "user" : "chat", next_at: ago(-12), tell_results: true },
    ...{ note: first ? "Tren H1 naik; menunggu penolakan di 2.391." : null, note_at: ago(3) },
    corrections: first ? ["Jangan entry melawan arah D1 dan H4, walaupun timeframe kecil sudah berbalik."] : [],
    avg: { haiku: { rounds: 12, tokens: 18_400, cost_usd: 0.031, service: null } },
    results: (first ? [WON, LOST] : []).map((outcome, finding) => ({ ...result, finding, outcome, rating: null })),
    tally: { won: 1, lost: 1, unfilled: 0, net_r: 1 },
    today: {
      asked: first ? 9 : 0,
      skipped: 2,
      entries: Number(first),
      sent: Number(first),
      tokens: 165_000,
      cost_usd: 0.28,
    },
    ...{
      rounds_per_week: 180,
      open: 0,
      bare: false,
      sending: 0,
      team_holds: 0,
      waiting: Number(first),
      running: false,
      stuck: null,
      size_held: null,
      tried: first,
    },
  };
}

/**
 * Each entry holds only what differs from the default finding, which is a sent order without an
 * outcome. The screen needs at least six findings to show them all.
 */
const FINDINGS: Partial<WatchBoardFinding>[] = [
  { status: "waiting", void_beyond: 2385, ticket: null, lot: null },
  { status: "sending", ticket: null, status_note: "Sambungan ke MT5 putus saat order dikirim dan belum pulih." },
  { outcome: WON },
  { outcome: LOST },
  { status: "refused", side: "sell", status_note: "Ditolak batas risiko: spread terlalu lebar." },
  { open: true, order_waits: true },
];

/**
 * The variant is spread last so that its fields win. Index 7, for example, takes entry 1 and
 * becomes "sending" without a ticket, with id 93 and a creation time 108 minutes back. Ids fall as
 * rows get older, so the newest comes first.
 */
const madeUpFinding = (index: number): WatchBoardFinding => ({
  ...{ id: 100 - index, watch_id: 1, watch: "Emas sesi London", timeframe: "M15", symbol: "XAUUSD" },
  ...{ side: "buy", order_type: "limit", entry: 2391.5, sl: 2382.5, tp: 2409.5, void_beyond: null },
  reason: "Harga kembali ke zona permintaan H1 dan ditolak candle M15; tren H1 masih naik.",
  ...{ status: "sent", status_note: "Order terkirim: Buy Limit 0,02 XAUUSD di 2.391,5.", ticket: 5100 + index },
  size: { entry: 2391.5, wanted: 0.02, cut: null, limit: null, risk_money: 18, risk_pct: 0.18, currency: "USD" },
  ...{ lot: 0.02, rating: null, rating_note: null, open: false, team: null, outcome: null },
  ...{ filled: false, order_waits: false, leaves_stop: false, leaves_order: false, asks_first: null, old_rule: false },
  ...{ created_at: ago(3 + index * 15), valid_until: ago(-57) },
  ...FINDINGS[index % FINDINGS.length],
});

/**
 * Taken in turn like the findings; the empty entry leaves the default round as it is, done and
 * without findings.
 */
const ROUNDS: Partial<WatchBoardRound>[] = [
  { findings: 1, used: [1] },
  {},
  { status: "skipped", summary: "Pasar nyaris tidak bergerak.", tokens: 0 },
  { status: "failed", summary: "AI berhenti tanpa laporan.", usage: null },
];

/**
 * Rounds are 15 minutes apart, like the timeframe of their watch, and start 3 minutes back, so a
 * round and a finding of the same index share their time.
 */
const madeUpRound = (index: number): WatchBoardRound => ({
  ...{ id: 100 - index, watch: "Emas sesi London", at: ago(3 + index * 15), status: "done", findings: 0, actions: 0 },
  summary: "Emas bertahan di atas 2.390; belum ada penolakan yang jelas di zona.",
  ...{ model: "haiku", tokens: 18_400, cost_usd: 0.031, ms: 21_000, used: [], service: null },
  usage: { input: 9100, output: 1300, cache_write: 8000, cache_read: 41_000, tools: 5 },
  ...ROUNDS[index % ROUNDS.length],
});

const some = <Row>(length: number, make: (index: number) => Row) => Array.from({ length }, (_, index) => make(index));

/**
 * The three counts may be zero, which gives empty lists. Today's totals are multiplied from the
 * number of rounds: 10 rounds make 184,000 tokens and 0.31 USD.
 */
export const madeUpBoard = (watches: number, findings: number, rounds: number): WatchBoardData => ({
  ...{
    account: "Demo:1001",
    max: 50,
    real: true,
    netting: false,
    dryRun: false,
    parallel: 10,
    quota: null,
    maxLot: 0.2,
  },
  sizing: { mode: "lot", lot: 0.01 },
  watches: some(watches, madeUpWatch),
  findings: some(findings, madeUpFinding),
  rounds: some(rounds, madeUpRound),
  actions: [],
  waiting: { "Demo:1001": 1 },
  today: { rounds, tokens: rounds * 18_400, cost_usd: rounds * 0.031 },
});
