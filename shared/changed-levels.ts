import { t } from "./i18n/t.ts";
import { recordOf } from "./is-record.ts";
import { number } from "./refusals/wording.ts";

const LEVELS = { price: "Harga", sl: "SL", tp: "TP" } as const;

/** What a change did to an entry; a level is 0 where there was none, or is none any more. */
export type ChangedLevels = { [Level in keyof typeof LEVELS]?: { from: number; to: number } };

/** In the user's words. Read from stored rows too, of which the older ones don't tell. `priceText`: where its digits are known. */
export function changedText(changed: unknown, priceText = number): string {
  const levels = recordOf(changed);
  const texts = Object.entries(LEVELS).flatMap(([level, name]) => {
    const { from, to } = recordOf(levels[level]);
    if (typeof from !== "number" || typeof to !== "number") return [];
    const figures = { from: priceText(from), to: priceText(to) };
    const text = !to
      ? t("{from} dihapus", figures)
      : from
        ? t("{from} menjadi {to}", figures)
        : t("{to}, sebelumnya tidak ada", figures);
    return `${name === "Harga" ? t(name) : name} ${text}`;
  });
  return texts.join(", ");
}
