/*
 * Checks which screen a location's hash leads to, and which screens each menu lists and in what
 * order.
 */
import { expect, test } from "vitest";
import { leftRailGroups, type MenuEntry, menuAt } from "./frame/menu.ts";
import { routeFromHash, SCREENS } from "./routes.ts";
import "./screens.ts";

function only(exists: (route: string) => boolean): void {
  for (const [route, screen] of Object.entries(SCREENS))
    screen.load = exists(route) ? async () => () => null : undefined;
}
/**
 * One string per menu shows both its entries and their order.
 */
const routes = (entries: MenuEntry[]) => entries.map(({ route }) => route).join(" ");

test("only screens that exist are shown and listed; anything else leads to the overview", () => {
  only((route) => ["ringkasan", "pengaturan", "tim"].includes(route));
  // The slash after the hash sign may be missing, and what follows the first segment is ignored.
  expect(["#/pengaturan/akun", "#pengaturan"].map(routeFromHash)).toEqual(["pengaturan", "pengaturan"]);
  // `toString` exists on every plain object, so it falls back to the overview only if routes are
  // looked up as own properties.
  expect(["#/jurnal", "#/toString", ""].map(routeFromHash)).toEqual(Array(3).fill("ringkasan"));
  expect(leftRailGroups().map(routes)).toEqual(["ringkasan"]);
});

test("the whole menu, group by group", () => {
  only(() => true);
  expect([...leftRailGroups(), menuAt("foot"), menuAt("right")].map(routes)).toEqual([
    "ringkasan pasar kalender analisa",
    "order alert",
    "jurnal report analytic",
    "bantuan pengaturan",
    "otomasi tim",
  ]);
});
