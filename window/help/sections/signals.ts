/*
 * Supplies the help texts on being told about the market and on drawing studies over it: alerts
 * set from the chart, ready-made indicators, and indicators the user scripts. The three objects
 * are independent constants, but their subjects overlap, since indicator alerts are described in
 * both the first and the second. Two limits, the extra conditions of an alert and the indicators
 * per chart, are read from the modules that define them while this one loads. Both constants must
 * therefore be initialised by then, which an import cycle leading back here could prevent. Other
 * figures in the prose are typed by hand.
 */
import { MAX_EXTRA_CONDITIONS } from "../../alerts/records.ts";
import { MAX_STUDIES } from "../../studies/instance.ts";
import type { WrittenSection } from "../written.ts";

/**
 * The doubled braces in the message step are literal text, unlike ${...}, which is replaced at
 * load. Placeholder names differ per language, {{simbol}} and {{harga}} against {{symbol}} and
 * {{price}}, so compare them with the code that fills messages before renaming one. The long last
 * point describes a rearming rule. Take [Setiap kali] with "price above 100": once a case has had
 * an order, staying at 105 opens nothing more; the price must first fall back so that the
 * condition is false, then rise again. An alert set while the price is already 105 waits in the
 * same way.
 */
export const alertChart: WrittenSection = {
  id: "alert-chart",
  title: ["Alert dari chart", "Alerts from the chart"],
  steps: [
    [
      "Di layar [Pasar] tekan Alt+A, atau klik kanan di harga yang ingin dipantau.",
      "On the [Pasar] screen press Alt+A, or right-click the price you want watched.",
    ],
    [
      "Pilih kondisinya: harga melintasi sebuah level atau berada di atas atau di bawahnya; masuk, keluar, di dalam, atau di luar sebuah kanal; atau bergerak sejauh jarak tertentu dalam sekian bar.",
      "Choose the condition: the price crosses a level or is above or below it; enters, leaves, is inside or outside a channel; or moves a certain distance within a number of bars.",
    ],
    [
      "Pilih [Pemicu]: [Sekali], atau [Setiap kali] (paling sering sekali per menit). Lalu pilih [Masa berlaku].",
      "Choose the [Pemicu]: [Sekali], or [Setiap kali] (at most once a minute). Then choose the [Masa berlaku].",
    ],
    [
      "Beri nama dan pesan bila perlu. Di dalam pesan, placeholder seperti {{simbol}} dan {{harga}} diisi saat alert terpicu.",
      "Give it a name and a message if you like. In the message, placeholders such as {{symbol}} and {{price}} are filled in when it fires.",
    ],
    [
      "Pilih cara diberi tahu (di dalam aplikasi, suara, notifikasi sistem), lalu tekan [Buat alert].",
      "Choose how to be told (in the app, a sound, a system notification), and press [Buat alert].",
    ],
  ],
  points: [
    [
      "Yang dipantau bisa juga garis sebuah indikator, dan levelnya bisa trend line yang Anda gambar. Keduanya dibaca dari candle yang sudah tutup.",
      "What is watched can also be an indicator's line, and the level can be a trend line you drew. Both are read from closed candles.",
    ],
    [
      `[Tambah syarat] menambah sampai ${MAX_EXTRA_CONDITIONS} syarat yang harus terpenuhi bersamaan.`,
      `[Tambah syarat] adds up to ${MAX_EXTRA_CONDITIONS} more conditions that must hold at the same time.`,
    ],
    [
      "Alert harga tampil sebagai garis yang bisa ditarik. Tab [Alert] di tepi kanan memuat semuanya dengan statusnya (aktif, dijeda, terpicu, kedaluwarsa), serta log yang sudah berbunyi.",
      "A price alert shows as a line that can be dragged. The [Alert] tab at the right edge lists them all with their status (active, paused, fired, expired), and a log of those that sounded.",
    ],
    [
      "Alert hanya memberi tahu, kecuali Anda mencentang [Buka peluang Tim Trading AI]: tim lalu bekerja dan bisa mengirim order. Dengan [Setiap kali], setelah peluangnya punya order, yang berikutnya dibuka hanya bila kondisinya sempat tidak terpenuhi. Begitu juga bila kondisinya sudah terpenuhi saat alert dipasang, diubah, atau diaktifkan lagi: alert menunggu dulu. Pengiriman ke Telegram belum tersedia.",
      "An alert only tells you, unless you tick [Buka peluang Tim Trading AI]: the team then goes to work and may send an order. With [Setiap kali], after a case that had an order, the next one opens only once the condition has been false. The same goes for a condition that is true already when the alert is set, changed or switched on again: the alert waits first. Sending to Telegram is not available yet.",
    ],
  ],
  note: [
    "Alert ini hanya berjalan selama aplikasi terbuka. Supaya sebuah level harga tetap berbunyi saat aplikasi ditutup, centang pilihan untuk memasangnya juga di EA, atau buat di [Alert > Alert di EA MetaTrader]. MT5 harus tetap menyala dan login ke akun itu.",
    "These alerts run only while the app is open. For a price level to sound while the app is closed, tick the choice to place it in the EA too, or make it under [Alert > Alert di EA MetaTrader]. MT5 must stay running, logged in to that account.",
  ],
};

