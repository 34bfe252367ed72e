/*
 * Lets the user set what an AI may click, in two parts: kinds that a preset fills in, and risky
 * ones that are set one by one. Every control reports a partial change to its part's `change`,
 * which merges it into the saved permissions. The controls show the permissions from `view`, not a
 * copy of their own; only `StepLimit` holds text back while it is being typed. A last block lists,
 * as fixed text, what no choice here covers.
 */
import { useState } from "react";
import { AI_UI_PRESETS } from "../../../shared/ai-presets.ts";
import { t } from "../../../shared/i18n/t.ts";
import type { SettingsView, UiPermissions } from "../../../shared/settings.ts";
import { typedNumber } from "../../base/numbers.ts";
import { ErrorText } from "../../base/widgets/error-text.tsx";
import { Icon } from "../../base/widgets/icons.tsx";
import { Select } from "../../base/widgets/select.tsx";
import { SettingRow } from "../section.tsx";
import { useSave } from "../use-save.ts";
import { type KindRow, matchingPreset, PRESET_KINDS, PRESETS, RISKY_KINDS, slipOverrules } from "./permission-kinds.ts";

/** What an AI that may act does freely, what it asks first, and what it never does. */
export function Permissions({ view }: { view: SettingsView }) {
  return (
    <>
      <PresetPermissions permissions={view.aiUiPermissions} />
      <RiskyPermissions view={view} />
      <AlwaysYours />
    </>
  );
}

/**
 * Takes only the keys that change: a whole preset, one kind or one step limit.
 */
type Change = (changed: Partial<UiPermissions>) => void;

/**
 * Each part calls this for itself, so a save that fails shows its error in the part where the user
 * made the change.
 */
function useChange(): [change: Change, error: string | undefined] {
  const { save, error } = useSave();
  // Merges into the settings that `save` hands over, not into those last rendered. The inner
  // spread is needed because `aiUiPermissions` is given as a whole: without it, changing one kind
  // would drop all the others.
  return [(changed) => void save((now) => ({ aiUiPermissions: { ...now.aiUiPermissions, ...changed } })), error];
}

function PresetPermissions({ permissions }: { permissions: UiPermissions }) {
  const [change, error] = useChange();
  // Worked out on each render. Moving one of the preset's kinds away from its value releases the
  // button and shows the tag for a custom mix; moving it back presses the button again.
  const preset = matchingPreset(permissions);
  return (
    <div className="settings-part ai-permissions">
      <h4>
        {t("Yang perlu ditanyakan dulu")}
        {!preset && <span className="settings-tag">{t("Kustom")}</span>}
      </h4>
      <fieldset className="ai-presets" aria-label={t("Preset izin")}>
        {PRESETS.map(({ id, name, about }) => (
          <button key={id} type="button" aria-pressed={id === preset} onClick={() => change(AI_UI_PRESETS[id])}>
            <b>{t(name)}</b>
            <span className="settings-hint">{t(about)}</span>
          </button>
        ))}
      </fieldset>
      <p className="settings-hint">
        {t("Pilihan ini tidak mengatur klik pada order dan posisi: itu ada di bagian berikutnya.")}
      </p>
      {error && <ErrorText>{error}</ErrorText>}
      <SettingRow name={t("Pindah layar, buka panel dan tab")}>
        <span className="ai-fixed">{t("Selalu tanpa tanya")}</span>
      </SettingRow>
      <KindRows rows={PRESET_KINDS} permissions={permissions} change={change} />
      <StepLimit
        name={t("Batas langkah per menit")}
        help={t("0 berarti tanpa batas")}
        saved={permissions.stepsPerMinute}
        most={600}
        onSave={(stepsPerMinute) => change({ stepsPerMinute })}
      />
      <StepLimit
        name={t("Batas langkah per sesi")}
        help={t(
          "Saat tercapai AI berhenti sampai Anda menekan Lanjutkan. Sebelum itu, hitungan mulai lagi setelah 30 detik tanpa langkah. 0 berarti tanpa batas.",
        )}
        saved={permissions.stepsPerSession}
        most={5000}
        onSave={(stepsPerSession) => change({ stepsPerSession })}
      />
    </div>
  );
}

/**
 * Needs the whole view and not just the permissions, because the note at the end also depends on
 * how the terminal may act and how its orders are sent.
 */
