/*
 * Runs the real request handling against a faked window API: it calls the two registered listeners
 * as the main process would, and reads the answers from `alertReply`. The fake is put on
 * `globalThis` in a hoisted step, so it is there before `requests.ts` is loaded.
 */
import { expect, test, vi } from "vitest";

const zuv = vi.hoisted(() => {
  const api = { onAlertRequest: vi.fn(), onChartRequest: vi.fn(), alertReply: vi.fn(), hearsRequests: vi.fn() };
  Object.assign(globalThis, { zuv: api });
  return api;
});
// There is no page here that could move.
vi.mock("../base/state/stray-presses.ts", () => ({ ONE_PRESS: {}, holdWhatMoves: (act: () => unknown) => act() }));
const { answerRequests } = await import("./requests.ts");

test("every request is answered at once, by its own number, also those that no screen can answer", async () => {
  // The handlers import these lazily; loaded here first, they take nothing from the time that
  // `waitFor` gives the replies.
  await import("./requests/dispatch.ts");
  await import("../alerts/requests/handle.ts");
  answerRequests();
  const [[askAlerts], [askScreen]] = [zuv.onAlertRequest.mock.calls[0], zuv.onChartRequest.mock.calls[0]];
  askAlerts(7, { op: "snapshot" });
  askScreen(8, { op: "view_get" });
  // Plain objects inherit `toString`, so a lookup without the own-key check would find a function
  // and call it.
  askScreen(9, { op: "toString" });
  const refusal = { ok: false, error: expect.stringContaining("no screen that can answer") };
  await vi.waitFor(() =>
    expect(new Map(zuv.alertReply.mock.calls as [number, unknown][])).toEqual(
      new Map<number, unknown>([
        [7, { ok: true, data: expect.any(Array) }],
        [8, expect.objectContaining({ ok: false, why: [expect.objectContaining({ code: "no_chart_shown" })] })],
        [9, refusal],
      ]),
    ),
  );
});
