import { beforeEach, expect, test, vi } from "vitest";
import { callTool } from "../../base/data/call-tool.ts";
import { fakeStorage } from "../../base/state/testing.ts";
import { patchAlert, priceAlerts, removeAlert, returnAlert } from "../store.ts";
import { alertWith } from "../testing.ts";
import { noteCopy, settleCopies } from "./copies.ts";

vi.mock("../../base/data/call-tool.ts", () => ({ callTool: vi.fn() }));

const OTHER = { id: 9, kind: "price_above", symbol: "EURUSD", threshold: 1.5, state: "active" };
let kept: (typeof OTHER)[];
let isAway: boolean;

/** An expert that numbers its alerts as they come. */
function expertAnswers(name: string, { which, value, ...fields }: Record<string, unknown>) {
  if (isAway) return { ok: false, error: "away" };
  if (name === "get_symbol_info") return { ok: true, data: { bid: 1 } };
  if (name === "list_alerts") return { ok: true, data: kept };
  if (name === "delete_alert") kept = kept.filter(({ id }) => id !== which);
  if (name !== "set_alert") return { ok: true, data: {} };
  const { kind, symbol } = fields as typeof OTHER;
  const set = { id: kept.at(-1)!.id + 1, kind, symbol, threshold: Number(value), state: "active" };
  kept.push(set);
  return { ok: true, data: set };
}

beforeEach(() => {
  vi.stubGlobal("reportError", vi.fn());
  fakeStorage();
  isAway = false;
  const copy = { ...OTHER, id: 10, threshold: 1.1 };
  kept = [OTHER, copy];
  vi.mocked(callTool).mockImplementation(async (name, args) => expertAnswers(name, { ...args }) as never);
  priceAlerts.set([alertWith({ account: "mine" })]);
  noteCopy("a", { account: "mine", symbol: "EURUSD" }, 1.1, copy as never);
});

async function keeps(...levels: string[]) {
  await settleCopies("mine");
  expect(kept.map(({ kind, threshold }) => `${kind} ${threshold}`)).toEqual(["price_above 1.5", ...levels]);
}

test("an expert's copy goes where its alert goes", async () => {
  await keeps("price_above 1.1");
  await patchAlert("a", { price: 0.9 });
  await keeps("price_below 0.9");
  await patchAlert("a", { state: "paused" });
  await keeps();
  await patchAlert("a", { state: "active" });
  await keeps("price_below 0.9");
  const [alert] = priceAlerts.get();
  await removeAlert("a");
  await keeps();
  await returnAlert(alert);
  await keeps("price_below 0.9");
});

test("a copy is changed once its terminal is back, and another alert that has its number now is left", async () => {
  isAway = true;
  await removeAlert("a");
  await keeps("price_above 1.1");
  isAway = false;
  kept[1] = { ...kept[1], threshold: 1.3 };
  await keeps("price_above 1.3");
});

test("the copy of an alert that has fired is left to ring", async () => {
  await patchAlert("a", { state: "fired" });
  await keeps("price_above 1.1");
  await removeAlert("a");
  await keeps("price_above 1.1");
});
