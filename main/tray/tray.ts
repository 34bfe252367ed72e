/*
 * Turns the program's state into the entries of a menu in the menu bar. `trayMenu` is a plain
 * function of a view and its actions, which is why it can be tested alone; `showTray` collects
 * both from the shell. It does so anew whenever the menu is asked for, so nothing here has to
 * follow changes of accounts, connection or lock.
 */
import type { Application } from "../../desktop/application.ts";
import { type MenuEntry, showMenuBarItem } from "../../desktop/menu-bar.ts";
import { openLink } from "../../desktop/opening.ts";
import { t } from "../../shared/i18n/t.ts";
import type { AccountView } from "../../shared/status.ts";
import type { Shell } from "../shell.ts";
import { trayUpdateCheck } from "../updates/watch.ts";
import { ACCOUNT, DOT_OFF, DOT_ON, MARKET, QUIT, TRAY, UPDATE } from "./icons.ts";

/**
 * macOS draws a template picture in the menu's own colour and uses just its shape. The two
 * connection dots pass false to keep the colours they have.
 */
const picture = (png: string, template = true) => ({ png: Buffer.from(png, "base64"), template });

interface TrayView {
  /** The active account's expert is connected. */
  connected: boolean;
  /**
   * Undefined without a runtime, and also when no account in the list has the active key.
   */
  active: AccountView | undefined;
  accounts: AccountView[];
}

export interface TrayActions {
  openMarket: () => void;
  /** None while there is nothing to lock. */
  lock: (() => void) | undefined;
  /**
   * Takes the account's `key`, not the label that the menu shows.
   */
  setActive: (account: string) => void;
  checkUpdate: () => void;
  quit: Application["quit"];
}

export function trayMenu(view: TrayView, actions: TrayActions): (MenuEntry | "separator")[] {
  const { connected, active, accounts } = view;
  // Stays undefined without an active account, so the first entry has no detail. An empty server
  // is dropped along with its comma: "Akun Utama, A" becomes "Akun Utama".
  const account = active && [t("Akun {label}", { label: active.label }), active.server].filter(Boolean).join(", ");
  const choices = accounts.map(
    ({ key, label, demo, online, server }): MenuEntry => ({
      label: demo ? `${label} (Demo)` : label,
      detail: online ? server : t("Belum tersambung"),
      checked: key === active?.key,
      // Choosing the active account again is ignored, which spares a needless switch and status
      // push.
      onClick: () => key !== active?.key && actions.setActive(key),
    }),
  );
  return [
    {
      label: connected ? t("Terhubung") : t("Belum terhubung"),
      detail: account,
      icon: picture(connected ? DOT_ON : DOT_OFF, false),
    },
    "separator",
    { label: t("Pasar"), icon: picture(MARKET), onClick: actions.openMarket },
    ...(actions.lock ? [{ label: t("Kunci ZUV"), shortcut: "l", onClick: actions.lock }] : []),
    ...(choices.length > 0 ? [{ label: t("Ganti akun"), icon: picture(ACCOUNT), submenu: choices }] : []),
    "separator",
    { label: t("Cek pembaruan…"), icon: picture(UPDATE), onClick: actions.checkUpdate },
    "separator",
    { label: t("Keluar"), icon: picture(QUIT), onClick: actions.quit },
  ];
}

/** On macOS the program stays in the menu bar when its window is away. */
export function showTray(shell: Shell): void {
  if (!shell.staysInBackground) return;
  const { app, pin, status, asShown, focus, log } = shell;

  const shown = async (account: AccountView): Promise<AccountView> => {
    const { label, server } = account;
    // Names go through `asShown` before they reach a menu. The key is left alone, because the
    // active account is found by it and `setActive` needs it.
    return { ...account, label: await asShown(label), server: await asShown(server) };
  };
  const view = async (): Promise<TrayView> => {
    const rt = shell.services.runtime;
    // Before the runtime exists the list is empty, and the menu then says "not connected" and
    // offers no accounts.
    const accounts = await Promise.all((rt ? status.accounts(rt) : []).map(shown));
    // Looked up in the converted list, so the top entry and the submenu show the same name.
    const active = accounts.find(({ key }) => key === rt?.active);
    return { connected: active?.online ?? false, active, accounts };
  };
  // A function, since whether locking is offered depends on the moment: a PIN must be set and not
  // already locked.
  const actions = (): TrayActions => ({
    openMarket: () => void focus().then(() => shell.asking.tell("onNavigate", "pasar")),
    lock: pin.isSet && !pin.isLocked ? () => void pin.lock("manual") : undefined,
    setActive: (account) => {
      shell.services.runtime?.setActive(account);
      log("account made active from the menu bar:", account);
      // Comes after the change, so that what is pushed can already hold the new active account.
      status.push();
    },
    checkUpdate: () => {
      const openInBrowser = (address: string) => shell.noted(openLink(address));
      const box = { ask: shell.ask, openInBrowser, focusWindow: () => void focus() };
      // Nothing waits for this check, so a failure has to be caught here or it would be an
      // unhandled rejection.
      trayUpdateCheck(shell.updates, box).catch((error) => log("update:", error));
    },
    quit: () => app.quit(),
  });
  const icon = Buffer.from(TRAY, "base64");
  showMenuBarItem({ icon, tooltip: "Zuvara", menu: async () => trayMenu(await view(), actions()) });
}
