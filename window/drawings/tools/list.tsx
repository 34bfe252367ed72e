/*
 * Lists the drawings it is given, with a row for each from which it can be revealed, shown again,
 * locked or deleted. The rows keep no state of their own: they hand each action to the shared
 * `editor`, and the outcome comes back as a changed drawing in the list. Each row follows the
 * selection and the lock on all drawings by itself, so the list needn't pass these down.
 */
import { memo } from "react";
import type { ChartDrawing } from "../../../shared/drawings.ts";
import { t } from "../../../shared/i18n/t.ts";
import { formatNumber } from "../../base/format.ts";
import { AI_DENY } from "../../base/widgets/ai-marks.ts";
import { Button } from "../../base/widgets/button.tsx";
import { LineIcon } from "../../base/widgets/icons.tsx";
import { SINGLE_PRESS } from "../../base/widgets/single-press.ts";
import type { DrawingEditor } from "../editor.ts";
import { KINDS, kindName } from "../kinds/index.ts";
import { hasFibLevels } from "../kinds/parts/fib-levels.ts";
import { drawingColor } from "../palette.ts";
import { isLocked, lockAll } from "../prefs.ts";
import { changerOf, isAiDrawing, numberedName } from "../record.ts";
import { AiBadge } from "./ai-badge.tsx";
import { SmallAction } from "./small-action.tsx";
import "./list.css";

/**
 * The same for all rows. A new `editor` object or other `digits` renders every row again, despite
 * the memo.
 */
interface Shared {
  editor: DrawingEditor;
  digits: number;
}

/**
 * Up to three points are shown by their prices, joined with a dash; from four on the line would
 * grow too long for a row, so only their number is given.
 */
const describe = ({ points }: ChartDrawing, digits: number) =>
  points.length > 3 ? t("{n} titik", { n: points.length }) : points.map(({ p }) => formatNumber(p, digits)).join(" – ");

/**
 * The memo compares props by identity, so a row relies on getting a new drawing object when its
 * drawing changes. One altered in place would go on showing its old state.
 */
const Row = memo(function Row({ editor, digits, drawing }: Shared & { drawing: ChartDrawing }) {
  const { id, kind, text, hidden, locked, tfs } = drawing;
  // Reduced to a boolean, which changes only for the row that gains the selection and the one that
  // loses it.
  const selected = editor.selected.usePart((now) => now?.id === id);
  // Takes in the lock on all drawings and stops deletion. The lock button shows and switches the
  // drawing's own `locked` instead, so it can stand open while delete is disabled.
  const held = isLocked(drawing, lockAll.use());
  // Serves the labels of the lock and delete buttons. The row itself shows the drawing's own text
  // if it has one, unless the drawing has fib levels.
  const name = kindName(kind).toLowerCase();
  const changer = changerOf(drawing);
  return (
    <li data-selected={selected || undefined} data-hidden={hidden || undefined}>
      <button type="button" className="dw-row" aria-pressed={selected} onClick={() => editor.reveal(id)}>
        <span style={{ color: drawingColor(drawing.color) }}>
          <LineIcon path={KINDS[kind].icon} size={18} />
        </span>
        <span>{numberedName((!hasFibLevels(drawing) && text) || kindName(kind), id)}</span>
        <small>{describe(drawing, digits)}</small>
        {changer && <small className="warn">{t("diubah {ai}", { ai: changer })}</small>}
      </button>
      {isAiDrawing(drawing) && <AiBadge source={drawing.source} />}
      {hidden && (
        <Button
          small
          title={t("Disembunyikan dari chart")}
          onClick={() => editor.drawings.change(id, { hidden: false })}
        >
          {t("Tampilkan")}
        </Button>
      )}
      {!hidden && tfs && (
        <small title={t("Hanya tampil di timeframe ini")}>{tfs.length > 2 ? `${tfs.length} TF` : tfs.join(" ")}</small>
      )}
      <SmallAction
        label={t("Kunci {name}", { name })}
        tip={locked ? t("Buka kunci") : t("Kunci")}
        icon={locked ? "t-lock" : "unlock"}
        aria-pressed={locked}
        onClick={() => editor.drawings.change(id, { locked: !locked })}
      />
      <SmallAction
        label={t("Hapus {name}", { name })}
        tip={held ? t("Terkunci; buka kuncinya dulu") : t("Hapus")}
        icon="trash"
        disabled={held}
        onClick={() => editor.delete([id])}
        {...SINGLE_PRESS}
      />
    </li>
  );
});

/**
 * What is left of the props goes to each row as it is, so a field added to `Shared` reaches the
 * rows without a change here.
 */
export function DrawingsList({ list, ...shared }: Shared & { list: readonly ChartDrawing[] }) {
  if (list.length === 0) {
    return (
      <p className="muted">
        {t("Belum ada gambar di simbol ini. Pilih alat di rel kiri chart, lalu klik atau tarik di chart.")}
      </p>
    );
  }
  return (
    <ul className="drawings-list" {...AI_DENY}>
      {list.map((drawing) => (
        <Row key={shared.editor.drawings.keyOf(drawing.id)} drawing={drawing} {...shared} />
      ))}
    </ul>
  );
}
