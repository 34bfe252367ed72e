import { type Phrase, t, tText } from "./i18n/t.ts";
import { oneLine } from "./one-line.ts";
import { number } from "./refusals/wording.ts";
import { textOf } from "./text-of.ts";

/**
 * What an AI does with each tool, as its user reads it step by step. Every phrase begins with its verb. In braces stand
 * arguments of the call; {on} is the symbol with its timeframe, {order} the order in a few words.
 */
export const LABELS = {
  get_account_summary: "Membaca akun",
  get_positions: "Membaca posisi terbuka",
  get_orders: "Membaca order tertunda",
  get_symbol_info: "Membaca harga {symbol}",
  get_candles: "Membaca candle {on}",
  get_economic_calendar: "Memeriksa kalender berita",
  get_risk_budget: "Memeriksa sisa batas risiko",
  get_market_regime: "Membaca kondisi pasar {on}",
  get_market_structure: "Membaca struktur {on}",
  detect_patterns: "Mencari pola {on}",
  find_entry_zones: "Mencari zona entry {on}",
  run_backtest: "Menguji strategi pada {on}",
  save_chart_drawing: "Menandai chart {symbol}",
  highlight_on_chart: "Menandai chart {symbol}",
  draw_chart_analysis: "Menggambar struktur chart {symbol}",
  set_chart_view: "Membuka chart {on}",
  calc_lot_size: "Menghitung ukuran lot",
  calc_margin: "Menghitung margin",
  save_trade_plan: "Menyimpan rencana trade {symbol}",
  place_bracket_order: "Mengirim {order}",
  preview_order: "Menyiapkan {order}",
  preview_close_position: "Menyiapkan penutupan posisi",
  preview_modify_position: "Menyiapkan perubahan SL/TP",
  confirm_trade: "Mengirim order yang disiapkan",
  quick_order: "Mengirim order market satu langkah",
  close_all_now: "Menutup semua posisi",
  set_conditional_order: "Memasang order bersyarat {symbol}",
  preview_auto_stop: "Memasang stop otomatis",
  wait_for_event: "Menunggu harga atau posisi berubah",
  log_decision: "Mencatat keputusan di jurnal",
  send_notification: "Memberi tahu Anda lewat notifikasi",
  schedule_task: "Menjadwalkan tugas",
  render_daily_report: "Membuat rapor harian",
  get_team_case: "Membaca peluang tim",
  submit_analysis: "Menyerahkan rencana ke tim",
  submit_challenge: "Menyerahkan keberatan atas rencana",
  submit_risk_review: "Memutuskan risiko rencana",
  submit_review: "Menulis tinjauan peluang",
  report_guard: "Melaporkan hasil penjagaan",
  guard_move_stop: "Merapatkan stop loss",
  guard_close_position: "Menutup posisi yang dijaga",
  bridge_status: "Memeriksa sambungan ke MT5",
  list_accounts: "Membaca daftar akun",
  list_symbols: "Membaca daftar simbol",
  get_quotes: "Membaca harga terkini",
  get_pending_orders: "Membaca order tertunda",
  get_trade_history: "Membaca riwayat trade",
  get_trade_limits: "Membaca batas risiko",
  get_trade_plans: "Membaca rencana trade",
  get_agent_context: "Membaca konteks dari sesi sebelumnya",
  get_handoff: "Membaca catatan serah terima",
  save_handoff: "Menulis catatan serah terima",
  save_session_summary: "Menulis ringkasan sesi",
  get_preferences: "Membaca preferensi Anda",
  set_preference: "Mencatat preferensi Anda",
  get_strategies: "Membaca strategi",
  save_strategy: "Menyimpan strategi",
  set_strategy_status: "Mengubah status strategi",
  attach_to_strategy: "Menyimpan lampiran strategi",
  update_context_note: "Memperbaiki catatan untuk sesi berikutnya",
  get_strategy_attachment: "Membaca lampiran strategi",
  delete_context_item: "Menghapus catatan konteks",
  run_grid_backtest: "Menguji grid dengan harga lampau {on}",
  get_exposure: "Menghitung eksposur akun",
  get_stress_test: "Menguji ketahanan akun",
  get_correlation: "Membandingkan gerak antar simbol",
  get_equity_curve: "Membaca kurva equity",
  get_performance: "Membaca kinerja trading",
  get_performance_breakdown: "Merinci kinerja trading",
  get_weekly_review: "Menyusun tinjauan mingguan",
  get_journal: "Membaca jurnal",
  get_events: "Membaca kejadian terbaru",
  get_audit_log: "Membaca catatan tindakan",
  get_alert_log: "Membaca riwayat alert",
  get_settings: "Membaca pengaturan",
  get_team_report: "Membaca rapor tim",
  list_team_cases: "Membaca daftar peluang tim",
  open_team_case: "Membuka peluang baru untuk tim",
  cancel_team_case: "Membatalkan peluang tim",
  execute_team_case: "Mengeksekusi rencana tim",
  get_chart_view: "Melihat isi chart",
  get_chart_layout: "Melihat susunan chart",
  set_chart_layout: "Menyusun chart",
  set_chart_style: "Mengubah tampilan chart",
  get_chart_screenshot: "Melihat gambar chart",
  get_window_screenshot: "Melihat layar aplikasi",
  get_ui_tree: "Membaca isi layar",
  get_ui_state: "Membaca keadaan layar",
  highlight_ui: "Menunjukkan letak tombol",
  wait_for_ui: "Menunggu layar berubah",
  ui_click: "Mengklik tombol di aplikasi",
  ui_select: "Memilih pilihan di aplikasi",
  ui_scroll: "Menggulir layar",
  list_chart_drawings: "Membaca gambar di chart",
  delete_chart_drawing: "Menghapus gambar di chart",
  delete_chart_drawings: "Menghapus gambar di chart",
  update_chart_analysis: "Mengubah set struktur di chart",
  list_chart_indicators: "Membaca indikator di chart",
  add_chart_indicator: "Menambah indikator ke chart",
  update_chart_indicator: "Mengubah indikator di chart",
  remove_chart_indicator: "Melepas indikator dari chart",
  list_chart_scripts: "Membaca skrip chart",
  save_chart_script: "Menyimpan skrip chart",
  delete_chart_script: "Menghapus skrip chart",
  list_alerts: "Membaca daftar alert",
  set_alert: "Memasang alert",
  update_alert: "Mengubah alert",
  pause_alert: "Menjeda alert",
  delete_alert: "Menghapus alert",
  list_auto_stops: "Membaca stop otomatis",
  list_automations: "Membaca daftar otomasi",
  cancel_automation: "Membatalkan otomasi",
  update_task: "Mengubah tugas terjadwal",
  list_routines: "Membaca daftar rutinitas",
  save_routine: "Menyimpan rutinitas",
  run_routine: "Menjalankan rutinitas",
  delete_routine: "Menghapus rutinitas",
  list_watches: "Membaca daftar pantauan",
  save_watch: "Menyimpan pantauan {name}",
  switch_watch: "Menyalakan atau mematikan pantauan",
  delete_watch: "Menghapus pantauan {name}",
  report_watch_result: "Melaporkan hasil pantauan",
  preview_watch_finding: "Menyiapkan order peluang dari pantauan",
  skip_watch_finding: "Melewati peluang dari pantauan",
  list_watchlists: "Membaca watchlist",
  save_watchlist: "Menyimpan watchlist",
  rename_watchlist: "Mengganti nama watchlist",
  delete_watchlist: "Menghapus watchlist",
  list_workspaces: "Membaca tata letak tersimpan",
  save_workspace: "Menyimpan tata letak",
  load_workspace: "Membuka tata letak tersimpan",
  add_journal_note: "Menulis catatan jurnal",
  delete_journal_note: "Menghapus catatan jurnal",
  export_data: "Mengekspor data",
  export_report: "Mengekspor laporan",
  render_breakdown_report: "Membuat laporan rincian kinerja",
  render_grid_report: "Membuat laporan grid",
  render_monthly_statement: "Membuat laporan bulanan",
  render_performance_report: "Membuat laporan kinerja",
  render_risk_report: "Membuat laporan risiko",
  render_weekly_review: "Membuat tinjauan mingguan",
  run_screener: "Menyaring simbol",
  scan_symbols: "Memindai simbol",
  pause_trading: "Menjeda order AI",
  resume_trading: "Melanjutkan order AI",
  update_settings: "Mengubah pengaturan",
  calc_swap: "Menghitung swap",
  preview_cancel_order: "Menyiapkan pembatalan order",
  preview_modify_order: "Menyiapkan perubahan order",
  preview_close_positions: "Menyiapkan penutupan posisi",
  preview_grid: "Menyiapkan grid order {symbol}",
  list_grids: "Membaca daftar grid",
  preview_grid_action: "Menyiapkan tindakan untuk seisi grid",
  preview_bulk_action: "Menyiapkan penghapusan TP",
  analyze_grid: "Menganalisa grid {symbol}",
  get_indicators: "Membaca indikator {on}",
  get_mt5_indicator: "Membaca indikator MT5 {on}",
  get_technicals_rating: "Membaca rangkuman teknikal {on}",
  get_tick_bars: "Membaca tick {symbol}",
  get_seasonality: "Membaca pola musiman {symbol}",
  get_session_stats: "Membaca statistik sesi {symbol}",
  get_spread_history: "Membaca riwayat spread {symbol}",
  open_screen: "Membuka layar {screen}",
  find_ui: "Mencari “{query}” di layar",
  ui_set_value: "Mengisi kolom dengan {value}",
  ui_key: "Menekan tombol {key}",
} as const satisfies Record<string, Phrase>;

