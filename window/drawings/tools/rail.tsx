/*
 * Builds the toolbar from which drawing tools are taken in hand, with switches for how drawing
 * behaves and buttons that lock, hide or remove all drawings. A pick by button or by shortcut goes
 * through one function, to the editor first and then to the host. The tool in hand is read back
 * from the editor's state, so the pressed look follows the editor and not the click. While the
 * drawings are hidden, the group buttons are disabled and the shortcuts are off.
 */
import { type ReactNode, useEffect } from "react";
import { t } from "../../../shared/i18n/t.ts";
import type { PagePoint } from "../../base/chart/geometry.ts";
import { aiAllow, aiConfirm } from "../../base/widgets/ai-marks.ts";
import { useCommands } from "../../base/widgets/commands.ts";
import { ICONS } from "../../base/widgets/icons.tsx";
import type { DrawingEditor } from "../editor.ts";
import { KINDS } from "../kinds/index.ts";
import { hideDraw, keepTool, lockAll, magnet } from "../prefs.ts";
import type { DrawingTool } from "../record.ts";
import { GroupButton } from "./group-button.tsx";
import { drawingToolGroups, rememberTool } from "./groups.ts";
import { RailButton } from "./rail-button.tsx";
import "./rail.css";

const POINTER = "M6 4l12.5 8-5.7 1.4L10 19z";
const MAGNET = "M5.5 4.5h4.5V12a2 2 0 0 0 4 0V4.5h4.5V12a6.5 6.5 0 0 1-13 0zM5.5 8.5H10M14 8.5h4.5";
/**
 * The edit icon with three tiny strokes added at x 14, 17 and 20. The paths can be joined as text
 * because the added part begins with an absolute move.
 */
const KEEP = `${ICONS.edit}M14 19.5h.01M17 19.5h.01M20 19.5h.01`;

interface RailProps {
  editor: DrawingEditor;
  /** The user took a tool in hand, or put it down. */
  onPicked(): void;
  /** Asks whether all drawings are to go. */
  onRemoveAll(at: PagePoint): void;
  /** The host's own buttons, last. */
  children?: ReactNode;
}

function Switches() {
  // Both are read through `use`, so the buttons also follow a change that was made elsewhere.
  const [snaps, keeps] = [magnet.use(), keepTool.use()];
  return (
    <>
      <RailButton
        label="Magnet"
        tip={t("Magnet: titik gambar menempel ke harga buka, tertinggi, terendah atau tutup candle terdekat")}
        icon={MAGNET}
        aria-pressed={snaps}
        onClick={() => magnet.set(!snaps)}
      />
      <RailButton
        label={t("Gambar terus")}
        tip={t(
          'Gambar terus ({state}). Ini saklar, bukan alat gambar: saat nyala, alat yang Anda pilih tetap aktif setelah satu gambar selesai, untuk menggambar berkali-kali. Esc atau "Pilih dan geser" untuk berhenti',
          { state: keeps ? t("nyala") : t("mati") },
        )}
        icon={KEEP}
        aria-pressed={keeps}
        onClick={() => keepTool.set(!keeps)}
      />
    </>
  );
}

/**
 * A component of its own, so a change in the number of drawings or in the lock on all renders
 * these buttons and not the whole rail.
 */
function AllDrawings({ editor, onRemoveAll }: Pick<RailProps, "editor" | "onRemoveAll">) {
  const [locked, hidden] = [lockAll.use(), hideDraw.use()];
  // Only the number is taken from the list, since moving or recolouring a drawing changes nothing
  // here.
  const n = editor.drawings.state.usePart(({ list }) => list.length);
  return (
    <>
      <RailButton
        label={t("Kunci semua gambar")}
        tip={locked ? t("Buka kunci semua gambar") : t("Kunci semua gambar: tidak bisa digeser atau dihapus")}
        icon={ICONS[locked ? "t-lock" : "unlock"]}
        aria-pressed={locked}
        onClick={() => lockAll.set(!locked)}
        {...aiConfirm("drawing")}
      />
      <RailButton
        label={hidden ? t("Tampilkan gambar ({n})", { n }) : t("Sembunyikan gambar ({n})", { n })}
        tip={hidden ? t("Tampilkan {n} gambar", { n }) : t("Sembunyikan {n} gambar (tidak dihapus)", { n })}
        icon={ICONS[hidden ? "eye-off" : "eye"]}
        aria-pressed={hidden}
        onClick={() => editor.hide(!hidden)}
        {...aiConfirm("drawing")}
      />
      <RailButton
        label={t("Hapus semua gambar ({n})", { n })}
        icon={ICONS.trash}
        disabled={n === 0}
        onClick={({ currentTarget }) => {
          // Measured at the click, as the button may have moved since it was drawn. With its right
          // edge at 40 and its top at 300, the host gets the point 46, 300, just beside the rail.
          const { right, top } = currentTarget.getBoundingClientRect();
          onRemoveAll({ clientX: right + 6, clientY: top });
        }}
      />
    </>
  );
}

/** The bar at the chart's left edge. The tools' shortcuts work while it is shown. */
export function DrawingToolsRail({ editor, onPicked, onRemoveAll, children }: RailProps) {
  const tool = editor.tool.use();
  const hidden = hideDraw.use();
  // Watches the tool itself and not the clicks, so a tool that came in hand by another way than
  // the rail is remembered too. Null is passed over: putting a tool down leaves the group's last
  // one as it was.
  useEffect(() => {
    if (tool) rememberTool(tool);
  }, [tool]);

  function pick(next: DrawingTool | null) {
    editor.pick(next);
    onPicked();
  }
  const tools = drawingToolGroups.flatMap((group) => group.tools);
  // Covers the tools of all groups, also those that are seen only in a flyout. `when` matches the
  // `disabled` of the group buttons, so a key can't pick what a click can't. Unlike a group
  // button, a shortcut doesn't look at what is in hand and passes its tool on each time.
  useCommands(tools.map((one) => ({ keys: KINDS[one].keys, when: !hidden, run: () => pick(one) })));

  return (
    <div
      className="drawing-rail"
      role="toolbar"
      aria-orientation="vertical"
      aria-label={t("Alat gambar")}
      data-ai-region="draw-tools"
      {...aiAllow("chart")}
    >
      <RailButton
        label={t("Pilih dan geser")}
        tip={t("Pilih dan geser gambar; geser chart")}
        icon={POINTER}
        aria-pressed={!tool}
        onClick={() => pick(null)}
      />
      {drawingToolGroups.map((group) => (
        <GroupButton key={group.id} group={group} tool={tool} disabled={hidden} onPick={pick} />
      ))}
      <hr />
      <Switches />
      <hr />
      <AllDrawings editor={editor} onRemoveAll={onRemoveAll} />
      {children}
    </div>
  );
}
