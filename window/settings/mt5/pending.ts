/*
 * Compares the wished terminal settings with the current ones and puts the differences into words.
 * `pendingLines` doesn't compare anything itself, so it expects a patch that `pendingChanges` has
 * already reduced.
 */
import { t } from "../../../shared/i18n/t.ts";
import type { Mt5ConfigValues, Mt5Patch } from "../../../shared/mt5.ts";
import { formatNumber } from "../../base/format.ts";

/** The wishes that the terminal doesn't meet yet: only these need a restart. */
export function pendingChanges({ algo, keepOnSwitch, maxBars }: Mt5Patch, now: Mt5ConfigValues): Mt5Patch {
  // Spreading `false` or `undefined` adds no key, so a met or missing wish disappears. `algo`
  // counts only when wished on: a wish for off is never pending.
  return {
    ...(algo && !now.algo && { algo }),
    ...(keepOnSwitch !== undefined && keepOnSwitch !== now.keepOnSwitch && { keepOnSwitch }),
    ...(maxBars !== undefined && maxBars !== now.maxBars && { maxBars }),
  };
}

export const barsText = (bars: number | null): string => (bars === null ? "?" : formatNumber(bars, 0));

export function pendingLines({ algo, keepOnSwitch, maxBars }: Mt5Patch, now: Mt5ConfigValues): string[] {
  const lines: string[] = [];
  if (algo) lines.push(t("Algo Trading: dinyalakan"));
  // Compared with `true` and `false` separately, because undefined must give no line.
  if (keepOnSwitch === true) lines.push(t("Algo Trading tetap menyala saat ganti akun atau profil"));
  if (keepOnSwitch === false) lines.push(t("Algo Trading mati saat ganti akun atau profil"));
  if (maxBars !== undefined) {
    lines.push(
      t("Riwayat candle per chart: {from} menjadi {to}", { from: barsText(now.maxBars), to: barsText(maxBars) }),
    );
  }
  return lines;
}
