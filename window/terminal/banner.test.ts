import { expect, test } from "vitest";
import { terminalBanner } from "./banner.ts";

const INFO = { version: "1.2", account: "Demo Utama", connected: true };

test("the banner needs 48 columns and 8 rows", () => {
  expect([terminalBanner(INFO, 47, 8), terminalBanner(INFO, 48, 7)]).toEqual([null, null]);
  expect(terminalBanner(INFO, 48, 8)?.width).toBe(10 + "Akun Demo Utama  ● MT5 terhubung".length);
});

test("an account's name is cut to its room, and can't steer the terminal", () => {
  const account = `\x1b\x9b${"x".repeat(30)}`;
  expect(terminalBanner({ ...INFO, account }, 200, 8)?.text).toContain(`Akun\x1b[0m ${"x".repeat(23)}…  `);
  expect(terminalBanner({ ...INFO, account, connected: false }, 48, 8)?.width).toBe(47);
});
