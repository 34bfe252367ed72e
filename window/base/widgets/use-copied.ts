import { windowApi } from "../api.ts";
import { useBriefly } from "./use-briefly.ts";

const COPIED_MS = 2500;

/** Puts texts on the clipboard. `copied` is the last one that got there, for as long as its button should say so. */
export function useCopied(): { copied: string | undefined; copy(text: string): void } {
  const [copied, show] = useBriefly(COPIED_MS);
  const copy = (text: string) =>
    void windowApi.copyText(text).then(
      () => show(text),
      () => show(undefined),
    );
  return { copied, copy };
}
