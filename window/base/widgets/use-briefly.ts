import { useEffect, useState } from "react";

/** A text that goes by itself after `ms`. Shown again, also as the same text, it stays that long anew. */
export function useBriefly(ms: number): [shown: string | undefined, show: (text: string | undefined) => void] {
  const [last, setLast] = useState<{ text: string | undefined }>();
  useEffect(() => {
    if (!last) return;
    const timer = setTimeout(() => setLast(undefined), ms);
    return () => clearTimeout(timer);
  }, [last, ms]);
  return [last?.text, (text) => setLast({ text })];
}
