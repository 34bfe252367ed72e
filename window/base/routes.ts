import type { ComponentType } from "react";
import { z } from "zod";
import type { Phrase } from "../../shared/i18n/t.ts";
import { stored } from "./state/stored.ts";
import type { AiMark } from "./widgets/ai-marks.ts";
import type { IconName } from "./widgets/icons.tsx";

export type LoadView = () => Promise<ComponentType>;

/** A group of the left rail, the foot of that rail, or the right rail. */
export type MenuPlace = "look" | "act" | "review" | "foot" | "right";

export interface Screen {
  menu?: { place: MenuPlace; icon: IconName; label: Phrase | "Order" | "Alert" | "Report" };
  /** Reads its code, when it is first shown. */
  load: LoadView;
  /** Belongs to no account, and keeps its state when the active one changes. The others start anew. */
  aboveAccounts?: true;
  /** Takes the whole frame and scrolls by itself. */
  fills?: true;
  ownRightRail?: true;
  /** What an AI may do on it, where its parts don't say otherwise. Without one every part has to say it. */
  ai?: AiMark;
}

/** The first segment of the location's hash; what follows it is the screen's own. */
export type ScreenRoute =
  | "ringkasan"
  | "pasar"
  | "kalender"
  | "analisa"
  | "order"
  | "alert"
  | "otomasi"
  | "tim"
  | "jurnal"
  | "report"
  | "analytic"
  | "bantuan"
  | "pengaturan"
  | "semua-akun";

/** Filled by `screens.ts`, so that a screen can ask where it may lead without importing itself. */
export const SCREENS = {} as Record<ScreenRoute, Screen>;

export function addScreens(screens: Record<ScreenRoute, Screen>): void {
  Object.assign(SCREENS, screens);
}

export const isScreen = (route: string): route is ScreenRoute => Object.hasOwn(SCREENS, route);

export function routeFromHash(hash: string = location.hash): ScreenRoute {
  const segment = hash.replace(/^#\/?/, "").split("/")[0];
  return isScreen(segment) ? segment : "ringkasan";
}

/** The tab that a screen is to open on; it takes it when it appears, or at once while it is shown. */
export const askedTab = stored("zuv.auto.tab", z.string(), "", { session: true });
