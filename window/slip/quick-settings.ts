import { z } from "zod";
import { type Phrase, t } from "../../shared/i18n/t.ts";
import { failed, type IpcResult } from "../../shared/result.ts";
import type { EditableSettings, SettingsView } from "../../shared/settings.ts";
import { currentAccountKey, useAccountKey } from "../base/state/account-key.ts";
import { unlessHeld } from "../base/state/held-presses.ts";
import { saveSettings, settings, useSetting } from "../base/state/settings.ts";
import { stored } from "../base/state/stored.ts";
import { requireRiskPin } from "../pin/state.ts";

/** What the Sell and Buy buttons do. */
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

const chosenOn = (view: SettingsView, account: string) =>
  account === view.quickAccount ? view : view.quickElsewhere[account];

/** What sends without a slip on this account; none where the first click still asks. */
export function sendsAtOnce(view: SettingsView, account: string): QuickMode | undefined {
  const chosen = chosenOn(view, account);
  const mode = chosen && quickModeOf(chosen);
  return mode === "one" || (mode === "beast" && chosen?.beastSeen) ? mode : undefined;
}

/**
 * Whether no more goes out without a question by this mode than by what the active account has now. Beast that still asks
 * at the first click lets nothing out.
 */
export function isSafer(mode: QuickMode): boolean {
  const [view, account] = [settings.get(), currentAccountKey()];
  const now = view && account !== undefined && sendsAtOnce(view, account);
  return mode === "slip" || (mode === "one" && now === "beast");
}

/** Where that was chosen before LIVE was switched on, and nothing has been clicked since. */
const newlyLive = stored("zuv-newly-live", z.array(z.string()), []);

/** Called with the accounts on which a click sends at once, as LIVE is switched on; with none once it is off. */
export function noteNewlyLive(accounts: string[]): void {
  newlyLive.set(accounts);
}

/** Whether the user hasn't met yet that LIVE was switched on, however long ago. */
export const isNewlyLive = (account: string): boolean => newlyLive.get().includes(account);

export function meetLive(account: string): void {
  newlyLive.set(newlyLive.get().filter((one) => one !== account));
}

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

/**
 * What a press does without a question is chosen for the account on the screen, and for no other. That it asks again may
 * be chosen at any time.
 */
export function saveQuickChoice(patch: Partial<EditableSettings>): Promise<IpcResult<SettingsView>> {
  // While the PIN is typed, another account may become active.
  const quickAccount = currentAccountKey();
  const save = () => saveSettings({ ...patch, quickAccount });
  const saveWithPin = async () => {
    const reason = t("Masukkan PIN untuk mengubah Order dan risiko.");
    return (await requireRiskPin(reason)) ? save() : failed(reason);
  };
  // Without a mode, the bounds of the queue are what changes.
  const sendsMore = patch.quickBeast ?? patch.beastLimit ?? patch.beastAgeSec;
  const asksLess =
    sendsMore || (patch.oneClick && !isSafer("one")) || INSTANT_CLOSE_FLAGS.some(({ flag }) => patch[flag]);
  return asksLess ? unlessHeld(saveWithPin) : save();
}

/** Answers why it could not be saved. */
export async function saveQuickOrderSettings(change: QuickOrderChange): Promise<string | undefined> {
  const answer = await saveQuickChoice(quickOrderPatch(change));
  return answer.ok ? undefined : answer.error;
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

/** The buttons that close without a question on this account, by their names. */
export const closesAtOnce = (view: SettingsView, account: string): string[] =>
  INSTANT_CLOSE_FLAGS.filter(({ flag }) => chosenOn(view, account)?.[flag]).map(({ name }) => name());

export type InstantFlag = "instantClose" | "instantCloseAll" | "instantCloseEvery";

/** While the account changes, the settings may still be those of the one before. */
function useInstantFlag(flag: InstantFlag): boolean {
  const isOwn = useSetting("quickAccount", "") === useAccountKey();
  return useSetting(flag, false) && isOwn;
}
export const useInstantClose = (): boolean => useInstantFlag("instantClose");
export const useInstantCloseAll = (): boolean => useInstantFlag("instantCloseAll");
export const useInstantCloseEvery = (): boolean => useInstantFlag("instantCloseEvery");

/** The settings scroll to the instant closes once, and take it. */
export const focusQuickWish = stored("zuv-focus-quick", z.boolean(), false, { session: true });

export function openQuickOrderSettings(): void {
  focusQuickWish.set(true);
  location.hash = "/pengaturan/order/quick-close";
}
