/*
 * Gives tests of the quick queue a sample click, ready-made replies and a tool channel that they
 * answer by hand. A reply built here goes into `answer`, which settles the oldest open call and
 * lets the code waiting on it run before the test goes on.
 */
import { Refusal } from "../../../shared/refusals/refusals.ts";
import type { Reason } from "../../../shared/refusals/wording.ts";
import { type Failure, failed, type IpcResult } from "../../../shared/result.ts";
import { typedCalls } from "../../base/data/tools.ts";
import type { QuickClick } from "./job.ts";

export const CLICK: QuickClick = { account: "main", symbol: "XAUUSD", side: "BUY", lot: 0.1, digits: 2, click: 2350.2 };

export const filled = (fill_price: number, filled_volume?: number): IpcResult => ({
  ok: true,
  data: { executed: true, result: { order: 7, fill_price, filled_volume } },
});
export const validated = (...why: Reason[]): IpcResult => ({ ok: true, data: { executed: false, result: { why } } });
export const VALIDATED = validated();
export const refusal = (why: Reason): IpcResult => failed(new Refusal([why]));
export const LOST: Failure = { ok: false, error: "silence", fate: "unknown" };

/** Tool calls that stay out until the test answers them, oldest first. An error breaks the channel. */
export function heldCalls() {
  const calls: [string, Record<string, unknown>][] = [];
  const waiting: ((reply: IpcResult | Error) => void)[] = [];
  return {
    calls,
    // After two calls and one answer this gives 1, while `calls` still lists both.
    out: () => waiting.length,
    call: typedCalls((name, args) => {
      calls.push([name, args]);
      return new Promise((done, fail) => waiting.push((reply) => (reply instanceof Error ? fail(reply) : done(reply))));
    }),
    async answer(reply: IpcResult | Error): Promise<void> {
      // With no call waiting, the reply is dropped and not kept for the next one.
      waiting.shift()?.(reply);
      // Lets everything run that follows from the answer.
      for (let turn = 0; turn < 20; turn++) await Promise.resolve();
    },
  };
}
