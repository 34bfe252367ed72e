import { useEffect, useState } from "react";
import type { PinView } from "../../shared/pin.ts";
import { userPause } from "../ai-control/guide/user-idle.ts";
import { usePinState } from "../pin/state.ts";

/**
 * The PIN's state as the open page goes by it. Once the PIN was given too long ago, whoever sits here may be somebody else,
 * and what it guards closes. But what is being typed is finished first: a field that loses the keyboard saves what it holds.
 */
export function usePagePin(): PinView | undefined {
  const pin = usePinState();
  const granted = pin?.granted ?? false;
  const [stays, setStays] = useState(false);
  useEffect(() => {
    if (granted) return setStays(true);
    let isOver = true;
    void userPause().then(() => isOver && setStays(false));
    return () => {
      isOver = false;
    };
  }, [granted]);
  return pin && { ...pin, granted: granted || stays };
}
