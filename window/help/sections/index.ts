import type { WrittenSection } from "../written.ts";
import { ai, claude, kendaliAi } from "./ai.ts";
import { chart, gambar, jenisChart, klikKanan, setelanChart, timeframe } from "./chart.ts";
import { garisTransaksi, mode, orderChart, risiko, slip } from "./orders.ts";
import { rutinitas } from "./routines.ts";
import { layar } from "./screens.ts";
import { analisa } from "./sharing.ts";
import { alertChart, indikator, script } from "./signals.ts";
import { mulai, pasangEa, pasangMac, pasangWindows } from "./start.ts";
import { tim } from "./team.ts";
import { keamanan, masalah, notifikasi, salinan, versi } from "./upkeep.ts";
import { pantau } from "./watch.ts";

/** In the order of the contents. */
export const WRITTEN_SECTIONS: readonly WrittenSection[] = [
  mulai,
  pasangMac,
  pasangWindows,
  pasangEa,
  layar,
  slip,
  chart,
  gambar,
  orderChart,
  garisTransaksi,
  klikKanan,
  timeframe,
  jenisChart,
  setelanChart,
  alertChart,
  indikator,
  script,
  mode,
  risiko,
  ai,
  claude,
  kendaliAi,
  rutinitas,
  tim,
  pantau,
  analisa,
  notifikasi,
  versi,
  salinan,
  masalah,
  keamanan,
];
