/*
 * Checks the registered screens through the route and menu lookups; importing `screens.ts` for its
 * side effect fills both.
 */
import { expect, test } from "vitest";
import { routeFromHash } from "../base/routes.ts";
import { leftRailGroups, type MenuEntry, menuAt } from "./frame/menu.ts";
import "./screens.ts";

const routes = (entries: MenuEntry[]) => entries.map(({ route }) => route).join(" ");

test("a hash that names no screen leads to the overview", () => {
  expect(["#/pengaturan/akun", "#pengaturan"].map(routeFromHash)).toEqual(["pengaturan", "pengaturan"]);
  // `toString` is here because plain objects inherit it: it must not pass for a registered screen.
  expect(["#/lain", "#/toString", ""].map(routeFromHash)).toEqual(Array(3).fill("ringkasan"));
});

test("the whole menu, group by group", () => {
  // The entry "semua-akun" has a route but no menu place, so it is in none of these groups.
  expect([...leftRailGroups(), menuAt("foot"), menuAt("right")].map(routes)).toEqual([
    "ringkasan pasar kalender analisa",
    "order alert",
    "jurnal report analytic",
    "bantuan pengaturan",
    "otomasi tim",
  ]);
});
