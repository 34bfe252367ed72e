/*
 * Draws the terminal panel: its frame, the header with tabs and AI status, and the body with the
 * active tab's screen. Sessions and tabs live in stores outside the component, so closing the
 * panel unmounts the view alone. On mounting it adopts waiting sessions before it thinks of
 * opening a new tab. While a PIN is awaited, the body stays mounted but is told it is closed, and
 * the tab strip and session buttons are left out.
 */
import { type CSSProperties, type SyntheticEvent, useEffect, useLayoutEffect, useRef } from "react";
import { t } from "../../shared/i18n/t.ts";
import { AccountTag } from "../account/widgets.tsx";
import { useApp } from "../base/app-context.ts";
import { AI_ALLOW, AI_DENY } from "../base/widgets/ai-marks.ts";
import { Button, IconButton } from "../base/widgets/button.tsx";
import { focusAlong, pathOf } from "../base/widgets/focus.ts";
import { Icon } from "../base/widgets/icons.tsx";
import { StatusChip } from "../base/widgets/status-chip.tsx";
import { useDarkScheme } from "../base/widgets/use-dark-scheme.ts";
import { noteTerminalUse, openTerminal, useTerminalWaitsForPin } from "../panels/open-terminal.ts";
import { terminalBoxStore } from "../panels/panel-box.ts";
import { PanelPlaceMenu } from "../panels/panel-place-menu.tsx";
import { type PanelMinimums, usePanelBox } from "../panels/use-panel-box.ts";
import { bannerVersion } from "./banner.ts";
import { TerminalBody } from "./body.tsx";
import { LEAST_HEIGHT, useDockedHeight } from "./height.tsx";
import { schemeInUse, terminalPrefs, terminalTheme } from "./look/prefs.ts";
import type { TerminalTheme } from "./look/schemes.ts";
import { activeEmulator, adoptWaitingSessions } from "./sessions.ts";
import { useStarter } from "./starter/cards.tsx";
import { AiStarter, HintsButton } from "./starter/starter.tsx";
import { TabStrip } from "./tab-strip.tsx";
import { activeTab, newTerminalTab, terminalTabs } from "./tabs.ts";
import "../panels/panel-frame.css";
import "./panel.css";

/**
 * `h` shares its limit with the docked grip, so the two can't disagree about the least height.
 */
const LEAST: PanelMinimums = { h: LEAST_HEIGHT, w: 380, fw: 480, fh: 240 };

/** The panel's controls take their colours from the terminal's; panel.css mixes the rest. */
const tokensOf = (theme: TerminalTheme): CSSProperties & Record<`--${string}`, string> => ({
  "--surface": theme.background,
  "--ink": theme.foreground,
  "--accent": theme.green,
  "--warn": theme.yellow,
  "--loss": theme.red,
});

/**
 * The version is empty until the status has arrived, and is set again then. A banner reads it
 * once, when it is written, so a later value doesn't change one already on the screen.
 */
function useBannerVersion(): void {
  const version = useApp().status?.app.version ?? "";
  // Before a screen is mounted and writes its banner.
  useLayoutEffect(() => bannerVersion.set(version), [version]);
}

/**
 * The order matters: adopted sessions become tabs of their own, and only if there are still none
 * is a shell opened. Asked the other way round, a waiting session would get an empty shell beside
 * it. Opening the panel again with tabs in place adds nothing.
 */
async function findTabs(): Promise<void> {
  await adoptWaitingSessions();
  if (terminalTabs.get().tabs.length === 0) newTerminalTab();
}

/**
 * The account is named only where there are several to confuse. The link about paused orders
 * carries `AI_DENY`, unlike the two marks before it.
 */
function AiStatus() {
  const { status, accounts, active, connected } = useApp();
  return (
    <>
      {accounts.length > 1 && (
        <span className="tm-status" title={t("AI bekerja di akun ini bila Anda tidak menyebut akun lain.")}>
          <AccountTag a={active} />
        </span>
      )}
      <span className="tm-status" title={t("Tool ZUV yang bisa dipakai AI di terminal ini.")}>
        <StatusChip
          tone={connected ? "waiting" : "unsure"}
          text={connected ? t("AI siap") : t("EA belum tersambung")}
        />
      </span>
      {status?.aiPause && (
        <a
          className="tm-paused"
          href="#/pengaturan/ai/jeda"
          title={t("AI tidak bisa mengirim, mengubah, atau menutup apa pun sampai dilanjutkan di Pengaturan > AI.")}
          {...AI_DENY}
        >
          {accounts.length > 1 ? t("Order AI dijeda di semua akun") : t("Order AI dijeda")}
        </a>
      )}
    </>
  );
}

