/*
 * Checks the one-line text of openCasesText: none when all cases are done, details for a single
 * open case, and only a count for several.
 */
import { expect, test } from "vitest";
import { openCasesText } from "./team-cases-banner.tsx";

/**
 * The symbol has a suffix, so the expected "XAUUSD" also proves that it is stripped.
 */
const one = (status: string, more = {}) => ({ id: 1, status, symbol: "XAUUSDm", ...more });

test("the open cases in one line", () => {
  expect(openCasesText([one("done")])).toBeUndefined();
  expect(openCasesText([one("challenging"), one("done")])).toBe("Tim: XAUUSD, penentang memeriksa");
  expect(openCasesText([one("approved", { mode: "advisor" })])).toBe("Tim: XAUUSD, menunggu Eksekusi Anda");
  expect(openCasesText([one("approved", { mode: "auto" })])).toBe("Tim: XAUUSD, mengirim order");
  const lost = one("approved", { sending: true, summary: "Periksa MT5." });
  expect(openCasesText([lost])).toBe("Tim: XAUUSD, order mungkin sudah terkirim");
  // A status without a phrase comes through as it is.
  expect(openCasesText([one("paused")])).toBe("Tim: XAUUSD, paused");
  expect(openCasesText([one("new"), one("active"), one("done")])).toBe("Tim: 2 peluang berjalan");
});
