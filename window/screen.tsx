import { type ComponentType, useEffect, useState } from "react";
import { SCREENS, type ScreenRoute } from "./routes.ts";

const loaded = new Map<ScreenRoute, ComponentType>();

export async function loadScreen(route: ScreenRoute): Promise<void> {
  const screen = loaded.get(route) ?? (await SCREENS[route]?.());
  if (screen) loaded.set(route, screen);
}

/**
 * The screen of a route. Not React's own lazy loading, which holds a screen back for 300 ms after a blank; its code is
 * on this computer and is here within a few.
 */
export function Screen({ route }: { route: ScreenRoute }) {
  const [outcome, setOutcome] = useState<{ error?: unknown }>();
  const View = loaded.get(route);
  useEffect(() => {
    if (loaded.has(route)) return;
    loadScreen(route).then(
      () => setOutcome({}),
      (error: unknown) => setOutcome({ error }),
    );
  }, [route]);
  if (!View && outcome?.error) throw outcome.error;
  return View ? <View /> : null;
}