function SessionButtons() {
  const tab = terminalTabs.usePart(activeTab);
  const clear = () => {
    activeEmulator()?.clear();
    // The click has moved the keyboard to the button, so it is handed back to the screen. Without
    // an emulator both calls do nothing.
    activeEmulator()?.focus();
  };
  return (
    <>
      {tab && <AiStarter tab={tab} />}
      {tab && <HintsButton tab={tab} />}
      <IconButton small label={t("Bersihkan layar")} onClick={clear}>
        <Icon name="backspace" size={16} />
      </IconButton>
    </>
  );
}

/**
 * If `openTerminal` answers false, the focus stays where it is. The emulator is looked up inside
 * the frame's callback, so it is the one of the tab in front by then.
 */
async function openAgain(): Promise<void> {
  // Once the question of the PIN is gone, which keeps the keyboard.
  if (await openTerminal()) requestAnimationFrame(() => activeEmulator()?.focus());
}

/** Stands before a panel that was left open, or that a scheduled task has opened. */
const WaitsForPin = () => (
  <div className="tm-waits" {...AI_DENY}>
    <p role="status">{t("Terminal AI beberapa menit tidak dipakai. AI di dalamnya tetap bekerja.")}</p>
    <Button kind="main" onClick={() => void openAgain()}>
      {t("Masukkan PIN")}
    </Button>
  </div>
);

/** The user's shells, and the AI programs in them. It only shows them: they go on while it is closed. */
export function TerminalPanel({ symbol, onClose }: { symbol: string; onClose(): void }) {
  const box = terminalBoxStore.use();
  const prefs = terminalPrefs.use();
  const dark = useDarkScheme();
  const element = useRef<HTMLElement>(null);
  const { side, moving, style, drag, resize, raise } = usePanelBox(
    "terminal",
    box,
    terminalBoxStore.patch,
    element,
    LEAST,
  );
  // Called on every side, since hooks may not be conditional; its height and grip are used only
  // when the panel is docked at the bottom.
  const { height, grip, maximised, setMaximised } = useDockedHeight(element);
  const waits = useTerminalWaitsForPin();
  // Counts as use only what a person does: events dispatched by a script have `isTrusted` false.
  // Presses on a panel that waits for its PIN don't count either. It hangs on the capture phase,
  // so a child that stops propagation, as the grip does with arrow keys, can't hide a press.
  const use = ({ isTrusted }: SyntheticEvent) => isTrusted && !waits && noteTerminalUse();
  useBannerVersion();
  useStarter();
  // `void` keeps the promise from being returned, which React would take for a cleanup function.
  useEffect(() => void findTabs(), []);
  useEffect(() => {
    // Before a shell takes the keyboard. Never back to a button: the next Enter may still be meant for the shell.
    const path = pathOf(document.activeElement).filter((place) => !(place instanceof HTMLButtonElement));
    // Focus falls to the body when the element that had it is removed. If it is anywhere else by
    // now, the user has put it there and it is left alone.
    return () => {
      if (document.activeElement === document.body) focusAlong(path);
    };
  }, []);

  // Docked at the bottom, the panel takes its height from `useDockedHeight` and offers to
  // maximise. On any other side its style and the resizing handle come from `usePanelBox`.
  const below = side === "bottom";
  const close = t("Tutup terminal (Ctrl+`)");
  return (
    <section
      ref={element}
      className={moving ? "tm panel-frame panel-frame-moving" : "tm panel-frame"}
      aria-label={t("Terminal")}
      data-ai-region="terminal"
      data-side={side}
      data-pos={box.pos}
      data-scheme={schemeInUse(prefs, dark)}
      style={{ ...(below ? { height } : style), ...tokensOf(terminalTheme(prefs, dark)) }}
      onPointerDown={raise}
      onPointerDownCapture={use}
      onKeyDownCapture={use}
    >
      {below ? grip : <div className="panel-frame-grip" onPointerDown={resize} />}
      <header className="tm-head" {...AI_ALLOW} onPointerDown={drag}>
        {!waits && <TabStrip />}
        <div className="tm-actions">
          <AiStatus />
          {!waits && <SessionButtons />}
          <PanelPlaceMenu
            box={box}
            set={terminalBoxStore.patch}
            label={t("Menu Terminal")}
            hide={{ label: close, run: onClose }}
          />
          {below && (
            <IconButton
              small
              label={maximised ? t("Kecilkan terminal") : t("Perbesar terminal")}
              onClick={() => setMaximised(!maximised)}
            >
              <Icon name={maximised ? "restore" : "maximise"} size={16} />
            </IconButton>
          )}
          <IconButton small label={close} onClick={onClose}>
            <Icon name="t-no" size={16} />
          </IconButton>
        </div>
      </header>
      <div className="tm-room">
        <TerminalBody symbol={symbol} closed={waits} />
        {waits && <WaitsForPin />}
      </div>
    </section>
  );
}
