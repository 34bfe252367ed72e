import { useEffect } from "react";
import { windowApi } from "../base/api.ts";
import { holdPresses } from "../base/state/held-presses.ts";

/** Called by the root. While all accounts are on the screen, neither an AI's order nor a press is meant for the active one. */
export function useAllShown(shown: boolean): void {
  useEffect(() => {
    void windowApi.accountsAllShown(shown);
    // The account that was open before comes back under the hand, and nobody has just chosen it.
    return shown ? () => holdPresses("account") : undefined;
  }, [shown]);
}
