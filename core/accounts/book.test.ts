/*
 * Checks how the account book hands out colours, guards aliases, finds account names in free text
 * and tells demo from real. Each test starts with an empty in-memory database and adds accounts
 * through visits, whose key the later calls use. The steps within a test build on each other: a
 * new alias ends the span of the one before, and old spans still count.
 */
import { beforeEach, expect, test } from "vitest";
import { AccountBook, accountLabel } from "./book.ts";

let book: AccountBook;
const at = (minute: number) => new Date(Date.UTC(2026, 0, 5, 10, minute));
const visit = (login: string, minute = 0, server = "Broker-Live") =>
  book.seen(`${server}:${login}`, login, server, at(minute));

beforeEach(() => {
  book = new AccountBook(":memory:");
});

test("a new account takes the lowest free colour; a later visit changes only when it was seen", () => {
  expect(["1", "2", "3", "4"].map((login, i) => visit(login, i).color)).toEqual([0, 1, 2, 3]);
  book.forget("Broker-Live:3");
  expect(visit("5", 5).color).toBe(2);
  // The insert brings a newly chosen colour, but for a known key the conflict clause writes only
  // last_seen.
  const again = visit("1", 9);
  expect(again).toMatchObject({ color: 0, first_seen: at(0).toISOString(), last_seen: at(9).toISOString() });
  expect(book.list().map(({ login }) => login)).toEqual(["1", "2", "4", "5"]);
  // Logins 6 to 11 take colours 4 to 9, so none is free. The number of accounts modulo ten then
  // decides: 10 gives 0, 11 gives 1.
  for (let i = 6; i < 12; i++) visit(String(i), i);
  expect([visit("20").color, visit("21").color]).toEqual([0, 1]);
});

test("an alias names one account only", () => {
  visit("1");
  visit("2");
  const first = "Broker-Live:1";
  expect(accountLabel(book.setAlias(first, " Main "))).toBe("Main");
  const pattern =
    "alias: 1 to 24 letters, digits, spaces, dots, dashes or underscores, starting with a letter or digit";
  // Account 1 is guarded by its alias in any case and by its login. Spaces are trimmed before the
  // check, and 25 letters are one too many.
  for (const [alias, problem] of [
    ["main", `alias: "main" already names account ${first}`],
    ["1", `alias: "1" already names account ${first}`],
    [" Semua ", 'alias: "Semua" is reserved'],
    ["x".repeat(25), pattern],
    [".x", pattern],
  ] as const)
    expect(() => book.setAlias("Broker-Live:2", alias)).toThrow(problem);
  expect(book.setAlias("Broker-Live:2", "2").alias).toBe("2");
  expect(book.setAlias("Broker-Live:2", " My  shop ").alias).toBe("My shop");
  expect(accountLabel(book.setAlias(first, ""))).toBe("1 @ Broker-Live");
  expect(() => book.setAlias("x", "y")).toThrow("unknown account x");
  expect(() => book.setColor(first, 10)).toThrow("color: 0 to 9");
});

test("a text means the accounts that had its names as it was written", () => {
  const [first, second] = [visit("1").key, visit("2").key];
  const meant = (text = "Close all on SHOP no. 1, then rest") => book.namesMeant(text, at(1).toISOString());
  book.setAlias(first, "Shop No. 1", at(0));
  expect(meant()).toEqual([]);
  book.setAlias(first, "Work", at(2));
  // These names begin at minutes 3 to 5, after the text of minute 1, so its "rest" doesn't mean
  // the second account.
  for (const [i, alias] of ["Shop no. 1", "Rest", "Other"].entries()) book.setAlias(second, alias, at(3 + i));
  expect(meant()).toEqual([{ name: "SHOP no. 1", account: "Work" }]);
  expect(meant("Workshop No. 1, Shop Now 1")).toEqual([]);
  expect(book.nameOf(second)).toBe("Other");
  // The second account was called Rest from minute 4 to 5, so the name is ambiguous and the key
  // stands in.
  book.setAlias(first, "Rest", at(6));
  expect(book.nameOf(first)).toBe(first);
  // Back again, but another had it meanwhile.
  book.setAlias(first, "Shop No. 1", at(7));
  expect(meant()).toEqual([{ name: "SHOP no. 1", account: first }]);
});

// "Live" counts only beside a word for account, so "live prices" doesn't match, and "semua posisi"
// speaks of positions, not accounts. Former aliases match too.
test.each([
  ["Buy 0.01 gold", false],
  ["Close the demo before the weekend, at live prices", false],
  ["Buy 0.02 gold on 22", true],
  ["Sell on Old shop", true],
  ["Close my real account", true],
  ["Tutup posisi di akun real", true],
  ["Close everything on both accounts", true],
  ["Tutup semua posisi", false],
  ["Tutup posisi di semua akun", true],
])("a text for a demo: %j also means the real account 22: %s", (text, means) => {
  const [own, other] = [visit("11", 0, "Broker-Demo").key, visit("22").key];
  book.setAlias(other, "Old shop", at(1));
  book.setAlias(other, "New shop", at(2));
  expect(book.alsoMeans(text, other, own)).toBe(means);
});

test("the server's name says demo until the terminal tells the account's kind", () => {
  const { key, demo, kind } = visit("1", 0, "Broker-Demo2");
  expect([demo, kind]).toEqual([true, null]);
  const figures = {
    name: "N",
    company: "C",
    currency: "USD",
    leverage: 100,
    balance: 1,
    equity: 1,
    floating: 0,
    margin_level: null,
    positions: 0,
    orders: 2,
    margin_call_level: null,
    stop_out_mode: null,
    trade_mode: "real",
    usd_per_unit: 1,
  };
  book.snapshot(key, figures, at(7));
  // The update finds no row for an unknown key, so it neither fails nor adds an account.
  book.snapshot("unknown", figures);
  expect(book.get(key)).toMatchObject({ demo: false, kind: "real", last: { ...figures, at: at(7).toISOString() } });
  // An earlier version kept no count of the orders.
  book.snapshot(key, { ...figures, orders: undefined as never });
  // JSON drops the undefined count, and the schema reads the gap as null instead of rejecting the
  // whole snapshot.
  expect(book.get(key)?.last).toMatchObject({ positions: 0, orders: null });
});

test("notes name an account by its number, and by its server too where another has or is called by the same", () => {
  const { key } = book.seen("B:1", "1", "B");
  expect(book.noteName(key)).toBeUndefined();
  book.seen("B:2", "2", "B");
  expect(book.noteName(key)).toBe("1");
  book.seen("C:1", "1", "C");
  expect(book.noteName(key)).toBe("1 @ B");
  book.setAlias(key, "5005");
  book.seen("D:5005", "5005", "D");
  // Login 1 is shared with server C, so the full label is used, which is the alias where there is
  // one. D's login equals that alias, so D needs its server.
  expect([book.noteName(key), book.noteName("D:5005")]).toEqual(["5005", "5005 @ D"]);
});
