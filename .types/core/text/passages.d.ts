/** Notes of the report pages that show no rupiah values; each is also the key of its English. */
export declare const RATE_WITHOUT_RUPIAH =
  "Kurs yang dipakai: 1 USD{units}. Nilai rupiah tidak ditampilkan karena broker tidak punya kuotasi USD/IDR; isi Kurs rupiah per 1 USD di Pengaturan untuk menampilkannya.";
export declare const NO_RUPIAH_RATE =
  "Kurs rupiah tidak tersedia; isi Kurs rupiah per 1 USD di Pengaturan untuk menampilkan nilai rupiah.";
