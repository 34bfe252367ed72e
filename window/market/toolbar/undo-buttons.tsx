import { t } from "../../../shared/i18n/t.ts";
import { aiConfirm } from "../../base/widgets/ai-marks.ts";
import { IconButton } from "../../base/widgets/button.tsx";
import { Icon } from "../../base/widgets/icons.tsx";
import { keysText } from "../../base/widgets/keys.ts";
import { useUndo } from "../use-undo.ts";

export function UndoButtons() {
  const { stamp, canRedo, ofDrawing, undo, redo } = useUndo();
  return (
    <>
      <IconButton
        label={t("Batalkan perubahan")}
        tip={t("Batalkan ({keys})", { keys: keysText("Mod+Z") })}
        disabled={stamp === 0}
        onClick={undo}
        {...(ofDrawing.undo && aiConfirm("drawing"))}
      >
        <Icon name="undo" size={18} />
      </IconButton>
      <IconButton
        label={t("Ulangi perubahan")}
        tip={t("Ulangi ({keys})", { keys: keysText("Mod+Shift+Z") })}
        disabled={!canRedo}
        onClick={redo}
        {...(ofDrawing.redo && aiConfirm("drawing"))}
      >
        <Icon name="redo" size={18} />
      </IconButton>
    </>
  );
}
