/*
 * Lets the user pick a model preset for the team and a different model for single roles.
 * RoleModels holds the names being typed, so that choosing a preset can discard them all together
 * with the stored exceptions. Each RoleModel combines the stored model, the loaded list and the
 * typed name to decide between a plain list and a text input. A typed name is saved on leaving the
 * input or on Enter, a listed one as soon as it is chosen.
 */
import { useState } from "react";
import { type CliModelList, MODEL_OK } from "../../../shared/ai-clients.ts";
import { t } from "../../../shared/i18n/t.ts";
import { TEAM_MODEL_PRESETS, type TeamSettings } from "../../../shared/settings.ts";
import type { TeamRole } from "../../../shared/team.ts";
import { ErrorText } from "../../base/widgets/error-text.tsx";
import { SegmentedChoice } from "../../base/widgets/segmented-choice.tsx";
import { Select } from "../../base/widgets/select.tsx";
import { RoleName } from "../../team/marks.tsx";
import { teamRoleName } from "../../team/roles.ts";
import { useModelList } from "../../watches/editor/models.ts";
import { ModelNote } from "../../watches/editor/round-fields.tsx";
import { SettingRow } from "../section.tsx";
import { useTeamChange, withModel } from "./team-change.ts";

/** In the order in which a case passes them. */
const ROLES = ["analyst", "challenger", "risk", "executor", "guard", "reviewer"] as const;

/**
 * A value of the list that stands for typing a name; choose catches it, so it isn't saved as a
 * model.
 */
const OTHER = "other";

export function RoleModels({ team }: { team: TeamSettings }) {
  const [change, error] = useTeamChange();
  const models = useModelList();
  // A missing role means that nothing is being typed, while an empty string means an input that is
  // open and still blank. The two must stay distinct.
  const [typed, setTyped] = useState<Partial<Record<TeamRole, string>>>({});
  // The models are emptied along with the new preset; otherwise roles with a model of their own
  // would go on ignoring it.
  const choosePreset = (preset: TeamSettings["preset"]) => {
    setTyped({});
    change(() => ({ preset, models: {} }));
  };
  return (
    <div className="settings-part team-models">
      <div className="setting-row">
        <h4>{t("AI per peran")}</h4>
        <SegmentedChoice
          label={t("Preset model")}
          value={team.preset}
          options={[
            { value: "hemat", label: t("Hemat") },
            { value: "seimbang", label: t("Seimbang") },
            { value: "teliti", label: t("Teliti") },
          ]}
          onChange={choosePreset}
        />
      </div>
      {ROLES.map((role) =>
        role === "executor" ? (
          <SettingRow key={role} name={<RoleName role={role} />}>
            <span className="team-no-model">{t("Dikerjakan aplikasi, tanpa AI")}</span>
          </SettingRow>
        ) : (
          <RoleModel
            key={role}
            role={role}
            team={team}
            list={models.list}
            typed={typed[role]}
            onType={(name) => setTyped({ ...typed, [role]: name })}
            onSave={(model) => change((now) => ({ models: withModel(now.models, role, model) }))}
          />
        ),
      )}
      {error && <ErrorText>{error}</ErrorText>}
      <p className="settings-hint">
        {t(
          "Tim memakai Claude Code di komputer ini dengan penyedia AI pilihan Anda. Model yang lebih besar lebih teliti, lebih lambat, dan memakai kuota lebih banyak.",
        )}{" "}
        <ModelNote {...models} />
      </p>
    </div>
  );
}

/**
 * The parent owns the typed name and the saving; the row itself remembers no more than the last
 * refused name.
 */
interface RoleModelProps {
  role: TeamRole;
  team: TeamSettings;
  list: CliModelList | undefined;
  /** The name that is being typed, if one is. */
  typed: string | undefined;
  /**
   * undefined closes the input again, unless the stored model isn't in the list.
   */
  onType(name: string | undefined): void;
  onSave(model: string): void;
}

function RoleModel({ role, team, list, typed, onType, onSave }: RoleModelProps) {
  const [refused, setRefused] = useState<string>();
  const models = list?.models ?? [];
  // An empty string stands for following the preset, and is also the value of the first option.
  const own = team.models[role] ?? "";
  const listed = own === "" || models.some(({ value }) => value === own);
  // An unlisted model opens the input by itself, but not before the list has loaded: until then
  // nobody knows whether it is listed, and the model gets a temporary option of its own so that
  // the list can show it.
  const typing = typed !== undefined || (list !== undefined && !listed);
  const alias = TEAM_MODEL_PRESETS[team.preset][role];
  // If the list has no name for the preset's model, its alias is capitalised: "opus" becomes
  // "Opus".
  const ofPreset = models.find(({ value }) => value === alias)?.name ?? alias[0].toUpperCase() + alias.slice(1);
  const name = (typed ?? own).trim();
  // Compares with the refused name instead of keeping a flag, so the message vanishes as soon as
  // the text differs, and returns if the same name is typed again.
  const wrong = typing && refused === name;

  const choose = (value: string) => {
    // Coming from a listed model or the preset, the input starts blank; an unlisted model is kept
    // as the text to edit. Nothing is saved yet.
    if (value === OTHER) return onType(listed ? "" : own);
    onType(undefined);
    onSave(value);
  };
  // Runs on blur and on Enter, so it can run twice for one name; once the name is stored, the
  // second run stops here. An empty input is ignored as well: going back to the preset takes its
  // option in the list.
  const take = () => {
    if (name === "" || name === own) return;
    if (MODEL_OK.test(name)) onSave(name);
    else setRefused(name);
  };
  return (
    <SettingRow
      name={<RoleName role={role} />}
      help={
        wrong && (
          <span className="loss" role="alert">
            {t("Nama model belum tersimpan: awali dengan huruf atau angka, tanpa spasi, paling panjang 64 karakter.")}
          </span>
        )
      }
    >
      {typing && (
        <input
          aria-label={t("Nama model")}
          aria-invalid={wrong}
          placeholder="claude-…"
          spellCheck={false}
          value={typed ?? own}
          onChange={(event) => onType(event.target.value)}
          onBlur={take}
          onKeyDown={(event) => event.key === "Enter" && take()}
        />
      )}
      <Select
        label={t("Model untuk {role}", { role: teamRoleName(role) })}
        value={typing ? OTHER : own}
        options={[
          { value: "", label: t("Ikut preset ({model})", { model: ofPreset }) },
          ...(typing || listed ? [] : [{ value: own, label: own }]),
          ...models.map(({ value, name }) => ({ value, label: name })),
          { value: OTHER, label: t("Ketik sendiri") },
        ]}
        onChange={choose}
      />
    </SettingRow>
  );
}
