/*
 * Hands `addScreens` the table of screens, which ties a route to its menu entry, its layout flags
 * and the function that imports its code. The call runs as the module is imported. Two entries are
 * incomplete on purpose of their shape: `bantuan` has no `load` and `semua-akun` has no `menu`, so
 * code that reads the table must cope with either being absent.
 */
import { addScreens } from "./routes.ts";

/** Every screen by its route, in the order of the menu. Only the root imports this; screens ask `routes.ts`. */
export const screens = addScreens({
  ringkasan: {
    menu: { place: "look", icon: "ringkasan", label: "Ringkasan" },
    // The import stands inside the function, so building this table reads no screen's code. The
    // promise resolves to the named component, since the module itself can't be rendered.
    load: async () => (await import("./orders/overview.tsx")).OverviewScreen,
  },
  pasar: {
    menu: { place: "look", icon: "pasar", label: "Pasar" },
    fills: true,
    ownRightRail: true,
    load: async () => (await import("./market/screen.tsx")).MarketScreen,
  },
  kalender: {
    menu: { place: "look", icon: "kalender", label: "Kalender ekonomi" },
    load: async () => (await import("./calendar/screen.tsx")).CalendarScreen,
  },
  analisa: {
    menu: { place: "look", icon: "analisa", label: "Analisa pengguna ZUV" },
    aboveAccounts: true,
    // The folder's name doesn't follow from the route's, so this path is what links the two; a
    // moved folder has to be changed here.
    load: async () => (await import("./shared-analyses/screen.tsx")).AnalysesScreen,
  },
  order: {
    menu: { place: "act", icon: "order", label: "Order" },
    load: async () => (await import("./orders/form/screen.tsx")).OrderFormScreen,
  },
  alert: {
    menu: { place: "act", icon: "alert", label: "Alert" },
    load: async () => (await import("./alerts/screen.tsx")).AlertsScreen,
  },
  otomasi: {
    menu: { place: "right", icon: "otomasi", label: "Otomasi" },
    load: async () => (await import("./automation/screen.tsx")).AutomationScreen,
  },
  tim: {
    menu: { place: "right", icon: "tim", label: "Tim Trading AI" },
    fills: true,
    load: async () => (await import("./team/screen.tsx")).TeamScreen,
  },
  jurnal: {
    menu: { place: "review", icon: "jurnal", label: "Jurnal" },
    load: async () => (await import("./journal/screen.tsx")).JournalScreen,
  },
  report: {
    menu: { place: "review", icon: "report", label: "Report" },
    load: async () => (await import("./reports/screen.tsx")).ReportsScreen,
  },
  analytic: {
    menu: { place: "review", icon: "analytic", label: "Analytic" },
    load: async () => (await import("./figures/analytic.tsx")).AnalyticScreen,
  },
  bantuan: { menu: { place: "foot", icon: "bantuan", label: "Bantuan" }, aboveAccounts: true },
  pengaturan: {
    menu: { place: "foot", icon: "pengaturan", label: "Pengaturan" },
    aboveAccounts: true,
    load: async () => (await import("./settings/frame.tsx")).SettingsScreen,
  },
  "semua-akun": {
    aboveAccounts: true,
    load: async () => (await import("./figures/all-accounts.tsx")).AllAccountsScreen,
  },
});
