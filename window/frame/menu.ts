/*
 * Turns the screen table into menu entries: a screen's own menu fields plus its route, in the
 * table's key order.
 */
import { hasScreen, type MenuPlace, SCREENS, type Screen, type ScreenRoute } from "../routes.ts";

export type MenuEntry = NonNullable<Screen["menu"]> & { route: ScreenRoute };

/** The screens that exist and have this place. */
export const menuAt = (place: MenuPlace): MenuEntry[] =>
  Object.keys(SCREENS)
    .filter(hasScreen)
    .flatMap((route) => {
      const { menu } = SCREENS[route];
      return menu?.place === place ? [{ ...menu, route }] : [];
    });

/**
 * The order of the groups is fixed here; a place without entries drops out, so no group is empty.
 */
export const leftRailGroups = (): MenuEntry[][] =>
  [menuAt("look"), menuAt("act"), menuAt("review")].filter((group) => group.length > 0);
