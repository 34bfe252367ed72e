import type { AskedSize } from "../../shared/asked-size.ts";
import type { FindingSize, WatchConfig, WatchSizing } from "../../shared/watch.ts";
import { NOISE, round } from "../analysis/round.ts";
import { fixed, floorToStep, stepDecimals } from "../risk/volume.ts";
import { ct } from "../text/ct.ts";

/** Money is in the account's currency. */
export interface SizingInput {
  sizing: WatchSizing;
  equity: number;
  /** What one lot loses at the stop. */
  lossPerLot: number;
  /** The symbol's lots. */
  step: number;
  min: number;
  max: number;
  lotLimit: number;
  moneyCap?: number;
}

type Sized = { lot: number } & Pick<FindingSize, "wanted" | "cut" | "limit">;

const UNCUT = { cut: null, limit: null };
const below = (a: number, b: number) => a < b - NOISE;

export function sizeLot(input: SizingInput): Sized | { problem: string } {
  const { sizing, equity, lossPerLot, step, min, moneyCap = Infinity } = input;
  const top = Math.min(input.lotLimit, input.max);
  const limitBelowLeast = () =>
    ct("Batas lot akun ({max}) di bawah lot terkecil simbol ini ({min}).", { max: top, min });
  if (sizing.mode === "lot") {
    const wanted = sizing.lot;
    const lot = floorToStep(Math.min(wanted, top), step);
    if (below(lot, min)) {
      if (!below(wanted, min) && below(top, min)) return { problem: limitBelowLeast() };
      return { problem: ct("Lot {lot} di bawah lot terkecil simbol ini ({min}).", { lot: wanted, min }) };
    }
    return below(top, wanted) ? { lot, wanted, cut: "lot_limit", limit: top } : { lot, wanted, ...UNCUT };
  }

  if (!(Number.isFinite(lossPerLot) && lossPerLot > 0)) {
    return { problem: ct("Broker belum memberi nilai per poin simbol ini, jadi lot tidak bisa dihitung.") };
  }
  const asked = (equity * sizing.percent) / 100;
  const wanted = floorToStep(asked / lossPerLot, step);
  const byMoney = floorToStep(Math.min(asked, moneyCap) / lossPerLot, step);
  const lot = Math.min(byMoney, floorToStep(top, step));
  if (below(lot, min)) {
    if (!below(top, min)) return { lot: fixed(min, stepDecimals(step)), wanted, cut: "min_lot", limit: min };
    return { problem: limitBelowLeast() };
  }
  if (below(lot, byMoney)) return { lot, wanted, cut: "lot_limit", limit: top };
  return below(lot, wanted) ? { lot, wanted, cut: "money_limit", limit: moneyCap } : { lot, wanted, ...UNCUT };
}

/** Why the lot is not what the rule asked for; empty when it is. */
export function sizeNote({ cut, ...sized }: Sized, sizing: WatchSizing, realPercent: number): string {
  if (!cut) return "";
  const [wanted, max] = [round(sized.wanted), round(sized.limit ?? 0)];
  if (sizing.mode === "lot") return ct("Lot dipotong dari {wanted} karena batas lot akun {max}.", { wanted, max });
  const p = round(sizing.percent);
  if (cut === "lot_limit") {
    return ct("Risiko {p}% meminta {wanted} lot; dipotong batas lot akun {max}.", { p, wanted, max });
  }
  if (cut === "money_limit") {
    return ct("Risiko {p}% meminta {wanted} lot; dipotong batas risiko per order.", { p, wanted });
  }
  const real = round(realPercent);
  return ct("Dipakai lot terkecil simbol; risiko sebenarnya {real}% dari ekuitas, bukan {p}%.", { real, p });
}

/** Beyond so many times the chosen risk, nobody has agreed to it by choosing that. */
const MUCH_MORE = 2;

/** Why its user is asked before an order that risks much more than they chose, as the smallest lot may on a small account. */
export function muchMoreRisk(sizing: WatchSizing, realPercent: number): string | undefined {
  if (sizing.mode === "lot" || realPercent <= sizing.percent * MUCH_MORE + NOISE) return undefined;
  return ct(
    "Pantauan ini bertanya dulu, karena dengan lot terkecil simbol pun risikonya {real}% dari ekuitas, bukan {p}%.",
    { real: round(realPercent), p: round(sizing.percent) },
  );
}

/**
 * Why its user is asked before an order that may be larger than their words want it: only the form sets the size. Without a
 * stop no risk in percent is kept.
 */
export function maybeLarger(
  { sizing, exits }: Pick<WatchConfig, "sizing" | "exits">,
  asked: AskedSize | undefined,
  lot: number,
  realPercent: number,
): string | undefined {
  if (!asked) return undefined;
  const { percent = Infinity, lot: most = Infinity, isVague } = asked;
  const risked = sizing.mode === "risk" && !asked.asksAbove ? sizing.percent : realPercent;
  const isKept = percent === Infinity || (exits === "ai" && !below(percent, risked));
  if (!isVague && isKept && !below(most, lot)) return undefined;
  return ct(
    'Pantauan ini bertanya dulu, karena {lot} lot bisa lebih besar dari yang Anda tulis di "Yang dicari", koreksi, atau preferensi. Ukurannya hanya diatur di "Ukuran tiap entry".',
    { lot: round(lot) },
  );
}
