/*
 * Answers the tools for preferences, strategies and notes with invented records that fit one
 * another. Most lists pass through `listed`, so one scene empties them together. The draft and the
 * session summary are made by spreading changes over the grid and the handoff, so an edit to those
 * two reaches the derived records as well.
 */
import type { ContextNote, Preference, Strategy } from "../../settings/ai/context/records.ts";
import { scene, type ToolAnswers } from "../fake-api.ts";

/* Scenes: "nocontext" nothing was written yet. Changes have no answer here, and show how a refusal looks. */
const at = "2024-06-03T03:45:00.000Z";
const by = (created_by: string) => ({ created_by, created_at: at, updated_at: at });
/**
 * The scene is asked when a list is built: for preferences and strategies that is once, on
 * loading, but for notes it is at each call.
 */
const listed = <Item>(...items: Item[]) => (scene("nocontext") ? [] : items);

const preferences = listed<Preference>(
  { id: 1, key: "sl-tp", text: "Order tanpa SL/TP kecuali saya minta.", applies_to: "all", ...by("user") },
  {
    id: 2,
    key: "berita",
    text: "Jangan buka order 30 menit sebelum dan sesudah berita besar USD, dan ingatkan saya kalau masih ada posisi terbuka saat itu.",
    applies_to: "account",
    ...by("chat"),
  },
);

const file = { id: 1, name: "backtest-2023.csv", kind: "csv", bytes: 48_210, version: 2, note: null };
/**
 * The figures agree with each other: 214 rounds at 25 USD make the 5,350 USD of the test, and 2150
 * to 2450 in steps of 25 gives 12 steps, the handoff's three positions plus nine pending orders.
 * Change them together.
 */
const grid: Strategy = {
  id: 1,
  name: "Grid emas 25 poin",
  kind: "grid",
  symbol: "XAUUSD",
  side: "BUY",
  params: { upper: 2450, lower: 2150, step: 25, lot: 0.01, take: 25, stop_loss: null },
  rules: "Beli tiap turun 25 poin, tutup tiap naik 25 poin.\nBerhenti di bawah 2.150.",
  assumptions: "Modal 10.000 USD, spread 0,30.",
  test_result: "2023: 214 putaran, untung 5.350 USD, floating terdalam 1.950 USD.",
  version: 2,
  draft_version: null,
  status: "running",
  approved_at: at,
  approval_note: "Disetujui pengguna di aplikasi (versi 2)",
  approved_by: "user",
  approved_version: 2,
  withdrawn_at: null,
  attachments: [file],
  ...by("terminal"),
};
/**
 * The approval fields are set to null because the draft is spread over the approved grid, and
 * would otherwise inherit its approval.
 */
const draft = {
  id: 2,
  name: "Pullback London",
  symbol: "EURUSD",
  version: 1,
  approved_at: null,
  approval_note: null,
  approved_by: null,
  approved_version: null,
};
/**
 * Later spreads win, so the draft keeps the grid's kind, params and rules, and replaces only what
 * is named after it.
 */
const strategies = listed<Strategy>({ ...grid, ...draft, side: "BOTH", status: "draft", attachments: [] }, grid);

const handoff: ContextNote = {
  id: 1,
  kind: "handoff",
  goal: "Menjalankan grid emas sampai akhir Juni.",
  decisions: ["Lot tetap 0,01", "Tidak menambah level di bawah 2.150"],
  status: "Tiga posisi terbuka, sembilan order pending.",
  open: ["Dijeda atau tidak saat NFP hari Jumat"],
  symbols: ["XAUUSD"],
  prices: [{ symbol: "XAUUSD", bid: 2338.4, ask: 2338.7 }],
  strategy_id: 1,
  edited_by_user: true,
  ...by("terminal"),
};
const summary = { id: 2, goal: "Menguji jarak grid.", decisions: ["Backtest 15, 25, dan 40 poin"], open: [] };

export const tools: ToolAnswers = {
  get_preferences: () => ({ account: null, preferences }),
  get_strategies: () => ({ account: null, strategies }),
  get_handoff: () => ({ account: null, handoffs: listed({ ...handoff, age_hours: 2, prices_since: [] }) }),
  get_agent_context: () => ({
    account: null,
    preferences: [],
    handoff: null,
    strategies,
    draft_strategies: 1,
    session_summaries: listed<ContextNote>({ ...handoff, ...summary, kind: "summary", edited_by_user: false }),
    how_to_use: "",
  }),
  // The content is a header of 19 characters and 30 rows of 31, so `chars` is 949. That is a small
  // part of the 48,210 bytes that the file claims, hence `more`. Arguments are ignored: each call
  // returns this same first piece.
  get_strategy_attachment: () => {
    const content = `waktu,harga,untung\n${"2023-01-03 09:15,1839.20,25.00\n".repeat(30)}`;
    return { ...file, strategy_id: 1, ...by("terminal"), offset: 0, chars: content.length, more: true, content };
  },
};
