/*
 * Lets the user type new levels for one trade and hands the changes to its owner. The typing hook
 * holds what differs from the present levels; the warnings, the list of removed levels and the
 * submitted changes all derive from it. Facts about the trade, such as that it has filled or is
 * gone, come in as props, so the dialog can stay open while they change.
 */
import { t } from "../../../shared/i18n/t.ts";
import { formatNumber } from "../../base/format.ts";
import { aiConfirm } from "../../base/widgets/ai-marks.ts";
import { Button } from "../../base/widgets/button.tsx";
import { Dialog } from "../../base/widgets/dialog.tsx";
import { entriesText, type ListedPosition } from "../../closing/position-rules.ts";
import { AutoStopNote } from "../../orders/auto-stop.tsx";
import { filledText, LevelFields, type LevelTyping, useLevelTyping } from "../../orders/level-fields.tsx";
import type { LevelChanges, LevelName, Levels } from "../../orders/typed-levels.ts";
import "./levels-dialog.css";

/**
 * Levels gives the values as they stand now, and LevelTyping what the typing hook needs from the
 * owner.
 */
interface LevelsDialogProps extends Levels, LevelTyping {
  /** "posisi #12", "order #13" */
  name: string;
  /**
   * Decimals for the prices shown and for the typing hook.
   */
  digits: number;
  /**
   * The field to start in; the stop loss if none is named.
   */
  focus?: LevelName;
  limitPrice?: number | null;
  /** The open position whose levels they are. */
  position?: ListedPosition;
  /** It was a pending order when the dialog was opened. */
  hasFilled: boolean;
  /** Says that it isn't there any more. */
  gone: string | undefined;
  /** Only what was changed; 0 removes a level. `before`: the same levels as the person found them. */
  onSubmit(changes: LevelChanges, before: LevelChanges): void;
  /**
   * Called from the auto stop's note, which is there only for a position that has such a stop.
   */
  onRemoveAutoStop(): void;
  onClose(): void;
}

/** New levels for one position or pending order. It sends nothing itself. */
export function LevelsDialog(props: LevelsDialogProps) {
  const { name, digits, sl, tp, price, focus = "sl", limitPrice, position, hasFilled, gone } = props;
  const { onSubmit, onRemoveAutoStop, onClose } = props;
  // A price of 0 is passed on as none, the same as a missing one. The whole props object goes in
  // because it also carries the members of LevelTyping.
  const typing = useLevelTyping({ sl, tp, price: price || undefined }, digits, props);
  // Compared with 0 exactly: 0 means that the level is to go, while undefined means that it wasn't
  // touched. With both at 0 the warning joins the two names.
  const removed = [typing.changes.sl === 0 && "Stop loss", typing.changes.tp === 0 && "Take profit"].filter(Boolean);
  // Once the trade is gone the changes can't be submitted, but the dialog stays, so that the
  // reason can be read.
  const actions = (
    <>
      <Button onClick={onClose}>{t("Batal")}</Button>
      <Button kind="main" type="submit" disabled={gone !== undefined}>
        {t("Lanjut ke slip")}
      </Button>
    </>
  );
  // With a price the title speaks of changing the order as a whole, without one of SL / TP only.
  // The note about a filled order is worded by whether any change is left after the fill.
  return (
    <Dialog
      title={price ? t("Ubah {name}", { name }) : `SL / TP ${name}`}
      className="levels-dialog"
      light
      actions={actions}
      onClose={onClose}
      onSubmit={() => typing.submit(onSubmit)}
      ai={aiConfirm("position", position ? entriesText([position]) : name)}
    >
      {position && (
        <p>
          <span className="muted">{t("Harga buka")}</span> {formatNumber(position.price_open, digits)} ·{" "}
          <span className="muted">{t("Sekarang")}</span> {formatNumber(position.price_current, digits)}
        </p>
      )}
      <div className="levels-dialog-fields">
        <LevelFields {...{ typing, focus, limitPrice }} placeholder={t("belum dipasang")} />
      </div>
      {position?.auto_stop && <AutoStopNote position={position} digits={digits} onRemove={onRemoveAutoStop} />}
      {gone && (
        <p className="warn" role="status">
          {gone}
        </p>
      )}
      {hasFilled && (
        <p className="warn" role="status">
          {filledText(Object.keys(typing.changes).length > 0)}
        </p>
      )}
      {removed.length > 0 && (
        <p className="warn" role="status">
          {t("{what} akan dihapus.", { what: removed.join(` ${t("dan")} `) })}
        </p>
      )}
      {typing.unchanged && (
        <p className="loss" role="alert">
          {t("Belum ada yang diubah.")}
        </p>
      )}
      <p className="field-note">
        {t("Kosongkan kolom untuk menghapus level itu. Perubahan baru dikirim setelah Anda menyetujuinya di slip.")}
      </p>
    </Dialog>
  );
}
