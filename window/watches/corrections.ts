/*
 * Holds the ready-made reasons for correcting a watch, and the length checks for the correction's
 * text. Chosen reason keys go through `ruleOf`, which turns them into one translated text; typed
 * text is judged by `isCorrection`. The field and the checks share one upper limit, so they can't
 * disagree about it.
 */
import { type Phrase, t } from "../../shared/i18n/t.ts";
import { MAX_CORRECTION_CHARS } from "../../shared/watch.ts";
import { tooLong } from "../base/widgets/limited-text.tsx";

const MIN_CORRECTION_CHARS = 5;

/**
 * The order here is also the order of the joined rules, since `ruleOf` filters this list and not
 * the chosen keys. A repeated key therefore adds its rule once, and an unknown key adds nothing.
 */
export const CORRECTION_REASONS: readonly { key: string; label: Phrase; rule: Phrase }[] = [
  {
    key: "trend",
    label: "Melawan tren besar",
    rule: "Jangan entry melawan arah D1 dan H4, walaupun timeframe kecil sudah berbalik.",
  },
  {
    key: "early",
    label: "Entry terlalu cepat",
    rule: "Tunggu satu candle menutup di dalam zona dan menolaknya sebelum memasang order.",
  },
  {
    key: "stop",
    label: "Stop terlalu sempit",
    rule: "Letakkan stop loss di luar swing terakhir ditambah satu ATR timeframe utama, jangan tepat di tepinya.",
  },
  {
    key: "target",
    label: "Target terlalu jauh",
    rule: "Pakai level lawan terdekat sebagai take profit; lewati entry bila hasilnya di bawah 1 : 1,5.",
  },
  {
    key: "time",
    label: "Waktunya salah",
    rule: "Jangan entry baru 30 menit sebelum dan sesudah berita berdampak tinggi.",
  },
];

/** The rules of the chosen reasons, in the order of their buttons. */
export const ruleOf = (keys: readonly string[]): string =>
  CORRECTION_REASONS.filter(({ key }) => keys.includes(key))
    .map(({ rule }) => t(rule))
    .join(" ");

export const isTooLong = (text: string): boolean => tooLong(text, MAX_CORRECTION_CHARS) !== undefined;
/**
 * The minimum counts trimmed text, the maximum the text as typed: "  buy  " has 3 characters and
 * fails.
 */
export const isCorrection = (text: string): boolean => text.trim().length >= MIN_CORRECTION_CHARS && !isTooLong(text);

/** The properties of a field in which a correction is written. */
export const correctionField = () => ({
  rows: 2,
  most: MAX_CORRECTION_CHARS,
  placeholder: t("Tulis dengan kata-kata Anda sendiri, misalnya: jangan buy saat H4 masih turun."),
});
