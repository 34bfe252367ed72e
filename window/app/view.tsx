import { type ComponentType, useEffect, useState } from "react";
import type { LoadView } from "../base/routes.ts";

const loaded = new Map<LoadView, ComponentType>();

export async function loadView(load: LoadView): Promise<void> {
  if (!loaded.has(load)) loaded.set(load, await load());
}

/**
 * A screen or a panel. Not React's own lazy loading, which holds a screen back for 300 ms after a blank; its code is on
 * this computer and is here within a few.
 */
export function View({ load }: { load: LoadView }) {
  const [outcome, setOutcome] = useState<{ error?: unknown }>();
  const Shown = loaded.get(load);
  useEffect(() => {
    if (loaded.has(load)) return;
    loadView(load).then(
      () => setOutcome({}),
      (error: unknown) => setOutcome({ error }),
    );
  }, [load]);
  if (!Shown && outcome?.error) throw outcome.error;
  return Shown ? <Shown /> : null;
}
