/*
 * Judges a lot against the symbol's volume rules and the user's own cap, and works out an allowed
 * lot to put in its place. The two are separate: lotProblem only explains, while mendedLot returns
 * new text for the field and knows nothing of the cap.
 */
import { NOISE } from "../../../core/analysis/round.ts";
import { fixed, floorToStep, stepDecimals } from "../../../core/risk/volume.ts";
import { t } from "../../../shared/i18n/t.ts";
import { decimalsOf, formatNumber, lotText } from "../../base/format.ts";
import { lotDigits, type VolumeRules } from "../../base/typed-lot.ts";
import { unreadableFigure } from "../../base/typed-price.ts";

/**
 * Allowed distance from a whole number of steps, as division isn't exact: 0.07 / 0.01 gives
 * 7.000000000000001.
 */
const STEP_TOLERANCE = 1e-6;
const USUAL_STEP = 0.01;

/** What an empty field stands for. */
export const leastLotText = (rules: VolumeRules | undefined): string =>
  String(Math.max(USUAL_STEP, rules?.volume_min ?? 0));

interface LotProblem {
  text: string;
  /** The symbol allows the lot, but the user's own limit doesn't. */
  overCap?: true;
}

/**
 * The first problem found is the one told, and the cap comes last, so `overCap` implies that the
 * symbol would take the lot.
 */
export function lotProblem(lot: number, rules: VolumeRules | undefined, cap?: number): LotProblem | undefined {
  if (Number.isNaN(lot)) return { text: unreadableFigure() };
  if (!(lot > 0 && Number.isFinite(lot))) return { text: t("Isi lot dengan angka di atas 0.") };
  // Without rules the cap isn't checked either.
  if (!rules) return undefined;
  const { volume_min: least, volume_max: most, volume_step: step } = rules;
  if (lot < least - NOISE) return { text: t("Lot paling kecil untuk simbol ini {lot}.", { lot: lotText(least) }) };
  if (lot > most + NOISE) return { text: t("Lot paling besar untuk simbol ini {lot}.", { lot: lotText(most) }) };
  // For 0.055 at a step of 0.01 the quotient is 5.5, half a step from a whole one, so it is
  // refused.
  if (step > 0 && Math.abs(lot / step - Math.round(lot / step)) > STEP_TOLERANCE) {
    return { text: t("Lot harus kelipatan {step}.", { step: lotText(step) }) };
  }
  if (cap === undefined || lot <= cap + NOISE) return undefined;
  return { text: t("Melebihi batas {lot} lot per order di Pengaturan.", { lot: lotText(cap) }), overCap: true };
}

/**
 * As many decimals as the number needs: 100, not 100,00.
 */
const shortest = (value: number) => formatNumber(value, decimalsOf(value));

/** The nearest lot at or below the typed one that the symbol allows; `said` tells of it when it is another number. */
export function mendedLot(typed: number, rules: VolumeRules): { text: string; said?: string } {
  const { volume_min: least, volume_max: most } = rules;
  const step = rules.volume_step > 0 ? rules.volume_step : USUAL_STEP;
  // Rounds down first, then holds to the limits: 0.055 becomes 0.05 and 150 becomes 100, while
  // 0.01 is raised to a least lot of 0.02.
  const mended = fixed(Math.min(most, Math.max(least, floorToStep(typed, step))), stepDecimals(step));
  // The same number needs no message, only its tidy form: "1.00" becomes "1".
  if (Math.abs(typed - mended) <= NOISE) return { text: lotDigits(mended) };
  const why =
    typed > most
      ? "Lot diubah ke {lot}, lot paling besar untuk simbol ini."
      : typed >= least
        ? "Lot diubah ke {lot}: harus kelipatan {step}."
        : "Lot diubah ke {lot}, lot paling kecil untuk simbol ini.";
  return { text: lotDigits(mended), said: t(why, { lot: shortest(mended), step: shortest(step) }) };
}
