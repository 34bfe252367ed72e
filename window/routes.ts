import type { ComponentType } from "react";

/** The first segment of the location's hash; what follows it is the screen's own. */
export type ScreenRoute =
  | "ringkasan"
  | "pasar"
  | "kalender"
  | "order"
  | "alert"
  | "otomasi"
  | "tim"
  | "jurnal"
  | "report"
  | "analytic"
  | "analisa"
  | "pengaturan"
  | "bantuan"
  | "semua-akun";

type LoadScreen = () => Promise<ComponentType>;

/**
 * The screens that exist, in no order but for the first, which is shown when the hash names none. Their code is read
 * when they are first shown. The menu shows what stands here.
 */
export const SCREENS: Partial<Record<ScreenRoute, LoadScreen>> = {
  ringkasan: async () => (await import("./orders/overview.tsx")).OverviewScreen,
  pengaturan: async () => (await import("./settings/frame.tsx")).SettingsScreen,
};

/** These don't belong to one account, and keep their state when the active account changes. */
const ABOVE_ACCOUNTS: ReadonlySet<ScreenRoute> = new Set(["analisa", "pengaturan", "bantuan", "semua-akun"]);
export const belongsToAccount = (route: ScreenRoute): boolean => !ABOVE_ACCOUNTS.has(route);

export const hasScreen = (route: string): route is ScreenRoute => Object.hasOwn(SCREENS, route);

export function routeFromHash(hash: string = location.hash): ScreenRoute {
  const segment = hash.replace(/^#\/?/, "").split("/")[0];
  return hasScreen(segment) ? segment : ((Object.keys(SCREENS)[0] as ScreenRoute | undefined) ?? "ringkasan");
}
