import { afterEach, expect, test } from "vitest";
import { leftRailGroups } from "./frame/menu.ts";
import { routeFromHash, SCREENS } from "./routes.ts";

const built = { ...SCREENS };
afterEach(() => {
  for (const route of Object.keys(SCREENS)) delete SCREENS[route as keyof typeof SCREENS];
  Object.assign(SCREENS, built);
});

test("only screens that exist are shown and listed; anything else leads to the first", () => {
  for (const route of Object.keys(SCREENS)) delete SCREENS[route as keyof typeof SCREENS];
  const screen = async () => () => null;
  Object.assign(SCREENS, { pasar: screen, pengaturan: screen, tim: screen });
  const hashes = ["#/pengaturan/akun", "#pengaturan", "#/jurnal", "#/toString", ""];
  expect(hashes.map((hash) => routeFromHash(hash))).toEqual(["pengaturan", "pengaturan", "pasar", "pasar", "pasar"]);
  expect(leftRailGroups().map((group) => group.map(({ route }) => route))).toEqual([["pasar"]]);
});
