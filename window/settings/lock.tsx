/*
 * Draws the settings of the PIN lock from the state that `usePinState` gives, and sends each
 * change as a patch. Nothing is updated locally: a control moves when the new state arrives.
 * `useChange` sends the patches, asks for the PIN if the main process wants it, and keeps the last
 * error for `LockSettings` to show. Setting, changing or switching off the PIN itself goes another
 * way, through `PinDialog`, which `LockSettings` opens by its `mode`.
 */
import { type ReactNode, useState } from "react";
import { errorText } from "../../shared/error-text.ts";
import { type Phrase, t } from "../../shared/i18n/t.ts";
import type { PinConfig, PinView } from "../../shared/pin.ts";
import { windowApi } from "../base/api.ts";
import { isMac, lockKeys } from "../base/platform.ts";
import { Button } from "../base/widgets/button.tsx";
import { ErrorText } from "../base/widgets/error-text.tsx";
import { Select } from "../base/widgets/select.tsx";
import { Toast } from "../base/widgets/toast.tsx";
import { useBriefly } from "../base/widgets/use-briefly.ts";
import { pinProblemText, requirePin, usePinState } from "../pin/state.ts";
import { PinDialog, type PinDialogMode } from "./pin-dialog.tsx";
import { SettingRow, SettingSwitch, SettingsSection } from "./section.tsx";
import "./lock.css";

/**
 * The values are minutes, with 0 for never. The labels stay untranslated here and go through `t`
 * on each render, since this list is built only once, when the module loads.
 */
const IDLE_LOCK_CHOICES = [
  [0, "Tidak pernah"],
  [1, "1 menit"],
  [5, "5 menit"],
  [15, "15 menit"],
  [30, "30 menit"],
  [60, "1 jam"],
] as const satisfies readonly (readonly [PinConfig["idleMin"], Phrase])[];

const TOAST_MS = 2500;

type Change = (patch: Partial<PinConfig>) => void;

/** Sends a change to the main process. It shows only when it is pushed back, so a refused one never does. */
function useChange(): [Change, error: string | undefined] {
  // One error for all rows: the latest change decides what is shown.
  const [error, setError] = useState<string>();
  const change = async (patch: Partial<PinConfig>) => {
    // Takes away the message of an earlier attempt, so that it can't be read as the outcome of
    // this one.
    setError(undefined);
    // Sent at most twice. If the answer is "grant" and the PIN is then entered, the same patch
    // goes out again and its answer replaces the first. If the PIN is not given, the first answer
    // stands and is handled as a refusal.
    let answer = await windowApi.pinConfig(patch);
    // The PIN was last entered too long ago.
    if (answer.error === "grant" && (await requirePin(t("Masukkan PIN untuk mengubah pengaturan keamanan."), true))) {
      answer = await windowApi.pinConfig(patch);
    }
    // Covers every refusal, from the first attempt or the second. Success needs nothing here,
    // because the pushed state updates the controls.
    if (!answer.ok) setError(pinProblemText(answer.error));
  };
  // Callers don't wait for the result, so a call that rejects has to be caught here. It gives its
  // own error text, whereas refusals go through `pinProblemText`.
  return [(patch) => void change(patch).catch((error) => setError(errorText(error))), error];
}

interface SwitchRowProps {
  name: string;
  help?: string;
  /**
   * Only on-off fields that sit directly in `PinConfig` fit here, because the name becomes the key
   * of the patch: switching `onSleep` on sends `{ onSleep: true }`. The flags inside `ask` need a
   * nested patch and use `AskBox`.
   */
  field: "bio" | "onSleep" | "onMinimize" | "showAccount" | "hideNotes";
  on: boolean;
  off?: boolean;
  change: Change;
}

/**
 * `off` dims the row and disables the switch, but leaves `on` as it is, so a stored choice can
 * stay visible while it can't be changed.
 */
function SwitchRow({ name, help, field, on, off = false, change }: SwitchRowProps) {
  return (
    <SettingRow name={name} help={help} dim={off}>
      <SettingSwitch on={on} label={name} disabled={off} data={field} onChange={(next) => change({ [field]: next })} />
    </SettingRow>
  );
}

/**
 * Availability is checked first. Only when it is missing does the kind decide which explanation is
 * given, and anything other than "windows" gets the Touch ID one.
 */
