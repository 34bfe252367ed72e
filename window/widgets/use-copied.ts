import { useEffect, useState } from "react";
import { windowApi } from "../api.ts";

const COPIED_MS = 2500;

/** Puts texts on the clipboard. `copied` is the last one that got there, for as long as its button should say so. */
export function useCopied(): { copied: string | undefined; copy(text: string): void } {
  const [last, setLast] = useState<{ text: string }>();
  useEffect(() => {
    if (!last) return;
    const timer = setTimeout(() => setLast(undefined), COPIED_MS);
    return () => clearTimeout(timer);
  }, [last]);
  const copy = (text: string) =>
    void windowApi.copyText(text).then(
      () => setLast({ text }),
      () => setLast(undefined),
    );
  return { copied: last?.text, copy };
}
