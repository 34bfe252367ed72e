/*
 * Checks how risk limits are read, completed, refused and stored, on a real file in a fresh folder
 * for each test. The tests save through the module's functions and then compare the raw JSON on
 * disk, since what is stored must hold only an account's own differences while the answers hold
 * the limits in force. Refused input must leave the file as it was, byte for byte.
 */
import { readdirSync, readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { beforeEach, describe, expect, it } from "vitest";
import { freshFolder } from "../../test/fresh-folder.ts";
import { ensureRiskFile, limitsFor, loadRiskFile, parseRiskFile, saveAccountLimits, saveLimits } from "./limits.ts";

/**
 * These fields have no default in the schema, so a record without one of them is refused; the
 * others are filled in.
 */
const required = { max_lot_per_order: 0.5, max_assistant_entries: 10, allowed_symbols: ["XAUUSD"] };
const account = "Broker-Live:1001";

let folder: string;
let path: string;
const stored = () => JSON.parse(readFileSync(path, "utf8"));

beforeEach(() => {
  folder = freshFolder();
  // The folder "user data" isn't made here, so the first write has to create it. The empty
  // environment passed below keeps the machine's own variables from changing the outcome.
  path = join(folder, "user data", "risk.json");
  ensureRiskFile(path, {});
});

describe("the file", () => {
  it("starts small on a new installation and is never written again at start", () => {
    expect(stored()).toEqual({
      default: {
        max_lot_per_order: 0.01,
        max_assistant_entries: 1000,
        allowed_symbols: ["BTCUSD", "XAUUSD"],
        manage_foreign_positions: true,
        max_daily_loss_usd: null,
        max_risk_per_trade_usd: null,
        max_spread_points: null,
        trading_hours_wib: null,
        news_block_minutes: null,
        max_orders_per_hour: null,
        confirm_ttl_seconds: 300,
        max_deviation_points: 500,
      },
      accounts: {},
    });
    // The second call gets an environment that would give another result, so an unchanged text
    // proves that an existing file is left alone. The same setting does count for a path where no
    // file stands yet.
    const before = readFileSync(path, "utf8");
    expect(before.endsWith("}\n")).toBe(true);
    ensureRiskFile(path, { ZUV_FOREIGN_DEFAULT: "off" });
    expect(readFileSync(path, "utf8")).toBe(before);

    const other = join(folder, "other", "risk.json");
    ensureRiskFile(other, { ZUV_FOREIGN_DEFAULT: "off" });
    expect(loadRiskFile(other).default.manage_foreign_positions).toBe(false);
  });

  // A record without a `default` key is taken as the default itself, with no accounts. Reading
  // doesn't convert the file; the save does, because it writes the whole parsed structure back.
  it("reads the bare record of older installs and writes today's form at the next save", () => {
    writeFileSync(path, JSON.stringify({ ...required, max_spread_points: 40 }));
    expect(loadRiskFile(path)).toMatchObject({ default: { ...required, max_spread_points: 40 }, accounts: {} });
    saveAccountLimits(path, account, { max_lot_per_order: 0.1 });
    expect(stored()).toMatchObject({
      default: { max_spread_points: 40 },
      accounts: { [account]: { max_lot_per_order: 0.1 } },
    });
  });

  it.each(["utf8", "utf16le"] as const)("is read with the byte order mark of %s", (encoding) => {
    writeFileSync(path, `\uFEFF${JSON.stringify({ default: required })}`, encoding);
    expect(loadRiskFile(path).default).toMatchObject(required);
  });

  // Defaults filled in here would override the account's real ones: a null for
  // `max_spread_points`, say, would switch off a limit that the default sets.
  it("keeps an account's differences free of filled-in fields", () => {
    const file = parseRiskFile({ default: required, accounts: { [account]: { max_orders_per_hour: 3 } }, note: "x" });
    expect(file.accounts[account]).toEqual({ max_orders_per_hour: 3 });
    expect(file).not.toHaveProperty("note");
  });

  it.each([
    ["no JSON", "{"],
    ["no limits", "null"],
    ["a bad value", JSON.stringify({ default: { ...required, max_lot_per_order: 0 } })],
    [
      "an account with a field of the default only",
      JSON.stringify({ default: required, accounts: { [account]: { manage_foreign_positions: false } } }),
    ],
  ])("names the file when it holds %s", (_, content) => {
    writeFileSync(path, content);
    expect(() => loadRiskFile(path)).toThrow(`Cannot read risk limits from ${path}: `);
    // Saving the default must first read the accounts that it keeps, so a damaged file stops it
    // before the write. Otherwise the accounts' limits would be lost without a word.
    expect(() => saveLimits(path, required)).toThrow(path);
    expect(readFileSync(path, "utf8")).toBe(content);
  });
});

describe("saving the default", () => {
  it("completes the record, drops unknown fields and keeps the accounts", () => {
    saveAccountLimits(path, account, { max_lot_per_order: 0.2 });
    const limits = saveLimits(path, { ...required, unheard_of: 1 });
    expect(limits).toMatchObject({ ...required, confirm_ttl_seconds: 300, manage_foreign_positions: true });
    expect(stored()).toEqual({ default: limits, accounts: { [account]: { max_lot_per_order: 0.2 } } });
    // The folder holds nothing else after the save, so no temporary file is left behind.
    expect(readdirSync(join(folder, "user data"))).toEqual(["risk.json"]);
  });

  // The message begins with the field's name. An `undefined` here overwrites the required value
  // from the spread, so it counts as missing; 721 is one minute over the largest pause around
  // news.
  it.each([
    [{ max_lot_per_order: Number.NaN }, "max_lot_per_order: "],
    [{ allowed_symbols: undefined }, "allowed_symbols: "],
    [{ allowed_symbols: [] }, "allowed_symbols: "],
    [{ trading_hours_wib: "24:00-06:00" }, "trading_hours_wib: "],
    [{ news_block_minutes: 721 }, "news_block_minutes: "],
    [{ max_assistant_entries: 1.5 }, "max_assistant_entries: "],
  ])("refuses %o and writes nothing", (change, message) => {
    const before = readFileSync(path, "utf8");
    expect(() => saveLimits(path, { ...required, ...change })).toThrow(message);
    expect(readFileSync(path, "utf8")).toBe(before);
  });

  it("takes hours across midnight and twelve hours around news", () => {
    const limits = { trading_hours_wib: "22:00-06:00", news_block_minutes: 720 };
    expect(saveLimits(path, { ...required, ...limits })).toMatchObject(limits);
  });
});

describe("saving one account's limits", () => {
  beforeEach(() => void saveLimits(path, { ...required, max_daily_loss_usd: 50 }));

  // Null is a value of its own and is stored, while `undefined` is dropped. The lot of 0.5 equals
  // the default at first and is stored all the same, so raising the default to 5 leaves this
  // account at 0.5.
  it("switches a limit off for that account alone, and is not loosened with the default that was once the same", () => {
    const own = { max_daily_loss_usd: null, max_lot_per_order: 0.5 };
    const effective = saveAccountLimits(path, account, { ...own, max_spread_points: undefined });
    expect(effective).toMatchObject({ ...required, max_daily_loss_usd: null });
    expect(stored().accounts).toEqual({ [account]: own });
    saveLimits(path, { ...required, max_lot_per_order: 5, max_daily_loss_usd: 50 });
    expect(limitsFor(loadRiskFile(path), account).max_lot_per_order).toBe(0.5);
    expect(limitsFor(loadRiskFile(path)).max_daily_loss_usd).toBe(50);
    expect(limitsFor(loadRiskFile(path), "Broker-Live:2002").max_daily_loss_usd).toBe(50);
  });

  // The old entry is deleted before the new value is looked at, so an empty object and null end
  // alike: no entry, and the default lot of 0.5 in force again.
  it("removes the entry when nothing is its own any more, or when asked to", () => {
    for (const value of [{}, null]) {
      saveAccountLimits(path, account, { max_lot_per_order: 0.1 });
      expect(saveAccountLimits(path, account, value).max_lot_per_order).toBe(0.5);
      expect(stored().accounts).toEqual({});
    }
  });

  it.each([{ manage_foreign_positions: false }, { max_lots: 3 }, { max_lot_per_order: -1 }])("refuses %o", (value) => {
    saveAccountLimits(path, account, { max_lot_per_order: 0.1 });
    const before = readFileSync(path, "utf8");
    // An unknown field has no path of its own and is reported under "risk", a bad value under its
    // field. The check throws before anything is written, so the earlier entry is still on disk.
    expect(() => saveAccountLimits(path, account, value)).toThrow(/^(risk|max_lot_per_order): /);
    expect(readFileSync(path, "utf8")).toBe(before);
  });
});