function bioHelp({ bioAvailable, bioKind }: PinView): string {
  if (bioAvailable) return t("Sidik jari di Mac. Di Windows memakai Windows Hello. PIN tetap bisa dipakai.");
  return bioKind === "windows"
    ? t("Windows Hello belum bisa dipakai dari ZUV di versi ini. Buka dengan PIN.")
    : t("Komputer ini tidak punya Touch ID yang bisa dipakai. Buka dengan PIN.");
}

/**
 * The PIN switch calls `ask` instead of `change`: it opens a dialog and stays where it is, as it
 * shows `set`. A cancelled dialog therefore leaves it unmoved without any code to put it back.
 */
function WhenToLock({ pin, change, ask }: { pin: PinView; change: Change; ask(mode: PinDialogMode): void }) {
  // Without a PIN the other controls here are disabled. The biometric switch also needs the
  // hardware: with `cfg.bio` true but `bioAvailable` false it shows off, although the stored
  // choice is still on.
  const { set, cfg } = pin;
  const idle = t("Kunci otomatis saat tidak dipakai");
  return (
    <SettingsSection
      title={t("Kunci aplikasi")}
      tag={set ? t("PIN aktif") : t("PIN belum diatur")}
      tone={set ? "on" : undefined}
    >
      <SettingRow
        name="PIN"
        help={
          set
            ? t("6 angka. Diminta saat membuka ZUV dan saat ZUV terkunci.")
            : t("Atur PIN 6 angka untuk mengunci ZUV.")
        }
      >
        {set && <Button onClick={() => ask("change")}>{t("Ubah PIN")}</Button>}
        <SettingSwitch on={set} label="PIN" onChange={(on) => ask(on ? "set" : "off")} />
      </SettingRow>
      <SwitchRow
        name={pin.bioKind === "windows" ? t("Buka dengan Windows Hello") : t("Buka dengan Touch ID")}
        help={bioHelp(pin)}
        field="bio"
        on={set && cfg.bio && pin.bioAvailable}
        off={!set || !pin.bioAvailable}
        change={change}
      />
      <SettingRow name={idle} help={t("Dihitung dari klik atau ketikan terakhir di ZUV.")} dim={!set}>
        <Select
          label={idle}
          disabled={!set}
          value={cfg.idleMin}
          options={IDLE_LOCK_CHOICES.map(([value, label]) => ({ value, label: t(label) }))}
          onChange={(idleMin) => change({ idleMin })}
        />
      </SettingRow>
      <SwitchRow
        name={t("Kunci saat komputer tidur atau layar dikunci")}
        field="onSleep"
        on={cfg.onSleep}
        off={!set}
        change={change}
      />
      <SwitchRow
        name={t("Kunci saat ZUV diperkecil")}
        field="onMinimize"
        on={cfg.onMinimize}
        off={!set}
        change={change}
      />
      <SettingRow
        name={t("Kunci sekarang")}
        help={
          isMac()
            ? t("Bisa juga dari tombol gembok di bilah atas.")
            : t(
                "Bisa juga dari tombol gembok di bilah atas. Selagi Anda mengetik di Terminal AI, Ctrl+L tidak mengunci.",
              )
        }
        dim={!set}
      >
        <kbd className="lock-keys">{lockKeys()}</kbd>
        <Button disabled={!set} onClick={() => void windowApi.pinLockNow()}>
          {t("Kunci")}
        </Button>
      </SettingRow>
    </SettingsSection>
  );
}

/**
 * Doesn't look at whether a PIN is set, so these choices can be made before there is one.
 */
function WhileLocked({ cfg, change }: { cfg: PinConfig; change: Change }) {
  const orders = t("Order oleh AI");
  return (
    <SettingsSection title={t("Selama terkunci")}>
      <SettingRow
        name={orders}
        help={t(
          "Pantau dan Tim Trading AI tetap menganalisis. Pilih apakah order dari AI tetap dikirim selama ZUV terkunci. Yang ditahan tidak dikirim belakangan. AI tetap bisa menutup posisi, membatalkan order, mengubah TP, dan merapatkan stop, dan order bersyarat yang sudah menunggu tetap dikirim.",
        )}
      >
        <Select
          label={orders}
          value={cfg.aiOrders}
          options={[
            { value: "send", label: t("Tetap dikirim") },
            { value: "hold", label: t("Ditahan sampai dibuka") },
          ]}
          onChange={(aiOrders) => change({ aiOrders })}
        />
      </SettingRow>
      <SwitchRow
        name={t("Tampilkan nama akun di layar kunci")}
        help={t("Layar kunci tidak pernah menampilkan saldo atau isi posisi, hanya jumlah posisinya.")}
        field="showAccount"
        on={cfg.showAccount}
        change={change}
      />
      <SwitchRow
        name={t("Sembunyikan isi notifikasi desktop")}
        help={t('Notifikasi hanya bertuliskan "Ada pemberitahuan baru" sampai ZUV dibuka.')}
        field="hideNotes"
        on={cfg.hideNotes}
        change={change}
      />
    </SettingsSection>
  );
}

