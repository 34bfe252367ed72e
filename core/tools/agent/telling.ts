/*
 * Gives an AI three ways to reach its user: a journal note on a decision, a message through the
 * desktop app, and a mark on the chart that goes away by itself. Each tool declares its input as a
 * zod schema and does its work in `run`, which takes the runtime as its second argument. The note
 * goes straight into the journal, and the message is handed to the app's hook. The mark takes two
 * steps in a fixed order: the drawing is stored first, then an automation is added that refers to
 * it by id.
 */
import { z } from "zod";
import type { DrawingPoint } from "../../../shared/drawings.ts";
import { outsideAiOf } from "../../../shared/outside-ai.ts";
import { timeframeSeconds } from "../../../shared/timeframes.ts";
import { requireOnScreen } from "../../accounts/on-screen.ts";
import { resolveSymbol } from "../../broker/symbol-names.ts";
import { author, clientName, theCall, writer } from "../../call/call.ts";
import { drawingSource } from "../chart/drawing-source.ts";
import { secondsOf } from "../chart/server-seconds.ts";
import { placeOfNote, refuseUnknown, symbolText } from "../symbol-text.ts";
import { timeframeInput } from "../timeframe-input.ts";
import { defineTool } from "../tool.ts";

/** Where a band's caller gives no edges. */
const BAND_CANDLES_BACK = 40;
/**
 * Counted in candles, not seconds, so the default band grows with the timeframe.
 */
const BAND_CANDLES_AHEAD = 8;

/**
 * Zero fails the schema, so the plain truthiness tests on the ids below skip only those that were
 * left out.
 */
const whole = z.int().positive().optional();
const time = z.union([z.number(), z.string()]).optional();
const noticeAnswer = z.object({ desktop: z.string(), telegram: z.string() });

