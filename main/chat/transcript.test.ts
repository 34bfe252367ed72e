import { expect, test } from "vitest";
import { endOf } from "./transcript.ts";

const ACCOUNT = "Broker:7";

test.each([
  ["ui_click", { done: true, target: "Tutup (button)" }, { status: "ok", detail: "“Tutup”" }],
  [
    "ui_click",
    { done: false, target: "Buy (button)" },
    { status: "error", detail: "“Buy”", error: "Aplikasi menahannya, jadi tidak ada yang dikirim atau diubah." },
  ],
  [
    "set_alert",
    { account: ACCOUNT, currency: "JPY", id: 1, symbol: "", kind: "equity_below", threshold: 4500 },
    { status: "ok", detail: "equity di bawah 4.500 JPY", account: ACCOUNT },
  ],
  [
    "preview_order",
    { account: ACCOUNT, order: "BUY 0.1", confirm_token: "t" },
    { status: "ok", preview: "BUY 0.1", account: ACCOUNT, token: "t" },
  ],
  ["get_positions", { account: ACCOUNT, positions: [] }, { status: "ok" }],
])("a step of %s that was answered with %j is shown as %j", (tool, answer, end) => {
  expect(endOf(tool, () => answer)).toEqual(end);
});
