/*
 * Pins down the rules behind the share form, the texts, the picture zoom and the paged list. The
 * expected values are literals worked out by hand, and nothing is rendered.
 */
import { expect, test } from "vitest";
import type { AnalysisPage, SharedAnalysis } from "../../shared/analyses.ts";
import type { IpcResult } from "../../shared/result.ts";
import { postList } from "./post-list.ts";
import { EMPTY_FIELDS, pairKey, readShareForm, type ShareFields } from "./share-form.ts";
import { formatR, levelDigits, timeAgo } from "./texts.ts";
import { viewsOf } from "./zoom-view.ts";

test("a broker's symbol becomes its pair", () => {
  expect(["EURUSD.a", "XAUUSDm", "Us30cash", "EURUSDPRO", "gold", "#AAPL"].map(pairKey).join(" ")).toBe(
    "EURUSD XAUUSD US30 EURUSD GOLD AAPL",
  );
});

// Each case changes a long with entry 100, stop 90 and target 130. A level of "0" counts as left
// empty, a stop equal to the entry is refused, and "100,5" is read with a decimal comma.
test.each<[Partial<ShareFields>, string | undefined]>([
  [{}, undefined],
  [{ entry: "", sl: "0", tp: "" }, undefined],
  [{ sl: "" }, "Isi entry"],
  [{ sl: "100" }, "Untuk Buy"],
  [{ direction: "SELL" }, "Untuk Sell"],
  [{ direction: "SELL", sl: "100,5", tp: "90" }, undefined],
  [{ direction: "NONE" }, "tanpa arah"],
  [{ entry: "1oo", sl: "9o", tp: "13o" }, "tidak terbaca"],
])("levels with %o", (changed, said) => {
  const fields = { ...EMPTY_FIELDS, entry: "100", sl: "90", tp: "130", ...changed };
  const { levelProblem } = readShareForm(fields, { symbol: "XAUUSD", timeframe: "H1", digits: 2, price: 100 });
  expect(levelProblem).toEqual(said && expect.stringContaining(said));
});

test("ages, results and digits", () => {
  const now = Date.parse("2024-06-11T12:00:00Z");
  // The first age is negative, a post dated five seconds ahead of this clock.
  const ages = [-5, 59, 60, 7200, 86_400].map((seconds) => timeAgo(new Date(now - seconds * 1000).toISOString(), now));
  expect(ages).toEqual(["baru saja", "baru saja", "1 menit lalu", "2 jam lalu", "1 hari lalu"]);
  expect(timeAgo("2024-06-03T12:00:00Z", now)).toContain("Jun 2024");
  // A result that rounds to zero loses its sign.
  expect([2.456, -1, -0.04].map(formatR)).toEqual(["+2,5 R", "−1,0 R", "0,0 R"]);
  // The level with the most decimals decides, up to five.
  expect([levelDigits({ entry: 1.085, sl: 1.0825 }), levelDigits({ tp: 1.123456 })]).toEqual([4, 5]);
});

test("a picture zooms around a point, and leaves no gap", () => {
  const { fit, stepIn, zoomTo, clampView } = viewsOf({ width: 2000, height: 1000 }, { width: 1000, height: 800 });
  // The width limits the scale to 0.5; the picture is then 500 high, and the 300 left over is
  // split above and below.
  expect(fit).toEqual({ s: 0.5, x: 0, y: 150 });
  // The picture's point (500, 500) lies under (250, 400) and must stay there: 250 − 500 × 1.1 =
  // −300 and 400 − 500 × 1.1 = −150.
  expect(stepIn(fit, { x: 250, y: 400 })).toEqual({ s: 1.1, x: -300, y: -150 });
  expect(zoomTo(fit, 9).s).toBe(4);
  // At full size the picture is 200 taller than the frame, so y can go no lower than −200.
  expect(clampView({ s: 1, x: 50, y: -900 })).toEqual({ s: 1, x: 0, y: -200 });
});

test("a list grows without repeating a post, and keeps what it has through a failure", async () => {
  const page = (ids: string, next?: string): IpcResult<AnalysisPage> => ({
    ok: true,
    data: { items: [...ids].map((id) => ({ id }) as SharedAnalysis), next, total: 3 },
  });
  const answers: IpcResult<AnalysisPage>[] = [page("ab", "b"), { ok: false, error: "down" }, page("bc")];
  const cursors: unknown[] = [];
  // `push` returns the new length, so each call notes its cursor and picks the answer of the same
  // position.
  const { listed, loadMore, remove } = postList(async (before) => answers[cursors.push(before) - 1]);
  await loadMore();
  await loadMore();
  expect(listed.get()).toMatchObject({ error: "down", items: { length: 2 } });
  await loadMore();
  remove("a");
  expect(listed.get()).toEqual({ items: [{ id: "b" }, { id: "c" }], busy: false, total: 2 });
  expect(cursors).toEqual([undefined, "b", "b"]);
});
