/*
 * Draws the settings of the AI team: how it works, which models it uses and on which real accounts
 * it sends orders. The stored team settings are read once at the top and passed down, and the
 * parts keep no copy of these values. A control hands its one changed field to useTeamChange,
 * which merges it into the current settings and saves at once, so there is no save button. What
 * the controls show therefore moves when the stored settings do.
 */
import { t } from "../../../shared/i18n/t.ts";
import type { TeamSettings } from "../../../shared/settings.ts";
import { ErrorText } from "../../base/widgets/error-text.tsx";
import { Field } from "../../base/widgets/field.tsx";
import { Icon } from "../../base/widgets/icons.tsx";
import { SegmentedChoice } from "../../base/widgets/segmented-choice.tsx";
import { Select } from "../../base/widgets/select.tsx";
import { MODE_LABELS, modeOptions, sentences } from "../../team/texts.ts";
import { SettingRow, SettingSwitch, SettingsSection } from "../section.tsx";
import { useSettings } from "../use-settings.ts";
import { RealAccounts } from "./team-accounts.tsx";
import { useTeamChange, withStored } from "./team-change.ts";
import { RoleModels } from "./team-models.tsx";
import "./team.css";

/**
 * Turns plain numbers into options whose label is the number itself, for choices without a special
 * wording.
 */
const figures = (values: number[]) => values.map((value) => ({ value, label: String(value) }));

/** How the AI team works, with which models, and where its orders are real. */
export function TeamSettingsSection() {
  // Undefined until the settings have loaded. The heading and the introduction are drawn anyway,
  // while the tag and the controls wait, so none of them shows a made-up value.
  const team = useSettings().view?.team;
  return (
    <SettingsSection title={t("Tim Trading AI")} tag={team && t(MODE_LABELS[team.mode])} id="tim">
      <p>
        {t(
          "Beberapa AI dengan tugas terpisah mengerjakan satu peluang. Hanya Anda yang bisa mengubah bagian ini; AI tidak punya alat untuk menyentuhnya.",
        )}
      </p>
      {team && (
        <>
          <WayOfWorking team={team} />
          <RoleModels team={team} />
          <RealAccounts allowed={team.sendAccounts} />
          <div className="settings-note team-fence">
            <Icon name="t-lock" size={15} />
            {t(
              "Batas risiko Anda (lot, rugi harian, jumlah entry) tetap berlaku di atas semua keputusan tim, di mode apa pun.",
            )}
          </div>
        </>
      )}
    </SettingsSection>
  );
}

/**
 * The rows share one useTeamChange, so a failed save of whichever row is reported in the same
 * place, below the last one. The approval time passes through withStored, so that a stored time
 * outside the usual four still has a button: 45 gives 5, 15, 30, 45, 60.
 */
function WayOfWorking({ team }: { team: TeamSettings }) {
  // The functions given to change return just the field that differs; the other team settings are
  // taken over from the stored ones. Returning a whole team built from the prop could write back
  // old values.
  const [change, error] = useTeamChange();
  return (
    <>
      <SettingRow
        name={t("Mode")}
        help={
          team.mode === "auto"
            ? `${t("Otomatis: aplikasi mengirim order setelah manajer risiko menyetujui.")} ${t("Berlaku untuk peluang baru; yang sudah ada tetap pada modenya.")}`
            : `${t("Penasihat: tim berhenti sebelum order dan Anda menekan Eksekusi.")} ${t("Saat Anda beralih ke sini, peluang yang berjalan dan terjadwal ikut, selama ordernya belum terkirim.")}`
        }
      >
        <SegmentedChoice
          label={t("Mode")}
          value={team.mode}
          options={modeOptions()}
          onChange={(mode) => change(() => ({ mode }))}
        />
      </SettingRow>
      <SettingRow
        name={t("Peran penentang")}
        help={t("Satu AI lagi mencari kelemahan rencana sebelum manajer risiko. Menambah waktu dan pemakaian kuota.")}
      >
        <span className="muted">{team.challenger ? t("Aktif") : t("Mati")}</span>
        <SettingSwitch
          label={t("Peran penentang")}
          on={team.challenger}
          onChange={(challenger) => change(() => ({ challenger }))}
        />
      </SettingRow>
      <SettingRow
        name={t("Peluang berjalan sekaligus")}
        help={t("Termasuk yang posisinya masih dijaga tim. Peluang berikutnya ditolak sampai ada yang selesai.")}
      >
        <SegmentedChoice
          label={t("Peluang berjalan sekaligus")}
          value={team.maxRunning}
          options={figures([1, 2, 3, 5])}
          onChange={(maxRunning) => change(() => ({ maxRunning }))}
        />
      </SettingRow>
      <SettingRow
        name={t("Masa berlaku persetujuan (menit)")}
        help={sentences(
          t("Bila order belum terkirim dalam waktu ini setelah manajer risiko setuju, rencana ditinjau ulang dulu."),
          t("Di mode Penasihat, peluangnya berakhir tanpa order."),
        )}
      >
        <SegmentedChoice
          label={t("Masa berlaku persetujuan")}
          value={team.approvalMinutes}
          options={figures(withStored([5, 15, 30, 60], team.approvalMinutes))}
          onChange={(approvalMinutes) => change(() => ({ approvalMinutes }))}
        />
      </SettingRow>
      <SettingRow
        name={t("Batas harian tim")}
        help={t(
          "Opsional, per akun. Setelah batas tercapai peluang baru ditolak sampai besok; peluang yang sedang berjalan tetap diselesaikan.",
        )}
      >
        <DailyLimit
          label={t("Peluang per hari")}
          usual={[0, 3, 5, 10, 20]}
          value={team.dailyCases}
          onChange={(dailyCases) => change(() => ({ dailyCases }))}
        />
        <DailyLimit
          label={t("Panggilan alat per hari")}
          usual={[0, 200, 500, 1000, 2000]}
          value={team.dailyCalls}
          onChange={(dailyCalls) => change(() => ({ dailyCalls }))}
        />
      </SettingRow>
      {error && <ErrorText>{error}</ErrorText>}
    </>
  );
}

/**
 * Props of one daily limit. Both limits of the team use it, with different steps.
 */
interface DailyLimitProps {
  label: string;
  /**
   * The steps on offer. They needn't contain the stored value, and should include 0 if the limit
   * can be turned off.
   */
  usual: number[];
  /**
   * The stored limit, where 0 means none.
   */
  value: number;
  /**
   * Gets the chosen number, again with 0 for no limit; the caller saves it under its own field.
   */
  onChange(value: number): void;
}

/**
 * A list instead of buttons, wrapped in a Field that ties the visible label to it.
 */
function DailyLimit({ label, usual, value, onChange }: DailyLimitProps) {
  // The stored number is sorted in among the usual ones, so the list can always show it as
  // selected: 7 with 0, 3, 5, 10, 20 gives 0, 3, 5, 7, 10, 20. Zero sorts to the front and is
  // worded as "no limit", because a bare 0 would read as "none allowed".
  const options = withStored(usual, value).map((most) => ({
    value: most,
    label: most === 0 ? t("Tanpa batas") : String(most),
  }));
  // Field hands its control props to the function; they have to be spread onto the Select to link
  // the two.
  return (
    <Field label={label}>
      {(control) => <Select {...control} label={label} value={value} options={options} onChange={onChange} />}
    </Field>
  );
}