/** How an AI accounts for itself and gets the user's attention. */
export const tellingTools = [
  defineTool({
    name: "log_decision",
    title: "Record why a trade decision was made",
    description:
      "Writes into the user's journal, tagged as AI, what was done (or deliberately not done) and why, with the symbol, the position ticket, the plan and the strategy when there are any. Call it after every order you send and when you skip a planned trade, so the weekly review can judge the decisions. It is a note: nothing is sent to the broker.",
    does: "writes",
    accounts: "one",
    permission: "journal",
    neverAsks: true,
    undo: "none",
    unasked: "auto-orders",
    essential: true,
    input: {
      action: z
        .string()
        .min(1)
        .max(80)
        .describe("e.g. BUY 0.05 XAUUSD at 3252, skipped entry, moved stop to break-even"),
      reasoning: z.string().min(1).max(1500),
      symbol: symbolText.optional(),
      ticket: whole,
      plan_id: whole,
      strategy_id: whole.describe("The strategy (get_strategies) this decision was made under"),
    },
    // With plan_id 7 and strategy_id 3 at version 2, the note ends in `(plan #7, strategy #3 v2
    // "...")` and its tags are ai, keputusan, plan-7 and strategy-3. The journal is written last,
    // so a lookup that throws leaves no note behind.
    async run({ action, reasoning, symbol, ticket, plan_id, strategy_id }, rt) {
      const place = await placeOfNote(rt, { symbol, ticket });
      const references: { text: string; tag: string }[] = [];
      if (plan_id) references.push({ text: `plan #${plan_id}`, tag: `plan-${plan_id}` });
      if (strategy_id) {
        // Version and name are copied into the text, so the note itself says which version the
        // decision was made under.
        const { version, name } = rt.context.needStrategy(strategy_id);
        references.push({ text: `strategy #${strategy_id} v${version} "${name}"`, tag: `strategy-${strategy_id}` });
      }
      // The `AI ...` form is used only when `outsideAiOf` gives null or undefined for the writer.
      const lines = [`[${outsideAiOf(writer()) ?? `AI ${author()}`}] ${action}`, reasoning];
      if (references.length > 0) lines.push(`(${references.map(({ text }) => text).join(", ")})`);
      const tags = ["ai", "keputusan", ...references.map(({ tag }) => tag)];
      const note = { note: lines.join("\n"), ...place, ticket, tags, by: writer(), mode: rt.mode };
      const { id, at } = rt.journal.add(note);
      return { logged: true, journal_id: id, at, tags };
    },
  }),

  defineTool({
    name: "send_notification",
    title: "Send the user a message",
    description:
      "Shows a desktop notification from the app, and with telegram: true also sends it to the user's Telegram when they connected a bot. For what the user should know while away: an order was sent, the risk guard refused, a plan was cancelled, trading was paused. Keep it to what matters; at most 20 an hour are sent.",
    does: "writes",
    accounts: "one",
    permission: "none",
    undo: "none",
    unasked: "auto-orders",
    sparesAccount: () => true,
    whileNoneActive: true,
    input: { title: z.string().min(1).max(80), body: z.string().min(1).max(500), telegram: z.boolean().optional() },
    async run({ title, body, telegram = false }, { hooks: { app }, book }) {
      // The hook is optional in the runtime; without it the call fails here, before anything is
      // sent.
      if (!app) throw new Error("notifications belong to the Zuvara desktop app: not available in this server");
      const about = theCall().account?.key;
      const account = book.noteName(about);
      // The app's answer must carry both strings, also when telegram is false, or the parse throws
      // although the app has already been called.
      return noticeAnswer.parse(await app({ op: "notify", title, body, telegram, account, about, by: author() }));
    },
  }),

  defineTool({
    name: "highlight_on_chart",
    title: "Point at a price or an area on the chart for a moment",
    description:
      "Shows a temporary mark on the app's chart while you explain something: one price (a line) or a band between two prices, with a short label. It removes itself after `seconds`, so it never adds to the user's drawings. Give from_time / to_time (broker server time, unix seconds, as candle times) to box an area; without them the band covers the latest candles of `timeframe`. For something that should stay, use save_chart_drawing.",
    does: "writes",
    accounts: "one",
    permission: "none",
    undo: "none",
    unasked: "auto-orders",
    sparesAccount: () => true,
    input: {
      symbol: symbolText,
      price: z.number().positive(),
      to_price: z.number().positive().optional().describe("The other edge of a band; omit for one line"),
      from_time: time,
      to_time: time,
      timeframe: timeframeInput,
      label: z.string().max(60).optional(),
      seconds: z.int().min(5).max(300).default(30),
      color: z.int().min(0).max(9).optional(),
    },
    // The two time fields stay together in `times`, so that they can be read by name below. Every
    // check on the symbol and the screen comes before the drawing is added.
    async run({ symbol: text, price, to_price, timeframe, label, seconds, color, ...times }, rt) {
      const { broker } = rt.account();
      const symbol = await resolveSymbol(broker, text);
      await refuseUnknown(rt, symbol);
      requireOnScreen(rt);
      // Compared with undefined, not tested for truth, so a time of 0 still counts as given.
      const [from, to] = (["from_time", "to_time"] as const).map((name) => {
        const given = times[name];
        return given === undefined ? undefined : secondsOf(name, given);
      });
      // A single line is defined by its price; its time falls back to 0, and to_time plays no part
      // in it.
      let points: DrawingPoint[] = [{ t: from ?? 0, p: price }];
      if (to_price) {
        // The broker's clock is asked because candle times follow it, and only a band needs it.
        const { server_time: now } = await broker.getAccount();
        const candle = timeframeSeconds(timeframe);
        // Each edge falls back on its own. With 300-second candles and neither time given, the
        // band runs from 12000 seconds before the server's time to 2400 seconds after it.
        points = [
          { t: from ?? now - BAND_CANDLES_BACK * candle, p: price },
          { t: to ?? now + BAND_CANDLES_AHEAD * candle, p: to_price },
        ];
      }
      const look = to_price ? { kind: "rect", width: 2 } : { kind: "hline", width: 3 };
      // A highlight never counts as the user's own drawing, even when the user's window asked for it.
      const source = drawingSource() === "user" ? "ai-mcp" : drawingSource();
      // Stored before the automation, which needs the new drawing's id and account.
      const drawing = rt.drawings.add({ symbol, ...look, points, text: label, color, source, client: clientName() });
      // Milliseconds on this machine's clock, unlike the band's edges: the default of 30 seconds
      // adds 30000.
      const due = Date.now() + seconds * 1000;
      const { due_at } = rt.automations.add("highlight", drawing.account, { drawing: drawing.id }, author(), due);
      return {
        shown: true,
        symbol,
        kind: look.kind,
        drawing_id: drawing.id,
        removes_itself_at: due_at,
        note: "Temporary: it disappears on its own. The chart must show this symbol to see it (set_chart_view).",
      };
    },
  }),
];
