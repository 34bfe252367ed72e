/*
 * Renders what `useOwnMoney` answers for an amount in dollars and compares the whole markup, with
 * "" where it has nothing to say.
 */
import { renderToStaticMarkup } from "react-dom/server";
import { expect, test, vi } from "vitest";
import { useOwnMoney } from "./own-money.tsx";

const YEN = { equity: 1_500_000, currency: "JPY", usd_per_unit: 1 / 150 };

// `useApp` has no active account to offer, so the yen figures count wherever a row passes no
// account of its own.
vi.mock("../base/app-context.ts", () => ({ useApp: () => ({}), useAccount: () => ({ data: YEN }) }));

const Beside = ({ usd, of }: { usd: number | undefined; of?: typeof YEN }) => useOwnMoney(of)(usd);

const TOO_MUCH = '<b class="warn">Lebih dari seluruh isi akun';

// 100 dollars at 1/150 make 15,000 JPY. The cent row keeps the yen rate, yet 15 dollars give 1,500
// USC. In dollars, 999 of 1,000 needs no note and 1,001 only the warning.
test.each([
  [100, undefined, "≈ 15.000,00 JPY"],
  [15_000, undefined, `≈ 2.250.000,00 JPY. ${TOO_MUCH} (1.500.000,00 JPY).</b>`],
  [Number.NaN, undefined, ""],
  [undefined, undefined, ""],
  [15, { ...YEN, equity: 1000, currency: "USC" }, `≈ 1.500,00 USC. ${TOO_MUCH} (1.000,00 USC).</b>`],
  [999, { ...YEN, equity: 1000, currency: "USD" }, ""],
  [1001, { ...YEN, equity: 1000, currency: "USD" }, `${TOO_MUCH} (1.000,00 USD).</b>`],
])("%s typed in dollars", (usd, of, text) => {
  expect(renderToStaticMarkup(<Beside usd={usd} of={of} />)).toBe(text);
});
