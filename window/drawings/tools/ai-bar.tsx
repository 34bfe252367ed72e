/*
 * Counts the AI drawings in the list and deletes them together after a question asked in the bar
 * itself. The counts are worked out anew at each render, and the only state is whether the
 * question is open. Locked drawings are counted but left out of the ids handed to `onDelete`.
 */
import { useState } from "react";
import type { ChartDrawing } from "../../../shared/drawings.ts";
import { t } from "../../../shared/i18n/t.ts";
import { AI_DENY } from "../../base/widgets/ai-marks.ts";
import { Button } from "../../base/widgets/button.tsx";
import { isLocked, lockAll } from "../prefs.ts";
import { isAiDrawing } from "../record.ts";
import { AiBadge } from "./ai-badge.tsx";

interface AiDrawingsBarProps {
  list: readonly ChartDrawing[];
  onDelete(ids: number[]): void;
}

/** Counts what AIs have drawn, and deletes it together. Locked drawings stay. */
export function AiDrawingsBar({ list, onDelete }: AiDrawingsBarProps) {
  const [asking, setAsking] = useState(false);
  const allLocked = lockAll.use();
  const all = list.filter(isAiDrawing);
  const ids = all.filter((drawing) => !isLocked(drawing, allLocked)).map(({ id }) => id);
  // With 5 AI drawings of which 2 are locked, `ids` holds 3 and this is 2, which the question
  // mentions.
  const kept = all.length - ids.length;
  // Closes the question when nothing deletable is left, for instance because the drawings were
  // locked meanwhile. Otherwise it would ask about 0 drawings, and would still stand open when new
  // ones came. React renders again at once, and the condition is then false, so this can't loop.
  if (asking && ids.length === 0) setAsking(false);
  if (all.length === 0) return null;

  return (
    <div className="ai-drawings" {...AI_DENY}>
      <AiBadge />
      {asking ? (
        <>
          <p role="status">
            {t("Hapus {n} gambar buatan AI di simbol ini?", { n: ids.length })}
            {kept > 0 && ` ${t("{n} yang terkunci tetap ada.", { n: kept })}`}
          </p>
          <Button
            key="delete"
            small
            kind="danger"
            autoFocus
            onClick={() => {
              setAsking(false);
              onDelete(ids);
            }}
          >
            {t("Hapus")}
          </Button>
          <Button small onClick={() => setAsking(false)}>
            {t("Batal")}
          </Button>
        </>
      ) : (
        <>
          <p>{t("{n} gambar dibuat AI", { n: all.length })}</p>
          <Button
            small
            disabled={ids.length === 0}
            title={ids.length === 0 ? t("Terkunci; buka kuncinya dulu") : undefined}
            onClick={() => setAsking(true)}
          >
            {t("Hapus gambar AI")}
          </Button>
        </>
      )}
    </div>
  );
}
