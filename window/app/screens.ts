/*
 * Registers the screens when it is imported; it exports nothing. Each key is the route in the
 * hash, and its entry holds the menu place, the AI mark, layout flags and a loader. The menu is
 * grouped by `place`, and within one place the order of the entries here is the order shown. A
 * screen's code is imported only when its `load` is called, so the window starts without it.
 */
import { addScreens } from "../base/routes.ts";
import { AI_ALLOW, AI_DENY, aiConfirm } from "../base/widgets/ai-marks.ts";

// Every screen by its route, in the order of the menu. Only the root imports this; screens ask `routes.ts`.
addScreens({
  ringkasan: {
    menu: { place: "look", icon: "ringkasan", label: "Ringkasan" },
    ai: AI_ALLOW,
    // `load` resolves to the component itself, not to the module, so the export's name must be
    // changed here too if it is renamed.
    load: async () => (await import("../orders/overview.tsx")).OverviewScreen,
  },
  pasar: {
    menu: { place: "look", icon: "pasar", label: "Pasar" },
    fills: true,
    ownRightRail: true,
    // Loads the wrapper from this folder and not the market screen directly: the wrapper hands in
    // the right rail and the routine menu, which goes with `ownRightRail` above.
    load: async () => (await import("./market.tsx")).Market,
  },
  kalender: {
    menu: { place: "look", icon: "kalender", label: "Kalender ekonomi" },
    ai: AI_ALLOW,
    load: async () => (await import("../calendar/screen.tsx")).CalendarScreen,
  },
  analisa: {
    menu: { place: "look", icon: "analisa", label: "Analisa pengguna ZUV" },
    ai: AI_DENY,
    aboveAccounts: true,
    load: async () => (await import("../shared-analyses/screen.tsx")).AnalysesScreen,
  },
  order: {
    menu: { place: "act", icon: "order", label: "Order" },
    ai: aiConfirm("order"),
    load: async () => (await import("../orders/form/screen.tsx")).OrderFormScreen,
  },
  alert: {
    menu: { place: "act", icon: "alert", label: "Alert" },
    ai: AI_ALLOW,
    load: async () => (await import("./alerts.tsx")).Alerts,
  },
  otomasi: {
    menu: { place: "right", icon: "otomasi", label: "Otomasi" },
    ai: AI_ALLOW,
    // The entries placed "right" stand between those for "act" and "review" without disturbing
    // them, since order counts only within a place.
    load: async () => (await import("../automation/screen.tsx")).AutomationScreen,
  },
  tim: {
    menu: { place: "right", icon: "tim", label: "Tim Trading AI" },
    ai: AI_DENY,
    fills: true,
    load: async () => (await import("../team/screen.tsx")).TeamScreen,
  },
  jurnal: {
    menu: { place: "review", icon: "jurnal", label: "Jurnal" },
    ai: AI_ALLOW,
    aboveAccounts: true,
    load: async () => (await import("../journal/screen.tsx")).JournalScreen,
  },
  report: {
    menu: { place: "review", icon: "report", label: "Report" },
    ai: AI_ALLOW,
    load: async () => (await import("../reports/screen.tsx")).ReportsScreen,
  },
  analytic: {
    menu: { place: "review", icon: "analytic", label: "Analytic" },
    ai: AI_ALLOW,
    load: async () => (await import("../figures/analytic.tsx")).AnalyticScreen,
  },
  bantuan: {
    menu: { place: "foot", icon: "bantuan", label: "Bantuan" },
    ai: AI_ALLOW,
    aboveAccounts: true,
    load: async () => (await import("../help/screen.tsx")).HelpScreen,
  },
  pengaturan: {
    menu: { place: "foot", icon: "pengaturan", label: "Pengaturan" },
    aboveAccounts: true,
    // Longer hashes lead here as well: "#/pengaturan/akun" gives the route "pengaturan", and the
    // rest names the settings category.
    load: async () => (await import("../settings/frame.tsx")).SettingsScreen,
  },
  "semua-akun": {
    ai: AI_DENY,
    aboveAccounts: true,
    // Without `menu` this screen is shown in no menu and is reached by its route alone.
    load: async () => (await import("../figures/all-accounts.tsx")).AllAccountsScreen,
  },
});