interface AskBoxProps {
  on: boolean;
  off: boolean;
  /**
   * May be left out for a box that can't be changed, like the last one in `AskAgain`. The input
   * still gets a handler, since React warns about a checked box without one.
   */
  onChange?(on: boolean): void;
  detail: string;
  children: ReactNode;
}

function AskBox({ on, off, onChange, detail, children }: AskBoxProps) {
  return (
    <label className="lock-ask">
      <input type="checkbox" checked={on} disabled={off} onChange={(event) => onChange?.(event.target.checked)} />
      <span>
        {children}
        <small>{detail}</small>
      </span>
    </label>
  );
}

/**
 * The patch is partial only at its top level, so each box sends the whole `ask` object with its
 * own flag replaced. With `{ risk: true, ai: false }`, ticking the AI box sends `{ risk: true, ai:
 * true }`. Sending the one flag alone would drop the other from the patch.
 */
function AskAgain({ pin: { set, cfg }, change }: { pin: PinView; change: Change }) {
  const { ask } = cfg;
  return (
    <SettingsSection title={t("Minta PIN lagi untuk")}>
      <p>
        {t(
          "Walau ZUV sedang terbuka, bagian ini tetap meminta PIN, paling sering sekali dalam 10 menit. Bawaannya mati supaya tidak memperlambat saat genting.",
        )}
      </p>
      <AskBox
        on={ask.risk}
        off={!set}
        onChange={(risk) => change({ ask: { ...ask, risk } })}
        detail={t("Lot maksimal, batas rugi harian, mode Sell/Buy")}
      >
        {t("Membuka Order dan risiko")}
      </AskBox>
      <AskBox
        on={ask.ai}
        off={!set}
        onChange={(ai) => change({ ask: { ...ask, ai } })}
        detail={t(
          "Juga membuka Terminal AI atau memberinya tugas, menyalakan pantauan dengan entry otomatis, dan memulai peluang Tim Trading AI yang otomatis, juga lewat alert",
        )}
      >
        {t("Membuka pengaturan AI")}
      </AskBox>
      <AskBox on off detail={t("Selalu, tidak bisa dimatikan")}>
        {t("Membuka bagian Keamanan ini")}
      </AskBox>
    </SettingsSection>
  );
}

/** The PIN lock: when it closes, what goes on behind it, and what asks for the PIN again. */
export function LockSettings() {
  const pin = usePinState();
  // Undefined means that no dialog is open. Otherwise it says which one: "set", "change" or "off".
  const [mode, setMode] = useState<PinDialogMode>();
  const [change, error] = useChange();
  const [toast, showToast] = useBriefly(TOAST_MS);
  // Has to come after all the hooks, because React needs the same hooks in the same order on every
  // render, also on those before the state is there.
  if (!pin) return null;
  return (
    <>
      <WhenToLock pin={pin} change={change} ask={setMode} />
      <WhileLocked cfg={pin.cfg} change={change} />
      <AskAgain pin={pin} change={change} />
      <SettingsSection>
        <p className="settings-hint">
          {t(
            "Kunci PIN menutup tampilan ZUV. Ini tidak menggantikan kata sandi akun komputer atau enkripsi disk: orang yang membuka berkas data ZUV langsung tetap bisa membacanya.",
          )}
        </p>
      </SettingsSection>
      {error && <ErrorText>{error}</ErrorText>}
      <Toast text={toast} />
      {mode && (
        <PinDialog
          mode={mode}
          pin={pin}
          onClose={() => setMode(undefined)}
          onDone={(text) => {
            // Only a finished dialog leads to a toast. Closing it by `onClose` clears the mode and
            // says nothing.
            setMode(undefined);
            showToast(text);
          }}
        />
      )}
    </>
  );
}