/**
 * There is no intro or points field here; unused fields are omitted rather than given empty
 * strings. The steps follow the order a reader needs: add the indicator, find it, point at its
 * name, and only then open its settings, which is what "there" in the alert step refers back to.
 * Moving that step up would leave the word without a target. The note says alerts set from the
 * indicator sound once, whereas the chart alert section offers [Setiap kali], so the two texts
 * describe different ways of setting an alert. The closed-candle rule appears in both sections and
 * should be changed in both.
 */
export const indikator: WrittenSection = {
  id: "indikator",
  title: ["Indikator", "Indicators"],
  steps: [
    [
      "Tekan [Indikator] di atas chart, lalu cari namanya atau pilih kategori. Klik nama untuk melihat contohnya, klik + untuk memasangnya.",
      "Press [Indikator] above the chart, then search by name or pick a category. Click a name to see an example, and + to add it.",
    ],
    [
      "Temukan di chart: indikator seperti moving average digambar di atas harga, sedangkan RSI, MACD, dan sejenisnya mendapat pane sendiri di bawahnya.",
      "Find it on the chart: indicators such as moving averages are drawn over the price, while RSI, MACD and their like get a pane of their own below it.",
    ],
    [
      "Arahkan kursor ke namanya untuk menyembunyikan, mengatur, atau menghapusnya. Pane juga bisa dipindah, dilipat, diperbesar, dan ditarik tingginya.",
      "Point at its name to hide it, set it up or remove it. A pane can also be moved, folded, enlarged and dragged to another height.",
    ],
    [
      "Di pengaturannya, [Input] mengubah periode, [Gaya] warna dan garis, dan [Tampil] memilih timeframe tempat ia muncul.",
      "In its settings, [Input] changes the periods, [Gaya] colours and lines, and [Tampil] chooses the timeframes it appears on.",
    ],
    [
      "Untuk alert indikator, buka tab “Alert” di sana, pilih garis dan nilai batasnya atau sebuah kejadian, lalu tekan [Pasang alert].",
      "For an indicator alert, open the “Alert” tab there, choose a line and its threshold or an event, and press [Pasang alert].",
    ],
  ],
  note: [
    `Satu chart memuat paling banyak ${MAX_STUDIES} indikator. Alert indikator dinilai pada candle yang sudah tutup, selama aplikasi terbuka dan EA terhubung. Yang dipasang dari indikatornya berbunyi sekali.`,
    `A chart holds at most ${MAX_STUDIES} indicators. Indicator alerts are judged on closed candles, while the app is open and the EA connected. Those set from the indicator sound once.`,
  ],
};

/**
 * The intro states what a script may not do: send orders, open files or use the network. That
 * sentence and the one-second limit in the note are hand-written, so a change to how scripts are
 * run needs a matching edit here, in both languages. The last step offers a second route, not a
 * fifth action: asking the AI replaces writing the script by hand. Its curly quotes enclose a
 * request the reader can type, which is why the wording is translated while names in square
 * brackets are not. Curly quotes also need no escaping inside double-quoted strings.
 */
export const script: WrittenSection = {
  id: "script",
  title: ["Script indikator buatan sendiri", "Your own indicator scripts"],
  intro: [
    "Anda bisa menulis indikator sendiri dalam JavaScript, atau meminta AI menuliskannya. Script hanya membaca candle dan menggambar: ia tidak bisa mengirim order, membuka file, atau memakai jaringan.",
    "You can write your own indicator in JavaScript, or have an AI write it. A script only reads candles and draws: it cannot send orders, open files or use the network.",
  ],
  steps: [
    [
      "Buka [Indikator] dan tekan [Tulis script baru]. Editornya sudah berisi contoh, dan [Yang bisa dipakai di script] memuat semua data dan fungsinya.",
      "Open [Indikator] and press [Tulis script baru]. The editor starts with an example, and [Yang bisa dipakai di script] lists all data and functions.",
    ],
    [
      "Tekan [Coba jalankan]. Bila ada yang salah, pesannya menyebut nomor barisnya.",
      "Press [Coba jalankan]. If something is wrong, the message names the line.",
    ],
    [
      "Beri nama dan simpan. Script ada di [Script saya], dan dipasang di chart seperti indikator lain.",
      "Name it and save it. The script is under [Script saya], and is added to the chart like any other indicator.",
    ],
    [
      "Atau minta di [AI Chat]: “buatkan script yang menandai persilangan EMA 20 dan 50”. Bila script gagal, minta AI memperbaikinya.",
      "Or ask in [AI Chat]: “write a script that marks where EMA 20 crosses EMA 50”. If a script fails, ask the AI to fix it.",
    ],
  ],
  note: [
    "Script yang berjalan lebih dari satu detik dihentikan. Menghapus script juga melepas indikatornya dari chart.",
    "A script that runs longer than one second is stopped. Deleting a script also removes its indicator from the chart.",
  ],
};
