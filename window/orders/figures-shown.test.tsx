import type { ReactElement } from "react";
import { renderToStaticMarkup } from "react-dom/server";
import { expect, test, vi } from "vitest";
import { UsdNote } from "../account/figures.tsx";
import { EventRow } from "./event-row.tsx";

vi.mock("../base/app-context.ts", () => ({ useApp: () => ({ currency: "USC" }), useAccount: () => ({}) }));

const textOf = (element: ReactElement) => renderToStaticMarkup(element).replace(/<[^>]*>/g, "");

test.each([
  [1200, false, "≈ 12,00 USD"],
  [1200, true, "≈ +12,00 USD"],
  [-1200, false, "≈ −12,00 USD"],
  [-0.1, true, "≈ 0,00 USD"],
])("%d cents in dollars (signed: %s) are %s", (value, signed, shown) => {
  expect(textOf(<UsdNote value={value} signed={signed} />)).toBe(shown);
});

test("a lot below 0.01 keeps its decimals", () => {
  const data = { entry: "IN", type: "BUY", volume: 0.004, symbol: "BTCUSD", price: 65_000 };
  const event = {
    id: 1,
    kind: "deal",
    received_at: "2024-06-03T07:00:00.000Z",
    source: "push",
    account: null,
    data,
  } as const;
  expect(textOf(<EventRow event={event} clockOffset={0} />)).toContain("0,004 BTCUSD");
});
