import { expect, test } from "vitest";
import { preferenceKey } from "./preference-key.ts";

const NEWS = "Jangan buka order saat berita besar, kecuali saya minta";
const KEY = "jangan-buka-order-saat-berita";
const x = (count: number) => "x".repeat(count);

test.each([
  [NEWS, [], KEY],
  [NEWS, [KEY, `${KEY}-2`], `${KEY}-3`],
  ["  Tanpa SL/TP!", [], "tanpa-sl-tp"],
  ["?!…", ["preferensi"], "preferensi-2"],
  // Different texts whose names are the same once they are cut.
  [`${x(70)} satu`, [], x(60)],
  [`${x(70)} dua`, [x(60)], `${x(58)}-2`],
  [`${x(70)} tiga`, [x(60), `${x(58)}-2`], `${x(58)}-3`],
  // The store drops a dash at the end, which would make it the name that is taken.
  [`${x(59)} lagi`, [x(59)], `${x(58)}-2`],
  [`${x(57)} ab`, [`${x(57)}-ab`], `${x(57)}-2`],
])("the name of %s beside %j", (text, taken, key) => {
  expect(preferenceKey(text, taken)).toBe(key);
});
