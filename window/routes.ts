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

export type LoadView = () => Promise<ComponentType>;

/**
 * The screens that exist, in no order but for the first, which is shown when the hash names none. Their code is read
 * when they are first shown. The menu shows what stands here.
 */
export const SCREENS: Partial<Record<ScreenRoute, LoadView>> = {
  ringkasan: async () => (await import("./orders/overview.tsx")).OverviewScreen,
  pengaturan: async () => (await import("./settings/frame.tsx")).SettingsScreen,
};

/**
 * What the window leads to beside its screens: panels, and parts of the settings. Whatever opens one that doesn't stand
 * here isn't shown, so that nothing leads nowhere: `chat: async () => (await import(…)).ChatPanel`, `terminal: true`.
 */
export const PLACES: {
  chat?: LoadView;
  /** The AI terminal, inside the market screen. */
  terminal?: true;
  "pengaturan/ai"?: true;
  "pengaturan/app/mt5"?: true;
} = {};

export const hasPlace = (place: keyof typeof PLACES): boolean => Object.hasOwn(PLACES, place);

/** These don't belong to one account, and keep their state when the active account changes. */
const ABOVE_ACCOUNTS: ReadonlySet<ScreenRoute> = new Set(["analisa", "pengaturan", "bantuan", "semua-akun"]);
export const belongsToAccount = (route: ScreenRoute): boolean => !ABOVE_ACCOUNTS.has(route);

export const hasScreen = (route: string): route is ScreenRoute => Object.hasOwn(SCREENS, route);

export function routeFromHash(hash: string = location.hash): ScreenRoute {
  const segment = hash.replace(/^#\/?/, "").split("/")[0];
  return hasScreen(segment) ? segment : ((Object.keys(SCREENS)[0] as ScreenRoute | undefined) ?? "ringkasan");
}
