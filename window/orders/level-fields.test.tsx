/*
 * Renders the level fields to static markup and reads from the input tags which field is disabled
 * and which is marked for the focus, with and without a limit price.
 */
import { renderToStaticMarkup } from "react-dom/server";
import { expect, test } from "vitest";
import { LevelFields, useLevelTyping } from "./level-fields.tsx";

/**
 * The typing comes from a hook, which needs a component to run in.
 */
function Fields({ limitPrice }: { limitPrice?: number | null }) {
  const typing = useLevelTyping({ price: 4860, sl: 4806, tp: 0 }, 2, { typed: {}, onType() {} });
  return <LevelFields {...{ typing, limitPrice }} focus="price" placeholder="" />;
}

test.each([
  ["a limit order", undefined, [], "price"],
  ["a stop-limit order", 4850, ["price"], "sl"],
  ["a stop-limit order whose second price isn't known", null, ["price"], "sl"],
])("the price of %s can be typed over only where the broker moves it", (_, limitPrice, fixed, first) => {
  const inputs = renderToStaticMarkup(<Fields limitPrice={limitPrice} />).match(/<input[^>]*>/g) ?? [];
  // Gives the names of the inputs that carry the attribute, in the order of the fields.
  const named = (attribute: string) =>
    inputs.filter((input) => input.includes(attribute)).map((input) => /name="(\w+)"/.exec(input)?.[1]);
  expect(named("disabled")).toEqual(fixed);
  expect(named("data-autofocus")).toEqual([first]);
});
