import { expect, test } from "vitest";
import { setLang } from "../../shared/i18n/t.ts";
import { AiActivity, type AiCallRecord } from "./activity.ts";
import { RefusedWork } from "./refused-work.ts";

type Called = [tool: string, ok: boolean, args?: AiCallRecord["args"], text?: object];

const CLOSED = { executed: true, mode: "LIVE", result: { order: 7 } };
const CLOSE = "preview_close_position";

test.each<[string, Called[], string[]]>([
  ["a refused close", [["close_all_now", false]], ["Tidak ditutup: semua posisi. Market closed"]],
  [
    "one that went at the second try",
    [
      ["close_all_now", false],
      ["close_all_now", true],
    ],
    [],
  ],
  [
    "one of two positions",
    [
      [CLOSE, false, { ticket: 1 }],
      [CLOSE, true, { ticket: 2 }, { confirm_token: "b" }],
      ["confirm_trade", true, { confirm_token: "b" }, CLOSED],
    ],
    ["Tidak dilakukan: Menyiapkan penutupan posisi. Market closed"],
  ],
  [
    "one that could be prepared, but not sent",
    [
      [CLOSE, true, { ticket: 1 }, { confirm_token: "a" }],
      ["confirm_trade", false, { confirm_token: "a" }],
      [CLOSE, true, { ticket: 1 }, { confirm_token: "b" }],
    ],
    ["Tidak dilakukan: Mengirim order yang disiapkan. Market closed"],
  ],
  ["a refused read", [["get_candles", false]], []],
])("what stands refused after %s", (_, calls, told) => {
  setLang("id");
  const [log, work] = [new AiActivity(), new RefusedWork()];
  let refused: string[] = [];
  for (const [tool, ok, args = {}, answer = CLOSED] of calls) {
    const call = { source: "terminal", tool, args, ok, text: ok ? JSON.stringify(answer) : "Market closed", at: 1 };
    refused = work.called(7, call, log.record(call)) ?? refused;
  }
  expect(refused).toEqual(told);
});
