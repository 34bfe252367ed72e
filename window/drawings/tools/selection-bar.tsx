/*
 * Shows a toolbar that edits the selected drawing: its stroke, text and lock, a menu of actions,
 * and deletion. Edits go through one `patch`, which sends only the changed fields to the store,
 * and the stroke and lock controls take their values from `selected`, so they show what the store
 * made of an edit. Deletion goes to the editor and is disabled while the drawing is locked. The
 * mark that the bar carries for AI use depends on whose drawing it is and on its own lock.
 */
import type { ReactNode } from "react";
import { type ChartDrawing, DRAWING_MAX_WIDTH, isUsersOwn } from "../../../shared/drawings.ts";
import { t } from "../../../shared/i18n/t.ts";
import type { PagePoint } from "../../base/chart/geometry.ts";
import { aiAllow, aiConfirm } from "../../base/widgets/ai-marks.ts";
import { Button } from "../../base/widgets/button.tsx";
import { Tip } from "../../base/widgets/tip.tsx";
import type { DrawingEditor } from "../editor.ts";
import { kindName } from "../kinds/index.ts";
import { DRAWING_COLOR_NAMES, drawingColor, LINE_STYLE_NAMES } from "../palette.ts";
import { isLocked, lockAll } from "../prefs.ts";
import { changerOf, type DrawingPatch } from "../record.ts";
import { SmallAction } from "./small-action.tsx";
import { TextControl } from "./text-form.tsx";
import "./selection-bar.css";

/**
 * Counts from 1 up to and including the maximum: a maximum of 4 would give 1, 2, 3, 4.
 */
const WIDTHS = Array.from({ length: DRAWING_MAX_WIDTH }, (_, i) => i + 1);

interface SelectionBarProps {
  editor: DrawingEditor;
  /**
   * Required, as the bar has no look for an empty selection; the host has to leave it out then.
   */
  selected: ChartDrawing;
  /** Opens the drawing's menu. */
  onActions(id: number, at: PagePoint): void;
  /** The host's own controls for this drawing. */
  extra?: ReactNode;
}

/**
 * Colour and style are kept in the drawing as positions in the lists of names, so the order of
 * those lists is part of the saved data: a name put in front would make position 1 mean what 0
 * meant before. A press on the current colour sends nothing. The selects give their value as text,
 * hence the conversion to a number.
 */
function Stroke({ drawing, patch }: { drawing: ChartDrawing; patch(fields: DrawingPatch): void }) {
  return (
    <>
      <fieldset className="dw-swatches" aria-label={t("Warna gambar")}>
        {DRAWING_COLOR_NAMES.map((name, color) => (
          <Tip key={name} text={t(name)} named>
            <button
              type="button"
              style={{ color: drawingColor(color) }}
              aria-label={t(name)}
              aria-pressed={color === drawing.color}
              onClick={() => color !== drawing.color && patch({ color })}
            />
          </Tip>
        ))}
      </fieldset>
      <select
        aria-label={t("Tebal garis")}
        value={drawing.width}
        onChange={(event) => patch({ width: Number(event.target.value) })}
      >
        {WIDTHS.map((width) => (
          <option key={width} value={width}>
            {width} px
          </option>
        ))}
      </select>
      <select
        aria-label={t("Gaya garis")}
        value={drawing.style}
        onChange={(event) => patch({ style: Number(event.target.value) })}
      >
        {LINE_STYLE_NAMES.map((name, style) => (
          <option key={name} value={style}>
            {t(name)}
          </option>
        ))}
      </select>
    </>
  );
}

/** Edits the selected drawing. */
export function DrawingSelectionBar({ editor, selected, onActions, extra }: SelectionBarProps) {
  const { id, locked } = selected;
  const name = kindName(selected.kind);
  // Kept apart from `locked`: this one takes in the lock on all drawings and disables deletion,
  // while the lock button shows and switches only the drawing's own lock.
  const held = isLocked(selected, lockAll.use());
  // Bound to the id of the drawing shown now. The text control is keyed by drawing for the same
  // reason: state it holds for one must not carry over when another is selected.
  const patch = (fields: DrawingPatch) => editor.drawings.change(id, fields);
  const changer = changerOf(selected);
  // Looks at the drawing's own lock and not at `held`, so the lock on all drawings doesn't alter
  // the bar's mark. The delete button carries `aiConfirm` in either case.
  const isAisOwn = !isUsersOwn(selected) && !locked;
  return (
    <div
      className="drawing-bar"
      role="toolbar"
      aria-label={t("Gambar terpilih: {name}", { name })}
      {...(isAisOwn ? aiAllow("chart") : aiConfirm("drawing"))}
    >
      <b>{name}</b>
      {changer && <small className="warn">{t("diubah {ai}", { ai: changer })}</small>}
      <Stroke drawing={selected} patch={patch} />
      <TextControl key={editor.drawings.keyOf(id)} drawing={selected} onText={(text) => patch({ text })} />
      <SmallAction
        label={t("Kunci gambar ini")}
        tip={locked ? t("Buka kunci gambar ini") : t("Kunci gambar ini: tidak bisa digeser atau dihapus")}
        icon={locked ? "t-lock" : "unlock"}
        aria-pressed={locked}
        onClick={() => patch({ locked: !locked })}
      />
      {extra}
      <Button
        small
        kind="quiet"
        aria-haspopup="menu"
        onClick={({ currentTarget }) => {
          // Measured at the click, so the menu opens where the button is now: with its left edge
          // at 200 and its bottom at 40, the point is 200, 44, which leaves a gap of 4 pixels.
          const { left, bottom } = currentTarget.getBoundingClientRect();
          onActions(id, { clientX: left, clientY: bottom + 4 });
        }}
      >
        {t("Aksi")}
      </Button>
      <SmallAction
        label={t("Hapus gambar ini")}
        tip={held ? t("Gambar terkunci; buka kuncinya dulu") : t("Hapus gambar ini (Delete)")}
        icon="trash"
        disabled={held}
        onClick={() => editor.delete([id])}
        {...aiConfirm("drawing")}
      />
    </div>
  );
}
