import { PLACES, SCREENS, type ScreenRoute } from "../routes.ts";
import { type Answers, installApi, scene } from "./fake-api.ts";

installApi(Object.values(import.meta.glob<Answers>("./answers/*.ts", { eager: true })));

const widgets = async () => (await import("./widgets.tsx")).WidgetsScreen;
const frame = async () => (await import("./frame.tsx")).FrameScreen;
const symbols = async () => (await import("./symbols-screen.tsx")).SymbolsScreen;
Object.assign(SCREENS, { widgets, frame, symbols });

// "menu": every entry, also of screens that aren't written yet.
if (scene("menu")) {
  const routes: ScreenRoute[] = ["ringkasan", "pasar", "kalender", "analisa", "order", "alert", "otomasi", "tim"];
  for (const route of [...routes, "jurnal", "report", "analytic", "bantuan", "pengaturan"] as ScreenRoute[]) {
    SCREENS[route] ??= widgets;
  }
  Object.assign(PLACES, { chat: widgets, terminal: true, "pengaturan/ai": true, "pengaturan/app/mt5": true });
}
