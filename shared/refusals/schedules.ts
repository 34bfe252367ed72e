import { wording } from "./wording.ts";

/** What is wrong with the schedule of a task or a case. */
export const SCHEDULE_REASONS = {
  /** The window only makes whole schedules: `rule` tells an AI in English what is wrong with its own. */
  schedule_unfit: wording<{ rule: string }>({
    ai: "{rule}",
    id: "Jadwalnya belum lengkap atau tidak bisa dipakai.",
    en: "The schedule is incomplete, or can't be used.",
  }),
  schedule_over: wording({
    ai: "that schedule has no run left: its date and time have passed",
    id: "Tanggal dan jam jadwal ini sudah lewat. Pilih waktu lain.",
    en: "The date and time of this schedule have passed. Choose another time.",
  }),
  schedule_needs_mt5: wording({
    ai: "a candle schedule needs MT5 connected, to read the broker's clock",
    id: "Jadwal menurut candle butuh MT5 yang terhubung, untuk membaca jam broker.",
    en: "A schedule by candles needs MT5 connected, to read the broker's clock.",
  }),
};