/** Tools know the screens by names that only Indonesian readers understand. */
const SCREENS = new Map<string, Phrase>([
  ["ringkasan", "Ringkasan"],
  ["pasar", "Pasar"],
  ["kalender", "Kalender ekonomi"],
  ["otomasi", "Otomasi"],
  ["jurnal", "Jurnal"],
  ["pengaturan", "Pengaturan"],
  ["bantuan", "Bantuan"],
  ["semua-akun", "Semua akun"],
]);

const BULK: Partial<Record<string, Phrase>> = {
  cancel_pending: "Menyiapkan pembatalan order pending",
  clear_sl: "Menyiapkan penghapusan SL",
};

function phraseOf(tool: string, args: Record<string, unknown>): Phrase | undefined {
  if (tool === "close_all_now" && args.only_profit) return "Menutup semua posisi untung";
  // Most changes name only the plan's number.
  if (tool === "save_trade_plan" && args.id) {
    return args.status === "cancelled" ? "Membatalkan rencana trade" : "Mengubah rencana trade";
  }
  if (tool === "pause_alert" && args.paused === false) return "Menyalakan lagi alert";
  if (tool === "switch_watch" && args.enabled === false) return "Mematikan pantauan {name}";
  const bulk = tool === "preview_bulk_action" && BULK[textOf(args.action)];
  return bulk || (Object.hasOwn(LABELS, tool) ? LABELS[tool as keyof typeof LABELS] : undefined);
}

function screenName(screen: string): string {
  const name = SCREENS.get(screen.toLowerCase());
  return name ? t(name) : screen;
}

const joined = (...parts: unknown[]): string => parts.map(textOf).filter(Boolean).join(" ");

export function labelOf(tool: string, args: Record<string, unknown>): string {
  const phrase = phraseOf(tool, args);
  if (!phrase) return t("Menjalankan alat “{tool}”", { tool: tool.replaceAll("_", " ") });
  const { symbol, timeframe, side, type, volume, screen, query, value, key, keys, name } = args;
  const words = {
    symbol: textOf(symbol),
    on: joined(symbol, timeframe),
    order: joined(
      (textOf(side) || textOf(type)).toUpperCase(),
      typeof volume === "number" ? number(volume) : volume,
      symbol,
    ),
    screen: screenName(textOf(screen)),
    query: textOf(query),
    value: oneLine(textOf(value), 40),
    name: oneLine(textOf(name), 40),
    key: textOf(key) || textOf(keys),
  };
  return oneLine(tText(phrase, words));
}
