/*
 * Checks that a percentage counts as the risk only where the words tie it to one.
 */
import { expect, test } from "vitest";
import { askedRisk } from "./asked-risk.ts";

// Two different risks, 1% and 2%, give undefined; 5% for TP isn't counted.
test.each([
  ["Cari setup sesi ini, eksekusi bila layak dengan risiko 1%", 1],
  ["Look for a setup this session, execute if it holds with 1% risk", 1],
  ["Buy the dip.\nRisk per trade: 0,5 %", 0.5],
  ["resiko maksimal 2 persen, TP 5%", 2],
  ["Risk 1% on a breakout, 2% risk on a pullback", undefined],
  ["Wait for a move of 0.3%, keep the risk small", undefined],
  ["Risk to reward 1:2", undefined],
])("%s: %s", (request, risk) => {
  expect(askedRisk(request)).toBe(risk);
});
