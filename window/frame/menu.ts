import type { Phrase } from "../../shared/i18n/t.ts";
import { hasScreen, type ScreenRoute } from "../routes.ts";

interface MenuEntry {
  route: ScreenRoute;
  label: Phrase | "Order" | "Alert" | "Report";
}

export const MAIN_MENU_GROUPS: readonly (readonly MenuEntry[])[] = [
  [
    { route: "ringkasan", label: "Ringkasan" },
    { route: "pasar", label: "Pasar" },
    { route: "kalender", label: "Kalender ekonomi" },
    { route: "analisa", label: "Analisa pengguna ZUV" },
  ],
  [
    { route: "order", label: "Order" },
    { route: "alert", label: "Alert" },
    { route: "otomasi", label: "Otomasi" },
    { route: "tim", label: "Tim Trading AI" },
  ],
  [
    { route: "jurnal", label: "Jurnal" },
    { route: "report", label: "Report" },
    { route: "analytic", label: "Analytic" },
  ],
];

const ON_THE_RIGHT: ReadonlySet<ScreenRoute> = new Set(["otomasi", "tim"]);
export const RIGHT_RAIL_LINKS = MAIN_MENU_GROUPS.flat().filter(({ route }) => ON_THE_RIGHT.has(route));

/** What the left rail lists: the screens that exist, without those on the right. */
export const leftRailGroups = (): MenuEntry[][] =>
  MAIN_MENU_GROUPS.map((group) => group.filter(({ route }) => hasScreen(route) && !ON_THE_RIGHT.has(route))).filter(
    (group) => group.length > 0,
  );
