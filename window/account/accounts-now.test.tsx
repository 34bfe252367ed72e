/*
 * Renders the hook's result to static markup, with the polled summaries replaced by fixed rows.
 */
import { renderToStaticMarkup } from "react-dom/server";
import { expect, test, vi } from "vitest";
import type { AccountView } from "../../shared/status.ts";
import { useAccountsNow } from "./accounts-now.ts";

const rows = ["A", "B"].map((account) => ({ account, result: { equity: 4000, usd_per_unit: 1 } }));
// Vitest lifts this mock above the imports; `rows` is read only when the hook runs, by which time
// it is set. B has a row too, which its being offline must override.
vi.mock("../base/data/use-tool.ts", () => ({ useToolForAll: () => ({ data: { accounts: rows } }) }));

const LIST = [
  { key: "A", online: true, last: { equity: 5000 } },
  { key: "B", online: false, last: { equity: 6000 } },
  { key: "C", online: true, last: null },
] as AccountView[];
const Equities = () =>
  useAccountsNow(LIST)
    .map(({ last }) => last?.equity ?? "–")
    .join(" ");

test("a connected account shows its equity of now, another its last one", () => {
  expect(renderToStaticMarkup(<Equities />)).toBe("4000 6000 –");
});
