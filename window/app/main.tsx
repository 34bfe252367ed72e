import "../base/tokens.css";
import "../base/base.css";
import { createRoot } from "react-dom/client";
import { z } from "zod";
import { getLang, setLang } from "../../shared/i18n/t.ts";
import { SPOKEN_LANGUAGE } from "../../shared/settings.ts";
import { uiAudit } from "../ai-control/map/audit.ts";
import { windowApi } from "../base/api.ts";
import { ErrorBoundary } from "../base/error-boundary.tsx";
import { routeFromHash, SCREENS } from "../base/routes.ts";
import { openStorage } from "../base/state/storage.ts";
import { stored } from "../base/state/stored.ts";
import { AppRoot } from "./app-root.tsx";
import { loadView } from "./view.tsx";

const asked = new URLSearchParams(location.hash.split("?")[1]);
// The printable guide also opens outside the program, where there is no api.
setLang(windowApi?.lang ?? asked.get("lang"));
document.documentElement.lang = getLang();

addEventListener("unhandledrejection", (event) => console.error("[zuv] unhandled rejection:", event.reason));

// For the developer's console.
Object.assign(globalThis, { __zuvUiAudit: uiAudit });

const spoken = stored(SPOKEN_LANGUAGE, z.string(), "");

const root = document.getElementById("root")!;
if (location.hash.startsWith("#/cetak-panduan")) {
  (await import("../help/print/root.tsx")).showPrintableGuide(root, asked);
} else {
  await openStorage(windowApi);
  if (spoken.get() !== getLang()) spoken.set(getLang());
  // Waits for the screen's code, so that the first frame shows the screen. If that fails, the screen itself says so.
  await loadView(SCREENS[routeFromHash()].load).catch(() => {});

  createRoot(root).render(
    <ErrorBoundary scope="app">
      <AppRoot />
    </ErrorBoundary>,
  );

  // The largest screen, and the one that is opened most: its code is read before it is asked for.
  requestIdleCallback(() => void loadView(SCREENS.pasar.load).catch(() => {}));
}
