/*
 * Builds the words for the studies about price structure: their names, descriptions, and labels
 * for inputs, plots and events. The result is a plain record from study key to StudyText, and the
 * keys inside each entry are what ties a label to its input, plot or event. Most wording passes
 * through `t` while the function runs, and terms such as "EQH" stand as plain strings. Labels that
 * several studies need are made once at the top and put into their entries from there.
 */
import { t } from "../../../shared/i18n/t.ts";
import type { StudyTexts } from "./words.ts";

/**
 * Makes the three labels of a yes/no input, following the "key.value" rule of `StudyText.inputs`.
 * With the key "labels" and its label, the result has `labels` for the input itself, then
 * `labels.yes` with "Ya" and `labels.no` with "Tidak", both through `t`. Callers spread it into
 * `inputs`, so the three keys end up beside the others, and a later key of the same name would
 * replace one of them.
 */
const yesOrNo = (key: string, label: string) => ({ [key]: label, [`${key}.yes`]: t("Ya"), [`${key}.no`]: t("Tidak") });

/**
 * A function and not a constant, so that `t` runs at the call and not while the module loads. A
 * caller that holds on to the record keeps the wording of that call, and has to call again for
 * texts made anew.
 */
export function structureTexts(): StudyTexts {
  // The name of this constant is also the input's key, because the entries take it in by shorthand
  // (`{ wing }`). Renaming it would rename the key in five studies at once, and their label would
  // no longer be found under `wing`.
  const wing = t("Lebar swing (candle)");
  // Used by shorthand as well, so `look` is the input's key in the three studies that work on a
  // recent range.
  const look = t("Rentang (candle)");
  // The inner maps accept any string as a key, so the compiler doesn't notice a misspelt one.
  // `inputs` and `events` may be left out, as `sr` does with its events, but `name`, `about` and
  // `plots` are required.
  return {
    ms: {
      name: "Market Structure",
      about: t("BOS, CHoCH, dan swing HH, HL, LH, LL yang ikut bergerak tiap candle tutup"),
      inputs: { wing, ...yesOrNo("labels", t("Label swing")) },
      plots: { res: t("Swing high aktif"), sup: t("Swing low aktif") },
      events: {
        bos_up: t("BOS naik"),
        bos_down: t("BOS turun"),
        choch_up: t("CHoCH naik"),
        choch_down: t("CHoCH turun"),
      },
    },
    ob: {
      name: "Order Block",
      about: t("Candle berlawanan terakhir sebelum break of structure, sampai ditembus"),
      inputs: { wing, max: t("Kotak per arah"), ...yesOrNo("broken", t("Tampilkan yang sudah ditembus")) },
      plots: { bull: t("Bullish OB terdekat"), bear: t("Bearish OB terdekat") },
      events: {
        retest_bull: t("Harga kembali ke bullish OB"),
        retest_bear: t("Harga kembali ke bearish OB"),
        broken_bull: t("Bullish OB ditembus"),
        broken_bear: t("Bearish OB ditembus"),
      },
    },
    fvg: {
      name: "Fair Value Gap (FVG)",
      about: t("Celah tiga candle, hilang setelah terisi"),
      inputs: {
        min: t("Celah minimal (x ATR)"),
        max: t("Kotak paling banyak"),
        ...yesOrNo("filled", t("Tampilkan yang sudah terisi")),
      },
      plots: { bull: t("Bullish FVG terdekat"), bear: t("Bearish FVG terdekat") },
      events: {
        new_bull: t("Bullish FVG baru"),
        new_bear: t("Bearish FVG baru"),
        filled_bull: t("Bullish FVG terisi"),
        filled_bear: t("Bearish FVG terisi"),
      },
    },
    sweep: {
      name: "Liquidity Sweep",
      about: t("High atau low ditembus sumbu candle, lalu harga tutup kembali di dalam"),
      inputs: { wing },
      plots: { level: t("Level yang disapu") },
      events: { sweep_high: t("Sweep di atas swing high"), sweep_low: t("Sweep di bawah swing low") },
    },
    eqhl: {
      name: "Equal High / Low",
      about: t("Dua puncak atau dasar yang sejajar: tempat stop menumpuk"),
      inputs: { wing, tol: t("Toleransi (x ATR)") },
      plots: { eqh: "EQH", eql: "EQL" },
      events: { eqh_taken: t("Equal high ditembus"), eql_taken: t("Equal low ditembus") },
    },
    sd: {
      name: "Supply & Demand",
      about: t("Zona dari candle dasar sebelum gerakan kuat"),
      inputs: { mult: t("Gerakan kuat (x ATR)"), max: t("Zona per arah") },
      plots: { demand: t("Demand terdekat"), supply: t("Supply terdekat") },
      events: {
        touch_demand: t("Harga kembali ke zona demand"),
        touch_supply: t("Harga kembali ke zona supply"),
        broken_demand: t("Zona demand ditembus"),
        broken_supply: t("Zona supply ditembus"),
      },
    },
    pd: {
      name: "Premium / Discount",
      about: t("Separuh atas dan bawah rentang terakhir, dengan titik tengahnya"),
      inputs: { look },
      plots: { eq: t("Titik tengah") },
      events: {
        to_premium: t("Harga tutup di atas titik tengah"),
        to_discount: t("Harga tutup di bawah titik tengah"),
      },
    },
    srbreak: {
      name: t("Support / Resistance dengan Break"),
      about: t("Level dari swing besar, dengan tanda saat ditembus"),
      inputs: { wing, max: t("Level per arah") },
      plots: { res: t("Resistance aktif"), sup: t("Support aktif") },
      events: { break_up: t("Resistance ditembus ke atas"), break_down: t("Support ditembus ke bawah") },
    },
    sr: {
      name: "Auto Support / Resistance",
      about: t("Zona harga yang paling sering jadi swing di rentang terakhir"),
      inputs: { look, max: t("Zona paling banyak"), tol: t("Lebar zona (x ATR)") },
      plots: { res: t("Resistance terdekat"), sup: t("Support terdekat") },
    },
    fibo: {
      name: "Auto Fibonacci",
      about: t("Retracement dari high dan low tertinggi di rentang terakhir"),
      inputs: { look },
      plots: { f382: t("38,2%"), f618: t("61,8%") },
      events: {
        cross_618_up: t("Harga tutup di atas 61,8%"),
        cross_618_down: t("Harga tutup di bawah 61,8%"),
        cross_382_up: t("Harga tutup di atas 38,2%"),
        cross_382_down: t("Harga tutup di bawah 38,2%"),
      },
    },
    sessions: {
      name: t("Sesi pasar"),
      about: t("Kotak Asia, London, dan New York dengan high dan low-nya"),
      inputs: {
        tz: t("Jam server"),
        "tz.auto": t("Otomatis (dari broker)"),
        "tz.manual": t("Atur sendiri"),
        off: t("Selisih jam server dari UTC"),
        days: t("Hari yang ditampilkan"),
      },
      plots: { high: t("High sesi"), low: t("Low sesi") },
      events: {
        break_asia_high: t("Harga tutup di atas high Asia"),
        break_asia_low: t("Harga tutup di bawah low Asia"),
      },
    },
  };
}
