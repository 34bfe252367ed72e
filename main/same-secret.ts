import { timingSafeEqual } from "node:crypto";

/** Takes as long wherever they differ, so that nobody finds the secret out letter by letter. */
export function sameSecret(given: string, wanted: string): boolean {
  const [a, b] = [Buffer.from(given), Buffer.from(wanted)];
  return a.length === b.length && timingSafeEqual(a, b);
}
