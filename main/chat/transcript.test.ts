/*
 * Pins down how a tool's answer becomes the step that a user reads in the conversation. The table
 * feeds single answers to `endOf` and compares the status, detail, preview and other fields that
 * come out. The last test goes through `toItems` instead, with calls that have no result, to see
 * which text closes them. The expected texts are Indonesian, number format included (4500 becomes
 * "4.500"), so they hold only while the wording comes out in that language.
 */
import { expect, test } from "vitest";
import { endOf, toItems } from "./transcript.ts";

const ACCOUNT = "Broker:7";
/**
 * The `result` record makes this count as done, even with a warning inside. The whole object is
 * expected back as `data`, not just its `result`.
 */
const IN_PART = { mode: "LIVE", executed: true, result: { order: 7, warning: "only 0.02 of 0.04 lots were filled" } };
/**
 * Without a `result`, the error text and a fate other than "unknown" make a refusal. In the row
 * with three answers the third has the fate "unknown" and is left out, so two remain.
 */
const NO_MONEY = { error: "No money", fate: "refused" };

// Each row holds the tool, its answer and the expected end. The order of checks in `endOf`
// matters: a press that was held back ends as an error before its fate or slip is read. A slip's
// prices replace the detail of the press: “Buy” gives way to "SL 4700".
test.each([
  ["ui_click", { done: true, target: "Tutup (button)" }, { status: "ok", detail: "“Tutup”" }],
  [
    "ui_click",
    { target: "Buy (button)", about: "0,01 lot XAUUSD" },
    { status: "ok", detail: "“Buy”, 0,01 lot XAUUSD" },
  ],
  [
    "ui_click",
    { done: true, target: "Buy (button)", action: "click", outcome: "nothing was sent by this press alone" },
    { status: "ok", detail: "“Buy”. Langkah ini sendiri tidak mengirim atau menutup apa pun." },
  ],
  [
    "ui_click",
    { done: false, target: "Buy (button)" },
    { status: "error", detail: "“Buy”", error: "Aplikasi menahannya, jadi tidak ada yang dikirim atau diubah." },
  ],
  [
    "ui_click",
    { done: false, fate: "refused", why: [{ code: "ea_absent", facts: {} }], target: "Buy (button)" },
    {
      status: "error",
      detail: "“Buy”",
      error: "Aplikasi menahannya, jadi tidak ada yang dikirim atau diubah.",
      why: [{ code: "ea_absent", facts: {} }],
    },
  ],
  [
    "ui_click",
    { done: true, fate: "unknown", target: "Buy (button)" },
    { status: "error", detail: "“Buy”", error: "Order mungkin sudah terkirim: periksa posisi Anda" },
  ],
  [
    "ui_click",
    { done: true, fate: "sent", target: "Buy (button)", answers: [IN_PART, NO_MONEY, { error: "?", fate: "unknown" }] },
    {
      status: "ok",
      detail: "“Buy”",
      answers: [
        { ok: true, data: IN_PART },
        { ok: false, ...NO_MONEY },
      ],
    },
  ],
  [
    "ui_click",
    { done: true, target: "Buy (button)", slip: { account: ACCOUNT, order: "BUY 0.1", sl: 4700, confirm_token: "t" } },
    { status: "ok", preview: "BUY 0.1", detail: "SL 4700", account: ACCOUNT, token: "t" },
  ],
  [
    "set_alert",
    { account: ACCOUNT, currency: "JPY", id: 1, symbol: "", kind: "equity_below", threshold: 4500 },
    { status: "ok", detail: "equity di bawah 4.500 JPY", account: ACCOUNT },
  ],
  [
    "set_alert",
    { account: ACCOUNT, currency: "USC", symbol: "", kind: "equity_below", threshold: 1500, threshold_usd: 15 },
    { status: "ok", detail: "equity di bawah 1.500 USC (≈ 15 USD)", account: ACCOUNT },
  ],
  [
    "save_watch",
    { saved: { name: "Emas", enabled: false } },
    { status: "ok", detail: "disimpan dalam keadaan mati, nyalakan di Otomasi > Pantau" },
  ],
  [
    "preview_order",
    { account: ACCOUNT, order: "BUY 0.1", confirm_token: "t" },
    { status: "ok", preview: "BUY 0.1", account: ACCOUNT, token: "t" },
  ],
  [
    "preview_order",
    { order: "BUY LIMIT 0.1", about: { type: "limit" }, entry_price: 4815, sl: 4800, tp: null },
    { status: "ok", preview: "BUY LIMIT 0.1", detail: "harga 4815, SL 4800" },
  ],
  [
    "preview_order",
    { order: "BUY STOP LIMIT 0.1", about: { type: "stop_limit" }, trigger_price: 4830, entry_price: 4815 },
    { status: "ok", preview: "BUY STOP LIMIT 0.1", detail: "trigger 4830, harga 4815" },
  ],
  [
    "preview_modify_position",
    { order: "MODIFY BUY 0.05", about: { action: "modify" }, sl: { from: 4700, to: 4800 }, tp: { from: 0, to: 0 } },
    { status: "ok", preview: "MODIFY BUY 0.05", deed: "change", detail: "SL 4700 menjadi 4800" },
  ],
  [
    "preview_auto_stop",
    {
      order: "AUTOMATIC STOP for BUY 0.05",
      about: { action: "auto" },
      break_even: { when_price_reaches: 4805, stop_moves_to: 4800.5 },
      trailing: { starts_when_price_reaches: 4810, stop_follows_at_distance: 10 },
    },
    {
      status: "ok",
      preview: "AUTOMATIC STOP for BUY 0.05",
      deed: "change",
      detail:
        "break-even: SL pindah ke 4800,5 saat harga mencapai 4805, trailing stop: 10 di belakang harga, mulai di 4810",
    },
  ],
  [
    "delete_alert",
    { removed: 1, which: "XAUUSD harga naik ke atas 4830" },
    { status: "ok", detail: "XAUUSD harga naik ke atas 4830" },
  ],
  ["delete_watchlist", { removed: false }, { status: "error", error: "Tidak ada yang dihapus." }],
  ["delete_chart_drawings", { removed: 0, removed_ids: [] }, { status: "error", error: "Tidak ada yang dihapus." }],
  ["delete_watch", { deleted: "Emas" }, { status: "ok" }],
  ["get_positions", { account: ACCOUNT, positions: [] }, { status: "ok" }],
])("a step of %s that was answered with %j is shown as %j", (tool, answer, end) => {
  // `endOf` takes a function and may call it several times, so it has to give the same answer each
  // time. `toEqual` ignores keys that are undefined; a strict comparison would fail for a preview
  // without prices, whose `detail` is set to undefined.
  expect(endOf(tool, () => answer)).toEqual(end);
});

test("what was cut short may have happened, unless it only read or prepared something", () => {
  // The order matters, as the expected texts are compared by position: one tool that changes
  // something, one that reads, one that prepares.
  const used = ["ui_click", "get_positions", "preview_order"];
  // The names double as ids, which must differ because `toItems` finds steps by id. No result
  // follows, so all three are still "running" when the messages end.
  const content = used.map((name) => ({ type: "tool_use", id: name, name, input: {} }) as const);
  // `underWay` is left at false, so running steps are closed as errors. An item of another kind
  // would show up here as `false` and fail the comparison.
  expect(toItems([{ role: "assistant", content }]).map((item) => item.kind === "tool" && item.error)).toEqual([
    "Dihentikan sebelum hasilnya diketahui. Mungkin sudah terjadi: periksa dulu.",
    "Dihentikan.",
    "Dihentikan.",
  ]);
});
