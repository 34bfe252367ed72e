/*
 * Checks that withQuickChoicesOf keeps the quick choices of two accounts apart, and what becomes
 * of choices made before any account was active. The first test feeds each result into the next
 * call, because the settings themselves carry the choices of the inactive account in
 * quickElsewhere. toMatchObject compares only the keys that an expectation names.
 */
import { expect, test } from "vitest";
import { withQuickChoicesOf } from "./quick-choices.ts";
import { type AppSettings, schema } from "./schema.ts";

const BUDI = "Demo:1";
const SARI = "Demo:2";
const BEAST = { quickBeast: true, beastSeen: true, oneClick: false };
const SLIP = { quickBeast: false, beastSeen: true, oneClick: false };
const ONE_CLICK = { quickBeast: false, beastSeen: true, oneClick: true, instantClose: true };
/**
 * quickBeast is true even where ONE_CLICK came before, which has it false: unasked takes oneClick
 * || quickBeast, so true || false gives true, while the rest falls back to false.
 */
const ASKS = { quickBeast: true, beastSeen: false, oneClick: false, instantClose: false, instantCloseEvery: false };

const settings = (chosen: Partial<AppSettings>) => ({ ...schema.parse({}), ...chosen });

test("what sends or closes without a question holds only on the account on which it was chosen", () => {
  const budi = withQuickChoicesOf(BUDI, settings(SLIP), 1);
  const armed = { ...budi, ...BEAST, instantCloseEvery: true };
  const sari = withQuickChoicesOf(SARI, armed, 2);
  expect(sari).toMatchObject({ ...ASKS, quickAccount: SARI });
  const back = withQuickChoicesOf(BUDI, { ...sari, ...SLIP }, 2);
  expect(back).toMatchObject({ ...BEAST, instantCloseEvery: true, quickAccount: BUDI });
  expect(withQuickChoicesOf(SARI, back, 2)).toMatchObject({ ...SLIP, instantCloseEvery: false });
});

test.each([
  ["the only account's", ONE_CLICK, 1, ONE_CLICK],
  ["nobody's where several accounts are known", ONE_CLICK, 2, ASKS],
  ["everybody's if it is the slip", SLIP, 2, { quickBeast: false, oneClick: false }],
])("what was chosen before accounts had choices of their own is %s", (_, chosen, known, expected) => {
  expect(withQuickChoicesOf(BUDI, settings(chosen), known)).toMatchObject(expected);
});
