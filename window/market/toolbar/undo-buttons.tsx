/*
 * Shows the buttons for undo and redo, each disabled while useUndo reports nothing to do in its
 * direction. The keys in the tips are only text: nothing here listens for them, so they must be
 * kept equal to the real shortcuts by hand.
 */
import { t } from "../../../shared/i18n/t.ts";
import { IconButton } from "../../base/widgets/button.tsx";
import { Icon } from "../../base/widgets/icons.tsx";
import { keysText } from "../../base/widgets/keys.ts";
import { useUndo } from "../use-undo.ts";

export function UndoButtons() {
  const { canUndo, canRedo, ai, undo, redo } = useUndo();
  return (
    <>
      <IconButton
        label={t("Batalkan perubahan")}
        tip={t("Batalkan ({keys})", { keys: keysText("Mod+Z") })}
        disabled={!canUndo}
        onClick={undo}
        {...ai.undo}
      >
        <Icon name="undo" size={18} />
      </IconButton>
      <IconButton
        label={t("Ulangi perubahan")}
        tip={t("Ulangi ({keys})", { keys: keysText("Mod+Shift+Z") })}
        disabled={!canRedo}
        onClick={redo}
        {...ai.redo}
      >
        <Icon name="redo" size={18} />
      </IconButton>
    </>
  );
}
