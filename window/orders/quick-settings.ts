import { type Phrase, t } from "../../shared/i18n/t.ts";
import type { EditableSettings } from "../../shared/settings.ts";
import { windowApi } from "../api.ts";
import { useFollowedSetting } from "./followed-setting.ts";

/**
 * What the Sell and Buy buttons and the close buttons do. Screens read these settings when they appear and then follow
 * window events, so that a change reaches all of them at once.
 */
export type QuickMode = "slip" | "one" | "beast";

export const QUICK_MODES = [
  {
    id: "slip",
    name: () => t("Slip konfirmasi"),
    about: "Membuka slip konfirmasi dulu. Order baru dikirim setelah Anda menyetujuinya.",
  },
  {
    id: "one",
    name: () => "One-click",
    about: "Satu klik langsung mengirim. Tombol terkunci sampai order itu selesai.",
  },
  {
    id: "beast",
    name: () => "Beast",
    about:
      "Satu klik langsung mengirim, dan Anda bisa terus mengklik. Order dikirim bergiliran; hasilnya menyusul di baris bawah chart.",
  },
] as const satisfies readonly { id: QuickMode; name(): string; about: Phrase }[];

export const quickModeOf = ({ quickBeast, oneClick }: Pick<EditableSettings, "quickBeast" | "oneClick">): QuickMode =>
  quickBeast ? "beast" : oneClick ? "one" : "slip";

export interface QuickOrderChange {
  mode?: QuickMode;
  /** Clicks that may wait in the queue. */
  limit?: number;
  /** Seconds after which a waiting click is dropped. */
  ageSec?: number;
}

export function quickOrderPatch({ mode, limit, ageSec }: QuickOrderChange): Partial<EditableSettings> {
  return {
    ...(mode && { quickBeast: mode === "beast", oneClick: mode === "one", beastSeen: true }),
    ...(limit !== undefined && { beastLimit: limit }),
    ...(ageSec !== undefined && { beastAgeSec: ageSec }),
  };
}

/** Answers why it could not be saved. */
export async function saveQuickOrderSettings(change: QuickOrderChange): Promise<string | undefined> {
  const answer = await windowApi.saveSettings(quickOrderPatch(change));
  if (!answer.ok) return answer.error;
  dispatchEvent(new Event("zuv:quick-mode"));
  return undefined;
}

export const INSTANT_CLOSE_FLAGS = [
  {
    flag: "instantClose",
    name: () => `TAKE CUAN / ${t("TUTUP")}`,
    about: "Tanda silang di satu posisi: di tab Posisi, di garis posisi chart, dan di Ringkasan.",
    warning: "Satu klik langsung menutup posisi itu, untung maupun rugi.",
    classes: { box: "instant-box", confirm: "instant-yes", on: "instant-on" },
  },
  {
    flag: "instantCloseAll",
    name: () => "TAKE CUANS",
    about: "Semua posisi untung yang sedang tampil.",
    warning: "Satu klik langsung menutup semua posisi untung yang sedang tampil.",
    classes: { box: "instant-all-box", confirm: "instant-all-yes", on: "instant-all-on" },
  },
  {
    flag: "instantCloseEvery",
    name: () => t("TUTUP SEMUA"),
    about: "Semua posisi yang sedang tampil, untung maupun rugi.",
    // The settings warn of this one at greater length.
    warning: undefined,
    classes: { box: "instant-every-box", confirm: "instant-every-yes", on: "instant-every-on" },
  },
] as const satisfies readonly { flag: InstantFlag; name(): string; about: Phrase; warning?: Phrase; classes: object }[];

export type InstantFlag = "instantClose" | "instantCloseAll" | "instantCloseEvery";

const INSTANT_EVENTS = {
  instantClose: "zuv:instant-close",
  instantCloseAll: "zuv:instant-close-all",
  instantCloseEvery: "zuv:instant-close-every",
} as const;

/** Sent with the new value after it was saved. */
export const instantCloseEvent = (flag: InstantFlag): string => INSTANT_EVENTS[flag];

export const useInstantFlag = (flag: InstantFlag): boolean => useFollowedSetting(flag, false, instantCloseEvent(flag));
export const useInstantClose = (): boolean => useInstantFlag("instantClose");
export const useInstantCloseAll = (): boolean => useInstantFlag("instantCloseAll");
export const useInstantCloseEvery = (): boolean => useInstantFlag("instantCloseEvery");

/** "1" under it in the session's storage: the settings scroll to the instant closes once, and remove it. */
export const FOCUS_QUICK_KEY = "zuv-focus-quick";

export function openQuickOrderSettings(): void {
  try {
    sessionStorage.setItem(FOCUS_QUICK_KEY, "1");
  } catch {
    // They open at their top, then.
  }
  location.hash = "/pengaturan/order";
}
