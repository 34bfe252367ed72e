/*
 * Checks that the routed broker, guard and limits act on the account of the current work, even
 * when work for two accounts overlaps. The fake accounts answer with their own key, so an answer
 * shows who was reached. `accountContext.run` sets the account that `pick` reads, and outside such
 * a run `pick` throws, as when no account can be told. The fakes `a` and `b` are shared by the
 * tests, changes included.
 */
import { expect, test, vi } from "vitest";
import type { RiskLimits } from "../../shared/risk.ts";
import type { Broker } from "../broker/broker.ts";
import type { TradeGuard } from "../risk/guard.ts";
import { accountContext, type RoutedAccount } from "./context.ts";
import { RoutedBroker, unwrapBroker } from "./routed-broker.ts";
import { GuardRouter, routedLimits } from "./routing.ts";

function account(key: string, broker: Partial<Broker> = {}, tokens: string[] = []): RoutedAccount {
  const guard = {
    setDryRun: vi.fn(),
    has: (token: string) => tokens.includes(token),
    confirm: async () => key,
    status: async () => key,
  };
  return {
    key,
    login: key,
    server: "Srv",
    broker: { ready: true, getPositions: async () => [key], condSupported: () => true, ...broker } as unknown as Broker,
    guard: guard as unknown as TradeGuard,
    limits: { max_lot_per_order: 1, allowed_symbols: [key] } as RiskLimits,
  };
}

const a = account("A");
const b = account("B", {}, ["token-b"]);
function pick(): RoutedAccount {
  const current = accountContext.getStore();
  if (!current) throw new Error("name an account");
  return current;
}

test("work that runs side by side reaches its own account", async () => {
  const broker = new RoutedBroker(pick);
  const positions = (of: RoutedAccount) =>
    accountContext.run(of, async () => {
      // Gives way to the other run, so that a single shared current account would be mixed up
      // here.
      await Promise.resolve();
      return [await broker.getPositions(), unwrapBroker(broker) === of.broker];
    });
  expect(await Promise.all([positions(a), positions(b)])).toEqual([
    [["A"], true],
    [["B"], true],
  ]);
});

test("without an account, operations fail with the reason and questions say no", async () => {
  const broker = new RoutedBroker(pick);
  expect([broker.ready, broker.condSupported(), broker.basketSupported()]).toEqual([false, false, false]);
  // Must resolve without an account, unlike the operation that follows.
  await broker.prime({ symbol: "EURUSD" });
  const outcome = broker.getAccount();
  await expect(outcome).rejects.toThrow("name an account");
  await expect(new GuardRouter(pick, () => [], true).status()).rejects.toThrow("name an account");
});

test("what a broker lacks is made up for", async () => {
  const limits = { magic: 5 };
  // This fake has no `prime`, `getQuotesMany`, `listBaskets`, `basketSupported` or
  // `getEaIdentity`, so the identity below is the very object of its trade limits.
  const broker = new RoutedBroker(() => account("C", { getTradeLimits: async () => limits as never }));
  await broker.prime({});
  expect(broker.basketSupported()).toBe(false);
  expect([await broker.getQuotesMany(["X"], true), await broker.listBaskets()]).toEqual([null, []]);
  expect(await broker.getEaIdentity()).toBe(limits);
});

test("a preview is confirmed on its own account, whoever confirms it", async () => {
  const guard = new GuardRouter(pick, () => [a, b], true);
  // Only B's guard holds the token, so the router has to look beyond the current account A.
  expect(await accountContext.run(a, () => guard.confirm("token-b"))).toBe("B");
  await expect(accountContext.run(a, () => guard.confirm("gone"))).rejects.toThrow(
    "unknown or already used confirm token; run the preview again",
  );
});

test("the mode changes for every account", () => {
  const guard = new GuardRouter(pick, () => [a, b], true);
  // Read outside any run: the mode can be told without an account.
  expect(guard.mode).toBe("DRY_RUN");
  guard.setDryRun(false);
  expect(guard.mode).toBe("LIVE");
  for (const known of [a, b]) expect(known.guard.setDryRun).toHaveBeenCalledWith(false);
});

test("routed limits show the current values and can't be changed", () => {
  const limits = routedLimits(pick, () => ({ max_lot_per_order: 9 }) as RiskLimits);
  // No account can be picked here, so the fallback of 9 is shown; within the run below it gives
  // way to A's own limits.
  expect({ ...limits }).toEqual({ max_lot_per_order: 9 });
  accountContext.run(a, () => {
    // Changed after the routed limits were made, so a copy taken then would still say 1.
    a.limits.max_lot_per_order = 2;
    expect(limits.max_lot_per_order).toBe(2);
    expect("allowed_symbols" in limits).toBe(true);
    expect(JSON.parse(JSON.stringify(limits))).toEqual(a.limits);
    expect(() => Object.assign(limits, { max_lot_per_order: 50 })).toThrow(TypeError);
  });
});
