/*
 * Checks which account a reference picks out of a small book, and the refusal when it picks none
 * or several. The book holds one login on two servers, so a bare login can be ambiguous. `resolve`
 * takes the connected accounts as a list and reduces the result to its key.
 */
import { expect, test } from "vitest";
import type { KnownAccount } from "./book.ts";
import { resolveAccount } from "./resolve.ts";

const account = (key: string, alias: string | null = null) =>
  ({ key, alias, login: key.split(":")[1], server: key.split(":")[0] }) as KnownAccount;
const book = [account("Broker-Live:123", "Main"), account("Broker-Demo:123"), account("Other:7")];

const resolve = (reference: string | undefined, known = book, online: string[] = []) =>
  resolveAccount(reference, known, (key) => online.includes(key))?.key;

test.each([
  ["broker-live:123", "Broker-Live:123"],
  ["MAIN", "Broker-Live:123"],
  ["7", "Other:7"],
  ["123 @ broker-demo", "Broker-Demo:123"],
])("%s names one account", (reference, key) => expect(resolve(reference)).toBe(key));

test("without a reference it is the only connected one, else the only known one", () => {
  // Connected accounts are looked at first, so one online among three known ones is enough.
  expect(resolve(undefined, book, ["Other:7"])).toBe("Other:7");
  expect(resolve("", [book[1]])).toBe("Broker-Demo:123");
  expect(resolve(undefined, [])).toBeUndefined();
});

test("an account that was never let in is told from one that nobody knows, and hides no known one", () => {
  // Login 7 belongs to a known account and to one kept out. The known ones are searched first, so
  // New:7 is never reached.
  const limit = { keptOut: ["New:8", "New:7"], maxAccounts: 1 };
  const find = (reference: string) => resolveAccount(reference, book, () => false, limit)?.key;
  expect(() => find("8")).toThrow("for account New:8. Its EA is turned away");
  expect(() => find("9")).toThrow('Unknown account "9"');
  expect(find("7")).toBe("Other:7");
});

const all = "Main (Broker-Live:123), Broker-Demo:123, Other:7";
// The last row expects the online accounts in the book's order, not in the order given, because
// the known ones are filtered.
test.each([
  ["123", book, [], '"123" matches more than one account: Main (Broker-Live:123), Broker-Demo:123. Use server:login.'],
  ["8", book, [], `Unknown account "8". Known accounts: ${all}.`],
  ["8", [], [], 'Unknown account "8": no MT5 account has connected yet.'],
  [undefined, book, [], `No MT5 account is connected and none is active. Name one with "account": ${all}.`],
  [
    undefined,
    book,
    ["Other:7", "Broker-Demo:123"],
    'More than one MT5 account is connected and none is active. Name one with "account": Broker-Demo:123, Other:7.',
  ],
])("%s can't be told", (reference, known, online, text) => {
  // Compares the whole message, since a plain string given to `toThrow` would also match a part.
  expect(() => resolve(reference, known, online)).toThrow(expect.objectContaining({ message: text }));
});
