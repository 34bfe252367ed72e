/*
 * Turns candles, account deals or journal notes into a CSV file in the exports folder under the
 * reports directory. The tool picks one of three builders by the value of what; each returns a
 * base name, a row count, the CSV text and possibly extra facts. The tool then writes the text to
 * a stamped file and passes the extra facts on to the caller. Candles and deals carry the broker's
 * clock, while the journal's period is reckoned from this machine's clock.
 */
import { join } from "node:path";
import { z } from "zod";
import { remarks, unfit } from "../../../shared/refusals/refusals.ts";
import type { Timeframe } from "../../../shared/timeframes.ts";
import { inTimeOrder } from "../../analysis/deals.ts";
import { isoFromUnix, withIsoTimes, withoutZone } from "../../broker/server-time.ts";
import { resolveSymbol } from "../../broker/symbol-names.ts";
import { csvOf } from "../../csv.ts";
import { fileStamp, writeNewFile } from "../../files.ts";
import { shortHistory } from "../../report/short-history.ts";
import type { Runtime } from "../../runtime.ts";
import { namesOf, ofSymbol, symbolText } from "../symbol-text.ts";
import { timeframeInput } from "../timeframe-input.ts";
import { defineTool } from "../tool.ts";
import { readCandles } from "./read-candles.ts";

/**
 * Serves both as the limit of the journal query and as the sign that the query may have been cut
 * short.
 */
const MOST_NOTES = 5000;
const MOST_DAYS = 365;
const DAY_S = 86_400;

const CANDLE_COLUMNS = ["time", "open", "high", "low", "close", "tick_volume", "spread"] as const;
const NOTE_COLUMNS = ["at", "symbol", "ticket", "tags", "note", "account", "mode"] as const;
const DEAL_COLUMNS = [
  "time",
  "ticket",
  "position_id",
  "symbol",
  "type",
  "entry",
  "volume",
  "price",
  "profit",
  "swap",
  "commission",
  "fee",
  "magic",
  "comment",
  "account",
  "currency",
  "clock",
] as const;

const OLDER_DEALS = `The account has older deals than this file, which holds ${MOST_DAYS} days at most. get_trade_history lists them, too: days 0, include_opening, include_balance_ops. Tell the user if they wanted more.`;

/**
 * One shape for all three builders, though each reads only part of it: candles use timeframe and
 * count, the other two use days. The symbol is optional because only candles cannot do without it.
 */
interface Wanted {
  symbol?: string;
  timeframe: Timeframe;
  count: number;
  days: number;
}

/** On the broker's clock, whose distance from UTC changes with the season: a Z would make other times of them. */
const onServerClock = <T extends { time: number }>(rows: readonly T[]) =>
  withIsoTimes(rows).map((row) => ({ ...row, time: withoutZone(row.time) }));

/** Each with its oldest row first. */
const TABLES = {
  async candles({ symbol: text, timeframe, count }: Wanted, rt: Runtime) {
    // The input schema cannot demand a symbol for one value of what alone, so the check is made
    // here, before the broker is asked.
    if (!text) throw unfit("candles need a symbol");
    const { broker } = rt.account();
    const symbol = await resolveSymbol(broker, text);
    const candles = onServerClock(await readCandles(broker, symbol, timeframe, count));
    return { name: `${symbol}-${timeframe}`, rows: candles.length, text: csvOf(CANDLE_COLUMNS, candles) };
  },

  async history({ symbol, days }: Wanted, rt: Runtime) {
    const { broker, key: account } = rt.account();
    // The whole history is read besides the wanted days: shortHistory sets it against the balance,
    // and the search for older deals needs it too.
    const [whole, { currency, balance, server_time }] = await Promise.all([
      broker.getHistory(0, true),
      broker.getAccount(),
    ]);
    const history = await ofSymbol(rt, broker.getHistory(days, true), symbol);
    const facts = { account, currency, clock: "MT5 server" };
    const deals = onServerClock(inTimeOrder(history)).map((deal) => ({ ...deal, ...facts }));
    const { warnings } = shortHistory(whole, balance);
    // Both values are in seconds on the server's clock: a server_time of 1,000,000,000 and 30 days
    // give 997,408,000.
    const since = server_time - days * DAY_S;
    // Told only at the longest period allowed, since with a shorter one the caller can still ask
    // for more days. The whole history is not filtered by symbol, so older deals of other symbols
    // count as well.
    const isCut = days === MOST_DAYS && whole.some(({ time }) => time < since);
    return {
      name: `history-${days}d`,
      rows: deals.length,
      text: csvOf(DEAL_COLUMNS, deals),
      since_server_time: isoFromUnix(since),
      ...(isCut && { note: OLDER_DEALS }),
      ...(warnings.length > 0 && remarks("warnings", warnings)),
    };
  },

  async journal({ symbol, days }: Wanted, rt: Runtime) {
    const symbols = await namesOf(rt, symbol);
    const since = new Date(Date.now() - days * DAY_S * 1000);
    const found = rt.journal.list({ since, symbols, limit: MOST_NOTES });
    const notes = found
      .map(({ tags, created_by: by, ...note }) => {
        // In a sheet, too, what an AI has written must not pass for its user's own words.
        const byAi = by !== null && by !== "user";
        // The set keeps a note already tagged "ai" from getting the tag twice. An AI's note
        // without tags becomes "ai", and a note whose author is null gets no mark.
        return { ...note, tags: [...new Set([...tags, ...(byAi ? ["ai"] : [])])].join(" ") };
      })
      .reverse();
    // With fewer notes than the limit, the whole period is covered and its start is given. At the
    // limit, older notes may be left out, so the date of the oldest one kept is given instead; the
    // list cannot be empty there.
    return {
      name: `journal-${days}d`,
      rows: notes.length,
      text: csvOf(NOTE_COLUMNS, notes),
      since: found.length < MOST_NOTES ? since.toISOString() : notes[0].at,
    };
  },
};

export const exportTools = [
  defineTool({
    name: "export_data",
    title: "Export candles, trade history or the journal to CSV",
    description:
      "Writes a CSV file into the reports folder and gives its path: candles of a symbol and timeframe, the account's deal history of the last days, or the journal notes. For the user's spreadsheet or for analysis with other tools. Times are broker server time (ISO) for candles and deals.",
    does: "writes",
    accounts: "one",
    permission: "export",
    undo: "none",
    unasked: "auto-orders",
    sparesAccount: () => true,
    input: {
      what: z.enum(["candles", "history", "journal"]),
      symbol: symbolText.optional().describe("Required for candles; filters the journal"),
      timeframe: timeframeInput,
      count: z.int().min(10).max(5000).default(1000).describe("Candles to export"),
      days: z.int().min(1).max(MOST_DAYS).default(30).describe("History and journal: how many days back"),
    },
    async run({ what, ...wanted }, rt) {
      const { name, rows, text: table, ...told } = await TABLES[what](wanted, rt);
      // Without this mark, spreadsheets on Windows take the text for one in the system's own encoding.
      const text = `\uFEFF${table}`;
      const file = await writeNewFile(join(rt.cfg.reportsDir, "exports"), `${name}-${fileStamp()}`, "csv", text);
      // Counts UTF-8 bytes, not characters, and includes the three bytes of the leading mark.
      return { what, rows, file, bytes: Buffer.byteLength(text), ...told };
    },
  }),
];
