import { t } from "../../shared/i18n/t.ts";
import { formatPrice } from "../base/format.ts";
import { useAccountKey } from "../base/state/account-key.ts";
import { Button } from "../base/widgets/button.tsx";
import type { ListedPosition } from "../closing/position-rules.ts";
import { type SlipRequest, useSlip } from "../slip/open-slip.ts";

type AutoStop = Pick<ListedPosition, "auto_stop_belongs_at">;

/** That the stop doesn't stay where its owner has set it, or that the expert couldn't move it. */
const autoStopText = ({ auto_stop_belongs_at: to }: AutoStop, digits: number): string =>
  to === undefined
    ? t("Stop otomatis: EA bisa menggeser SL ini, tetapi hanya ke arah untung.")
    : t("Stop otomatis: EA tidak bisa memindahkan SL ini ke {price}, tempat seharusnya. SL tetap di sini.", {
        price: formatPrice(to, digits),
      });

/** Asks in the slip whether the position's automatic stop is to end. */
export function useAutoStopRemoval(): (ticket: number, more?: Pick<SlipRequest, "onClose">) => void {
  const account = useAccountKey();
  const openSlip = useSlip();
  return (ticket, more) =>
    openSlip({
      ...more,
      title: t("Hapus stop otomatis #{ticket}", { ticket }),
      tool: "preview_auto_stop",
      args: { account, ticket, be_trigger: 0, be_offset: 0, trail: 0 },
    });
}

interface AutoStopMarkProps {
  position: ListedPosition;
  digits: number;
}

function RemovingMark({ position, digits }: AutoStopMarkProps) {
  const { ticket, auto_stop_belongs_at: to } = position;
  const remove = useAutoStopRemoval();
  const title = `${autoStopText(position, digits)} ${t("Klik untuk menghapusnya.")}`;
  return (
    <small>
      <button type="button" className="link" title={title} onClick={() => remove(ticket)}>
        {t("otomatis")}
      </button>
      {to !== undefined && (
        <span className="warn">, {t("seharusnya di {price}", { price: formatPrice(to, digits) })}</span>
      )}
    </small>
  );
}

/** Follows the stop loss in a list, also that of a position which may only be looked at: its rule can be ended all the same. */
export const AutoStopMark = (props: AutoStopMarkProps) =>
  props.position.auto_stop && (
    <>
      {" "}
      <RemovingMark {...props} />
    </>
  );

interface AutoStopNoteProps {
  position: AutoStop;
  digits: number;
  disabled?: boolean;
  onRemove(): void;
}

/** Stands where the stop loss is changed. */
export const AutoStopNote = ({ position, digits, disabled, onRemove }: AutoStopNoteProps) => (
  <p role="status">
    <span className="warn">{autoStopText(position, digits)}</span>{" "}
    <Button small disabled={disabled} onClick={onRemove}>
      {t("Hapus stop otomatis")}
    </Button>
  </p>
);
