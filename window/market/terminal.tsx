import { lazy, Suspense, useEffect } from "react";
import { t } from "../../shared/i18n/t.ts";
import { userRest } from "../ai-control/guide/user-idle.ts";
import { windowApi } from "../base/api.ts";
import { IconButton } from "../base/widgets/button.tsx";
import { useCommands } from "../base/widgets/commands.ts";
import { Icon } from "../base/widgets/icons.tsx";
import { terminalOpen, toggleTerminal } from "../panels/open-terminal.ts";
import { type DockSide, marketSideOf, terminalBoxStore, toolboxBoxStore } from "../panels/panel-box.ts";
import { useMarket } from "./context.tsx";
import { chartOnly } from "./state.ts";

/** The emulator is large, and many never open it. */
const TerminalPanel = lazy(async () => ({ default: (await import("../terminal/panel.tsx")).TerminalPanel }));

const close = () => terminalOpen.set(false);

/** One of the terminal's places: it shows in the one where it is docked. */
export function TerminalPlace({ side }: { side: DockSide }) {
  const { symbol, baseName } = useMarket();
  const here = terminalBoxStore.usePart(marketSideOf) === side;
  if (!terminalOpen.use() || !here) return null;
  return (
    <Suspense>
      <TerminalPanel symbol={baseName(symbol)} onClose={close} />
    </Suspense>
  );
}

/** For the toolbar, while the rails and their button are out of sight. */
export function TerminalToggle() {
  const open = terminalOpen.use();
  if (!chartOnly.use()) return null;
  return (
    <IconButton
      label={open ? t("Tutup terminal (Ctrl+`)") : t("Buka terminal AI (Ctrl+`)")}
      aria-pressed={open}
      onClick={toggleTerminal}
    >
      <Icon name="terminal" size={18} />
    </IconButton>
  );
}

/** Terminal and toolbox are never open at once: the one that has just been opened stays. */
function keepApart(): () => void {
  const both = () => terminalOpen.get() && toolboxBoxStore.get().shown;
  const hideToolbox = () => both() && toolboxBoxStore.patch({ shown: false });
  hideToolbox();
  const stops = [terminalOpen.subscribe(hideToolbox), toolboxBoxStore.subscribe(() => both() && close())];
  return () => {
    for (const stop of stops) stop();
  };
}

/** A session that was opened for a scheduled task, or left by the page before, is not to work unseen. */
function showWaiting(): () => void {
  const look = async () => {
    const waiting = await windowApi.termWaiting();
    if (waiting.ok && waiting.data?.length) terminalOpen.set(true);
  };
  void look();
  return windowApi.onTermLaunch(() => void userRest().then(look));
}

/** What opens and closes the terminal, beside its buttons. */
export function TerminalSwitch(): null {
  useCommands([{ keys: "Ctrl+`", whileTyping: true, run: toggleTerminal }]);
  useEffect(keepApart, []);
  useEffect(showWaiting, []);
  return null;
}
