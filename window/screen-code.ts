/*
 * Gives the routes in `SCREENS` their `load` functions as a side effect of being imported, so this
 * module has to run before one of these functions is called. The imports are dynamic: assigning a
 * function loads nothing, and a screen's module is read when its function is first called. Each
 * function resolves to the component itself, not to the module around it.
 */
import { SCREENS } from "./routes.ts";

// Apart from the routes, so that a screen can ask them where it may lead without importing itself.
SCREENS.ringkasan.load = async () => (await import("./orders/overview.tsx")).OverviewScreen;
SCREENS.pasar.load = async () => (await import("./market/screen.tsx")).MarketScreen;
SCREENS.pengaturan.load = async () => (await import("./settings/frame.tsx")).SettingsScreen;
SCREENS.otomasi.load = async () => (await import("./automation/screen.tsx")).AutomationScreen;
SCREENS.alert.load = async () => (await import("./alerts/screen.tsx")).AlertsScreen;
SCREENS.report.load = async () => (await import("./reports/screen.tsx")).ReportsScreen;
SCREENS.analytic.load = async () => (await import("./figures/analytic.tsx")).AnalyticScreen;
SCREENS["semua-akun"].load = async () => (await import("./figures/all-accounts.tsx")).AllAccountsScreen;
SCREENS.kalender.load = async () => (await import("./calendar/screen.tsx")).CalendarScreen;
SCREENS.jurnal.load = async () => (await import("./journal/screen.tsx")).JournalScreen;
SCREENS.tim.load = async () => (await import("./team/screen.tsx")).TeamScreen;
SCREENS.order.load = async () => (await import("./orders/form/screen.tsx")).OrderFormScreen;
SCREENS.analisa.load = async () => (await import("./shared-analyses/screen.tsx")).AnalysesScreen;
