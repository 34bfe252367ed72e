import { useState } from "react";
import type { Candle } from "../../../core/studies/records.ts";
import { t } from "../../../shared/i18n/t.ts";
import { Button } from "../../base/widgets/button.tsx";
import type { StudyDefinition } from "../definitions.ts";
import { MAX_STUDIES } from "../instance.ts";
import { categoryLabel } from "./entries.ts";
import { IndicatorPreview } from "./preview.tsx";

interface ScriptActions {
  onEdit(): void;
  onDelete(): void;
}

function ScriptButtons({ name, onEdit, onDelete }: ScriptActions & { name: string }) {
  const [asking, setAsking] = useState(false);
  // "Batal" takes the place of what was pressed, so that a double click deletes nothing.
  return (
    <div className="study-details-script">
      <Button kind={asking ? "danger" : "plain"} onClick={asking ? onDelete : onEdit}>
        {asking ? t("Hapus") : t("Ubah")}
      </Button>
      <Button aria-label={asking ? undefined : t("Hapus script {name}", { name })} onClick={() => setAsking(!asking)}>
        {asking ? t("Batal") : t("Hapus")}
      </Button>
    </div>
  );
}

interface EntryDetailsProps {
  def: StudyDefinition;
  candles: readonly Candle[];
  /** While a search is typed, the entry may be only its best match so far. */
  passing: boolean;
  full: boolean;
  /** For one of the user's scripts. */
  script: ScriptActions | undefined;
  onAdd(def: StudyDefinition): void;
}

/** The selected entry: what it looks like, and what it is for. */
export function EntryDetails({ def, candles, passing, full, script, onAdd }: EntryDetailsProps) {
  // A sample is costly to compute, so none is begun while the user types.
  const [sampled, setSampled] = useState(def);
  if (!passing && sampled !== def) setSampled(def);
  return (
    <section className="study-details" aria-label={def.name}>
      <div className="study-details-text">
        <header>
          <h3>{def.name}</h3>
          <p className="study-hint">{categoryLabel(def.category)}</p>
        </header>
        {script ? (
          <p className="study-sample">{t("Script digambar setelah dipasang di chart.")}</p>
        ) : (
          <>
            {sampled === def ? <IndicatorPreview def={def} candles={candles} /> : <div className="study-sample" />}
            <p>{def.about}</p>
          </>
        )}
        {def.help && (
          <p className="muted">
            <b>{t("Cara membaca")}</b> {def.help}
          </p>
        )}
        {def.category === "volume" && (
          <p className="study-hint">{t("Dihitung dari tick volume MT5; forex dan CFD tidak punya volume bursa.")}</p>
        )}
      </div>
      <Button kind="main" disabled={full} onClick={() => onAdd(def)}>
        {full ? t("Sudah {limit} indikator di chart ini", { limit: MAX_STUDIES }) : t("Pasang di chart")}
      </Button>
      {script && <ScriptButtons key={def.id} name={def.name} {...script} />}
    </section>
  );
}
