/** What an AI or a routine may open, by the names that the window's addresses have. */

export const APP_SCREENS = [
  "ringkasan",
  "pasar",
  "kalender",
  "order",
  "alert",
  "otomasi",
  "jurnal",
  "report",
  "analytic",
  "pengaturan",
  "bantuan",
  "semua-akun",
] as const;

/** Of the market screen's side panel. */
export const MARKET_TABS = ["posisi", "analisis", "berita", "gambar", "data", "alert", "watchlist"] as const;

/** In capitals or not, as its tools take them. */
export const isAppScreen = (name: string): boolean => APP_SCREENS.some((one) => one === name.toLowerCase());
export const isMarketTab = (name: string): boolean => MARKET_TABS.some((one) => one === name.toLowerCase());
