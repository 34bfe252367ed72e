import { memo } from "react";
import { t } from "../../../shared/i18n/t.ts";
import { Button } from "../../base/widgets/button.tsx";
import { Icon } from "../../base/widgets/icons.tsx";
import type { StudyDefinition } from "../definitions.ts";
import { toggleFavourite } from "./entries.ts";

interface EntryRowProps {
  /** The id of the row's element. */
  id: string;
  def: StudyDefinition;
  /** The error of a script's last run. */
  fault: string | undefined;
  /** How many of it the chart has. */
  placed: number;
  favourite: boolean;
  selected: boolean;
  full: boolean;
  onSelect(type: string): void;
  onAdd(def: StudyDefinition): void;
}

export const EntryRow = memo(function EntryRow(props: EntryRowProps) {
  const { id, def, fault, placed, favourite, selected, full, onSelect, onAdd } = props;
  const { name } = def;
  // Tab stops only at the buttons of the selected row.
  const tabIndex = selected ? 0 : -1;

  return (
    <div className="study-entry" data-selected={selected || undefined}>
      <Button
        kind="quiet"
        small
        className="button-icon study-star"
        tabIndex={tabIndex}
        aria-label={t("Favorit {name}", { name })}
        aria-pressed={favourite}
        onClick={() => toggleFavourite(def.id)}
      >
        <Icon name="star" size={16} />
      </Button>
      {/* biome-ignore lint/a11y/useKeyWithClickEvents: the list and the search field have the keys */}
      <div
        id={id}
        role="option"
        tabIndex={-1}
        aria-selected={selected}
        onClick={() => onSelect(def.id)}
        onDoubleClick={() => onAdd(def)}
      >
        <span className="study-entry-name">
          <span>{name}</span>
          {placed > 0 && <small>{placed > 1 ? `${t("terpasang")} ${placed}` : t("terpasang")}</small>}
        </span>
        <span className={fault ? "study-entry-about loss" : "study-entry-about"}>{fault ?? def.about}</span>
      </div>
      <Button
        small
        className="button-icon"
        tabIndex={tabIndex}
        aria-label={t("Pasang {name}", { name })}
        title={t("Pasang")}
        disabled={full}
        onClick={() => onAdd(def)}
      >
        <Icon name="plus" size={14} />
      </Button>
    </div>
  );
});
