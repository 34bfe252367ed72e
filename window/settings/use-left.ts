import { useEffect, useState } from "react";
import { useAccountKey } from "../base/state/account-key.ts";

/** Whoever types nothing for this long may have left, and somebody else may go on. */
const PAUSE_MS = 2 * 60_000;

/**
 * Whether what is unsaved in a form was begun before its user came to it: at an earlier look, while another account was
 * active, or before a long pause. They may know nothing of it then.
 */
export function useLeft(typed: unknown, isUnsaved: boolean): boolean {
  const account = useAccountKey();
  const [isLeft, setLeft] = useState(isUnsaved);
  // biome-ignore lint/correctness/useExhaustiveDependencies: what is there as the account changes
  useEffect(() => setLeft(isUnsaved), [account]);
  // biome-ignore lint/correctness/useExhaustiveDependencies: the pause begins anew with what is typed
  useEffect(() => {
    if (!isUnsaved) return setLeft(false);
    const pause = setTimeout(() => setLeft(true), PAUSE_MS);
    return () => clearTimeout(pause);
  }, [isUnsaved, typed]);
  return isLeft;
}
