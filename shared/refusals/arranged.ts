import { type Reason, wording } from "./wording.ts";

/** Of what was set up beforehand: orders with a condition, schedules and watches. */
export const ARRANGED_REASONS = {
  conditional_cut_short: wording({
    ai: "the app ended before the EA had taken the conditional order; it was not sent. Set it again if it is still wanted",
    id: "Aplikasi ditutup sebelum EA menerima order bersyarat ini, jadi order tidak dikirim. Buat lagi kalau masih diinginkan.",
    en: "The app ended before the EA had taken this conditional order, so it was not sent. Set it again if you still want it.",
  }),
  conditional_maybe_sent: wording({
    ai: "the EA does not know it any more, and an order like it was opened since: it may have been sent. Check get_positions / get_pending_orders before setting it again",
    id: "EA tidak lagi mengenalnya, dan ada order serupa yang dibuka sesudahnya. Order MUNGKIN sudah terkirim: periksa posisi dan order pending sebelum memasangnya lagi.",
    en: "The EA doesn't know it any more, and an order like it was opened since. It MAY have been sent: check the positions and pending orders before setting it again.",
  }),
  conditional_untold: wording({
    ai: "the EA does not know it any more, and MT5 cannot tell now whether it was sent before. Check get_positions / get_pending_orders before setting it again",
    id: "EA tidak lagi mengenalnya, dan MT5 sekarang tidak bisa memastikan apakah order sudah terkirim. Periksa posisi dan order pending sebelum memasangnya lagi.",
    en: "The EA doesn't know it any more, and MT5 can't tell now whether it was sent. Check the positions and pending orders before setting it again.",
  }),
  conditional_not_sent: wording({
    ai: "the EA did not send the order",
    id: "EA tidak mengirim order ini.",
    en: "The EA did not send this order.",
  }),
  conditional_not_taken: wording<{ why: readonly Reason[] }>({
    ai: "the EA did not take the conditional order ({why}); nothing was set",
    id: "EA tidak menerima order bersyarat ini, jadi tidak ada yang dipasang: {why}",
    en: "The EA did not take this conditional order, so nothing was set: {why}",
  }),
  conditional_maybe_taken: wording<{ why: readonly Reason[] }>({
    ai: "the EA did not take the conditional order ({why}); nothing was set. Should the EA hold it all the same, it is removed as soon as MT5 answers again and may be sent until then: check get_positions / get_pending_orders before setting it again",
    id: "MT5 tidak menjawab saat order bersyarat ini dipasang. Bila EA sempat menerimanya, order MUNGKIN terkirim sampai MT5 menjawab lagi: periksa posisi dan order pending sebelum memasangnya lagi.",
    en: "MT5 did not answer while this conditional order was being set. If the EA has it all the same, it MAY be sent until MT5 answers again: check the positions and pending orders before setting it again.",
  }),

  candle_clock_unknown: wording({
    ai: "a candle schedule needs MT5 connected, to read the broker's clock",
    id: "Jadwal candle butuh MT5 yang terhubung, untuk membaca jam broker.",
    en: "A candle schedule needs MT5 to be connected, to read the broker's clock.",
  }),
  schedule_over: wording({
    ai: "that schedule has no run left: its date and time have passed",
    id: "Jadwal itu tidak akan berjalan lagi: tanggal dan jamnya sudah lewat.",
    en: "That schedule has no run left: its date and time have passed.",
  }),

  finding_gone: wording({
    ai: "this finding no longer exists",
    id: "Peluang ini sudah tidak ada.",
    en: "This finding no longer exists.",
  }),
  finding_decided: wording<{ status: string }>({
    ai: "this finding is not waiting for a decision (it is {status})",
    id: "Peluang ini tidak lagi menunggu keputusan Anda.",
    en: "This finding is no longer waiting for your decision.",
  }),
  watches_full: wording<{ most: number }>({
    ai: "this account already has {most} watches; delete one first",
    id: "Akun ini sudah punya {most} pantauan. Hapus satu dulu.",
    en: "This account already has {most} watches. Delete one first.",
  }),
};