function RiskyPermissions({ view }: { view: SettingsView }) {
  const [change, error] = useChange();
  return (
    <div className="settings-part ai-permissions">
      <div>
        <h4>{t("Order, posisi, risiko, dan Terminal")}</h4>
        <p className="settings-hint">
          {t(
            "Hanya mengatur klik di jendela. Tanpa mengklik, AI di Terminal mengirim order sesuai “Order dari AI di Terminal”, dan aplikasi luar yang tersambung selalu bisa mengirim. Simulasi, batas risiko, dan tombol darurat menahan semuanya.",
          )}
        </p>
        <p className="settings-hint">
          {t(
            "Tidak ikut preset. Yang dikirim lewat klik AI tercatat sebagai milik AI: tombol darurat menghentikannya, dan muncul di Aktivitas AI.",
          )}
        </p>
      </div>
      <KindRows rows={RISKY_KINDS} permissions={view.aiUiPermissions} change={change} />
      {error && <ErrorText>{error}</ErrorText>}
      {slipOverrules(view) && (
        <div className="settings-note">
          {t(
            'AI di Terminal sedang diatur "Saya tinjau di slip", jadi ia tidak mengklik tombol order atau posisi. Klik AI Chat dan aplikasi luar mengikuti pilihan di atas.',
          )}
        </div>
      )}
    </div>
  );
}

/**
 * Both parts use it, so a kind has the same three answers everywhere. A choice is passed on at
 * once as a change of that one key, and the select moves when the new permissions come back
 * through `permissions`.
 */
function KindRows({ rows, permissions, change }: { rows: KindRow[]; permissions: UiPermissions; change: Change }) {
  return rows.map(({ kind, name, about }) => (
    <SettingRow key={kind} name={t(name)} help={about && t(about)}>
      <Select
        label={t(name)}
        value={permissions[kind]}
        options={[
          { value: "auto", label: t("Tanpa tanya") },
          { value: "ask", label: t("Tanya dulu") },
          { value: "never", label: t("Tidak boleh") },
        ]}
        onChange={(chosen) => change({ [kind]: chosen })}
      />
    </SettingRow>
  ));
}

interface StepLimitProps {
  name: string;
  help: string;
  saved: number;
  /**
   * The highest number allowed, itself included.
   */
  most: number;
  onSave(steps: number): void;
}

/** Saved on Enter or when the field is left: typing 601 passes 6 and 60, and an empty field is not "no limit". */
function StepLimit({ name, help, saved, most, onSave }: StepLimitProps) {
  // Undefined while nobody is typing, and the field then shows `saved`. An empty string is
  // different: the user has cleared the field, and it must stay empty on screen.
  const [typed, setTyped] = useState<string>();
  // An empty field falls back to `saved`. Rounding comes before the range check, so with `most` at
  // 600 a typed 600,4 counts as 600 and passes, while 600,6 becomes 601 and fails. Text such as
  // "five" isn't taken for empty and fails the check.
  const steps = Math.round(typedNumber(typed ?? "") ?? saved);
  const valid = steps >= 0 && steps <= most;
  // Dropping the typed text puts a wrong entry back to the saved number when the field is left.
  // Enter only gets here with a valid number, so a wrong one stays to be corrected. Leaving the
  // field after Enter saves nothing more, because without typed text `steps` equals `saved`.
  const take = () => {
    setTyped(undefined);
    if (valid && steps !== saved) onSave(steps);
  };
  return (
    <SettingRow name={name} help={help}>
      {!valid && (
        <span className="settings-hint loss" role="alert">
          {t("Isi angka 0 sampai {most}.", { most })}
        </span>
      )}
      <input
        inputMode="numeric"
        aria-label={name}
        aria-invalid={!valid}
        value={typed ?? saved}
        onChange={(event) => setTyped(event.target.value)}
        onBlur={take}
        onKeyDown={(event) => event.key === "Enter" && valid && take()}
      />
    </SettingRow>
  );
}

/**
 * The texts read no setting, so a change to what an AI is kept from has to be made here by hand as
 * well, in the summary and in the list.
 */
function AlwaysYours() {
  const [open, setOpen] = useState(false);
  return (
    <div className="settings-note ai-yours">
      <h4>
        <Icon name="t-lock" size={15} />
        {t("Selalu milik Anda")}
      </h4>
      <p>
        {t(
          "Mode LIVE, one-click, akun, API key, setelan AI, dan mengetik di kolom pesan AI Chat, apa pun pilihan di atas.",
        )}{" "}
        <button type="button" className="link" aria-expanded={open} onClick={() => setOpen(!open)}>
          {open ? t("Tutup rincian") : t("Lihat rincian")}
        </button>
      </p>
      {open && (
        <ul>
          <li>{t("Mode LIVE atau simulasi, setelan one-click, tombol darurat, dan setelan izin ini sendiri.")}</li>
          <li>{t("Akun, API key, dan token Telegram.")}</li>
          <li>{t("Mengetik ke masukan AI Chat.")}</li>
          <li>{t('Mengunduh atau memasang pembaruan, dan "Mulai ulang MT5".')}</li>
        </ul>
      )}
    </div>
  );
}
