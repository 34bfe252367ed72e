import { expect, test } from "vitest";
import { claimsDeed } from "./claims.ts";

test.each([
  "Done, your stop is at 1992 now.",
  "Done.",
  "**Done!** Your stop loss is now at **1992**.",
  "Sure, I've moved the stop of your gold to 1992.",
  "I closed both positions.",
  "I have successfully placed the order.",
  "Selesai, SL emas Anda sekarang di 1992.",
  "Baik, sudah saya pindahkan SL-nya ke 1992.",
  "Saya sudah menutup posisi emas Anda.",
  "Order AI sudah saya jeda.",
  "Baik, sudah saya matikan.",
  "Target sudah saya naikkan ke 4320.",
  "Tenang, rugi Anda sudah saya batasi 5 dolar.",
  "Saya telah menonaktifkan jadwal paginya.",
  "I've raised your target to 4320.",
  "I have just turned the morning task off.",
])("%j claims to have done it", (answer) => expect(claimsDeed(answer, true)).toBe(true));

test.each([
  "Your stop has been set to 1992.",
  "Your gold position is now closed.",
  "SL sudah dipindahkan ke 1992.",
  "Alert di 4350 sudah terpasang.",
  "Your alert is now active.",
])("%j does so unless it has looked", (answer) => {
  expect([false, true].map((hasLooked) => claimsDeed(answer, hasLooked))).toEqual([true, false]);
});

test.each([
  "The stop at 1992 is set well.",
  "Your order was filled at 1999.7.",
  "Shall I set the stop to 1992?",
  "Once I've sent the preview, please check the slip.",
  "After the order has been placed, you can move its stop.",
  "No order has been sent.",
  "I have not closed anything.",
  "Done. Here is the table of your positions.",
  "You sold too early, and your stop is close.",
  "Order belum dikirim. Mau saya siapkan?",
  "Setelah order dikirim, SL bisa digeser.",
  "SL di 1992 sudah bagus.",
  "Sudah cukup lama emas naik, jadi tunggu dulu.",
  "Siap, saya cek posisi Anda dulu.",
  "Posisi Anda sudah untung 5 dolar.",
  "Pasar sudah tutup.",
  "Order Anda sudah terisi di 4300.",
  "Posisi emas sudah saya periksa, dan sudah saya jelaskan di atas.",
  "Saya sudah memeriksa grafiknya.",
  "I've checked your positions, and I have analyzed the trend.",
  "I have a question.",
  "I need to know your lot first.",
  "Saran itu sudah saya berikan di atas.",
])("%j claims nothing", (answer) => expect(claimsDeed(answer, false)).toBe(false));
