import { type PointerEvent, useRef } from "react";
import { capture } from "./pointer.ts";

type Move = (event: PointerEvent) => void;

/** The handlers of a handle that is dragged. `begin` is called at the press, and answers what each move does. */
export function useHeld(begin: (press: PointerEvent) => Move) {
  const held = useRef<Move | null>(null);
  const letGo = () => {
    held.current = null;
  };
  return {
    onPointerDown(event: PointerEvent) {
      if (event.button !== 0) return;
      event.stopPropagation();
      capture(event);
      held.current = begin(event);
    },
    onPointerMove(event: PointerEvent) {
      if (event.buttons === 0) letGo();
      held.current?.(event);
    },
    onPointerUp: letGo,
    onPointerCancel: letGo,
  };
}
