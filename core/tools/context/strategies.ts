/*
 * Keeps the strategies of an account with their versions, status and files. Saving with an id
 * builds a new version on the newest one, while saving without an id starts a draft. Answers about
 * a strategy go through one brief, which adds a caution if somebody other than the user approved
 * it and lists its attachments without their content. That content is read separately, in pieces.
 * Nothing here sends an order.
 */
import { z } from "zod";
import { refuse } from "../../../shared/refusals/refusals.ts";
import { resolveSymbol } from "../../broker/symbol-names.ts";
import { byAi, writer } from "../../call/call.ts";
import { MAX_ATTACHMENT, STRATEGY_STATUSES } from "../../store/context/records.ts";
import { noLonger } from "../no-longer.ts";
import { keptOf, symbolText } from "../symbol-text.ts";
import { defineTool } from "../tool.ts";
import { accountOf, noteReadOf, strategyBrief } from "./parts.ts";

/**
 * Also used for version numbers, which start at 1 as well.
 */
const id = z.int().positive();

/** What a version says. */
const TEXT = ["name", "kind", "symbol", "side", "params", "rules", "assumptions", "test_result"] as const;

export const strategyTools = [
  defineTool({
    name: "save_strategy",
    title: "Write down a strategy, or a new version of one",
    description:
      "A strategy is a way of trading that runs over many trades (a grid, a rule set), unlike a trade plan (one trade) or a routine (a chart setup). Without id a new draft; with id a new version, which keeps what isn't given: a draft beside the approved one until the user approves it. Status changes go through set_strategy_status. Nothing is sent to the broker.",
    does: "writes",
    accounts: "one",
    permission: "none",
    undo: "none",
    unasked: "never",
    input: {
      id: id.optional().describe("To save a new version of this one"),
      name: z.string().min(1).max(80),
      kind: z.string().max(30).optional().describe("grid, trend, scalping, …"),
      symbol: symbolText.min(1),
      side: z.enum(["BUY", "SELL", "BOTH"]),
      params: z
        .record(z.string(), z.union([z.string().max(300), z.number(), z.boolean(), z.null()]))
        .optional()
        .describe("Its numbers, e.g. { upper: 3650, lower: 1650, step: 25, lot: 0.01, stop_loss: null }"),
      rules: z.string().max(3000).optional().describe("How it works, what closes it, when it stops"),
      assumptions: z.string().max(1500).optional().describe("Capital, spread and conditions it assumes"),
      test_result: z.string().max(3000).optional().describe("What testing showed, in words; attach the figures"),
    },
    async run(input, rt) {
      const symbol = await resolveSymbol(rt.account().broker, input.symbol);
      // The base is the newest version, which may be a draft, and not necessarily the approved
      // one.
      const before = input.id === undefined ? undefined : rt.context.newestVersion(input.id);
      // Merged key by key: { step: 25, lot: 0.01 } with a given { step: 30 } becomes { step: 30,
      // lot: 0.01 }. Leaving a key out therefore doesn't remove it; an explicit null replaces its
      // value.
      const params = { ...before?.params, ...input.params };
      // Later entries win: the input replaces the old version's fields, then the resolved symbol
      // and the merged params replace the raw ones from the input. With the input last, the params
      // that weren't repeated would be lost.
      const strategy = { ...before, ...input, symbol, params };
      // Only a new strategy from an AI is checked for a twin. A new version is expected to
      // resemble the one it follows.
      const twin = byAi() && input.id === undefined && rt.context.strategyLike(strategy);
      if (twin) throw refuse("kept_twin", { what: "strategy", number: twin });
      const saved = rt.context.saveStrategy(strategy, writer());
      // Only a new version has an earlier one to compare with, over the fields in TEXT. The note
      // about the approved version tells the client that saving hasn't put the new text in force.
      return {
        ...strategyBrief(saved),
        ...(before && noLonger(before, saved, TEXT)),
        ...(saved.was_approved && {
          note: "The version that was approved before stays in force. The new version is a draft: ask the user to approve it in the app.",
        }),
      };
    },
  }),

  defineTool({
    name: "get_strategies",
    title: "Read the strategies of this account",
    description:
      'Newest first: status "active" gives approved, running and paused ones, "all" includes drafts and retired ones. With id, the strategy with all its versions (a draft_version is not approved) and its attachment list.',
    does: "reads",
    accounts: "one",
    unasked: "always",
    input: {
      id: id.optional(),
      status: z.enum(["active", "all", ...STRATEGY_STATUSES]).default("active"),
      symbol: symbolText.optional(),
    },
    async run({ id, status, symbol }, rt) {
      const { context } = rt;
      // With an id, status and symbol are ignored, so a draft or a retired strategy can be read
      // too. The schema excludes 0, so a plain truth test is enough.
      if (id) {
        const strategy = context.needStrategy(id);
        noteReadOf(rt, "strategy", [strategy]);
        return { ...strategyBrief(strategy), versions: context.strategyVersions(id) };
      }
      const strategies = await keptOf(rt, symbol, (symbols) => context.strategies({ status, symbols }));
      // The filters may have left some out, so only the listed ones count as read.
      noteReadOf(rt, "strategy", strategies);
      return { account: accountOf(rt), strategies: strategies.map(strategyBrief) };
    },
  }),

  defineTool({
    name: "set_strategy_status",
    title: "Change a strategy's status",
    description:
      "draft → approved → running ⇄ paused → retired. The status approved records that the user approved THIS version and when: it needs approval_note with what the user said or did, and is only for an approval the user actually gave. Set by an AI it is that AI's word (approved_by); the user's own approval is given in the app. It is a record: no order is sent, paused or closed by it.",
    does: "writes",
    accounts: "one",
    permission: "none",
    undo: "none",
    unasked: "never",
    repeatable: true,
    input: {
      id,
      status: z.enum(STRATEGY_STATUSES),
      approval_note: z.string().max(500).optional(),
      version: id.optional().describe("The version that the user saw. Retired, a draft_version is discarded"),
    },
    // The caller is recorded with the change, so an approval that an AI sets comes back with the
    // caution from the brief.
    run: ({ id, status, approval_note, version }, rt) =>
      strategyBrief(rt.context.setStrategyStatus(id, status, writer(), approval_note, version)),
  }),

  defineTool({
    name: "attach_to_strategy",
    title: "Keep a file with a strategy",
    description: `Stores text with a strategy so it travels with it: a backtest result, a CSV, the script that produced the figures, a note. Up to ${MAX_ATTACHMENT.toLocaleString("en-US")} characters. run_grid_backtest can attach its own result. The attachment is marked with the strategy version it was added under.`,
    does: "writes",
    accounts: "one",
    permission: "none",
    undo: "none",
    unasked: "never",
    input: {
      strategy_id: id,
      name: z.string().min(1).max(80),
      kind: z.string().max(20).default("note").describe("result, csv, script or note"),
      content: z.string().min(1).max(MAX_ATTACHMENT),
      note: z.string().max(300).optional(),
    },
    // The strategy's id is split off, so that the file holds only its name, kind, content and
    // note.
    run: ({ strategy_id, ...file }, rt) => rt.context.attach(strategy_id, file, writer()),
  }),

  defineTool({
    name: "get_strategy_attachment",
    title: "Read a file kept with a strategy",
    description:
      "The content of one attachment, by its id from get_strategies. Long files come in pieces: offset and max_chars.",
    does: "reads",
    accounts: "one",
    unasked: "always",
    input: { id, offset: z.int().min(0).default(0), max_chars: z.int().min(100).max(100_000).default(20_000) },
    run({ id, offset, max_chars }, rt) {
      const attachment = rt.context.attachment(id);
      if (!attachment) throw refuse("not_on_account", { what: "attachment", number: id });
      // The full text is taken out of the record; otherwise the answer would carry it whole beside
      // the piece.
      const { content: whole, ...record } = attachment;
      // Of 50,000 characters, offset 0 with the default gives 20,000 and more: true; offset 40,000
      // gives the last 10,000 and more: false. The next offset is offset + chars. An offset past
      // the end gives empty content and more: false, not an error.
      const content = whole.slice(offset, offset + max_chars);
      return { ...record, offset, chars: content.length, more: offset + content.length < whole.length, content };
    },
  }),
];
