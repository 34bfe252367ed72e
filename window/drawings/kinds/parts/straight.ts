import { t } from "../../../../shared/i18n/t.ts";
import type { View } from "../kind.ts";
import { line, middle } from "./paths.ts";
import type { Picture } from "./picture.ts";

export const dragHint = (): string => t("Tarik di chart dari titik awal ke titik akhir (atau klik dua kali).");

/** The line through two points, from and to as far as `line` is told, with its text at their middle. */
export function straight({ at, geo, text }: View, from = 0, to = 1): Picture | null {
  const d = line(geo, at[0], at[1], from, to);
  if (!d) return null;
  const { x, y } = middle(at[0], at[1]);
  return { paths: [{ look: "line", d }], labels: text ? [{ x: x + 6, y: y - 6, text }] : [], grips: at };
}
