import { useEffect, useEffectEvent } from "react";

/** For what is open across the chart's SVG and the page, and so has no one element: `inside` is a selector of its parts. */
export function usePressOutside(inside: string, onPress: () => void, listening: boolean): void {
  const press = useEffectEvent(({ target }: PointerEvent) => {
    if (!(target instanceof Element && target.closest(inside))) onPress();
  });
  useEffect(() => {
    if (!listening) return;
    addEventListener("pointerdown", press, true);
    return () => removeEventListener("pointerdown", press, true);
  }, [listening]);
}
