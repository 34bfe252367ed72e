/*
 * Derives the menu from SCREENS: menuAt picks the entries of one place, in the order of that
 * table, and leftRailGroups puts three places together.
 */
import { isScreen, type MenuPlace, SCREENS, type Screen, type ScreenRoute } from "../../base/routes.ts";

export type MenuEntry = NonNullable<Screen["menu"]> & { route: ScreenRoute };

/** The screens that have this place. */
export const menuAt = (place: MenuPlace): MenuEntry[] =>
  Object.keys(SCREENS)
    .filter(isScreen)
    .flatMap((route) => {
      const { menu } = SCREENS[route];
      return menu?.place === place ? [{ ...menu, route }] : [];
    });

/**
 * MainRail takes the key of a group from its first entry, so each of these places needs at least
 * one screen.
 */
export const leftRailGroups = (): MenuEntry[][] => [menuAt("look"), menuAt("act"), menuAt("review")];
