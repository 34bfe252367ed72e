import type { MessageBox } from "../../desktop/message-box.ts";
import { t } from "../../shared/i18n/t.ts";
import type { UpdateState } from "../../shared/update.ts";
import { checkUpdate, installId, platformName } from "./check.ts";

interface UpdateHooks {
  version: string;
  userData: string;
  /** Where releases are published: the user's choice, else the build's; empty for nowhere. */
  source: () => string;
  maker: string | undefined;
  /** Given the result of every check. */
  changed: (state: UpdateState) => void;
  log: (...parts: unknown[]) => void;
  now: () => number;
}

/** Knows whether a newer release was found the last time somebody looked. */
export class UpdateWatch {
  readonly #hooks: UpdateHooks;
  state: UpdateState;

  constructor(hooks: UpdateHooks) {
    this.#hooks = hooks;
    this.state = { state: "off", current: hooks.version, checkedAt: new Date(hooks.now()).toISOString() };
  }

  async check(): Promise<UpdateState> {
    const { version, userData, source, maker, changed, log, now } = this.#hooks;
    const ping = { installId: installId(userData), platform: platformName() };
    const state = await checkUpdate(source(), { current: version, ping, maker, fetch, now });
    this.state = state;
    if (state.state === "available") {
      log("update:", JSON.stringify({ latest: state.latest, location: state.location }));
    }
    changed(state);
    return state;
  }
}

interface UpdateBoxHooks {
  /** Answers the number of the pressed button. */
  ask: (box: MessageBox) => Promise<number>;
  openInBrowser: (address: string) => void;
  focusWindow: () => void;
}

/** The check that the user asks for outside the window, which answers in a message box. */
export async function trayUpdateCheck(updates: UpdateWatch, hooks: UpdateBoxHooks): Promise<void> {
  const { state, current, latest, notes, location, error } = await updates.check();
  const tell = (message: string, kind: MessageBox["kind"] = "info", detail?: string) =>
    hooks.ask({ kind, message, detail, buttons: [t("Tutup")] });

  if (state === "none") await tell(t("ZUV {version} sudah versi terbaru.", { version: current }));
  if (state === "error") await tell(t("Pembaruan belum bisa diperiksa"), "warning", error);
  if (state === "off") await tell(t("Pemeriksaan pembaruan mati di versi ini."));
  if (state !== "available") return;

  const pressed = await hooks.ask({
    kind: "info",
    message: t("ZUV {latest} tersedia", { latest: latest! }),
    detail: [t("Versi Anda {current}.", { current }), notes].filter(Boolean).join("\n\n"),
    buttons: [t("Buka halaman unduh"), t("Nanti")],
  });
  if (pressed !== 0) return;
  if (location?.startsWith("https://")) hooks.openInBrowser(location);
  else hooks.focusWindow();
}
