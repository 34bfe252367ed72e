import { t } from "../../shared/i18n/t.ts";
import { useAccountKey } from "../base/state/account-key.ts";
import { Button } from "../base/widgets/button.tsx";
import type { ListedPosition } from "../closing/position-rules.ts";
import { type SlipRequest, useSlip } from "../slip/open-slip.ts";

/** That the stop doesn't stay where its owner has set it. */
const autoStopText = (): string => t("Stop otomatis: EA bisa menggeser SL ini, tetapi hanya ke arah untung.");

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

function RemovingMark({ ticket }: { ticket: number }) {
  const remove = useAutoStopRemoval();
  const title = `${autoStopText()} ${t("Klik untuk menghapusnya.")}`;
  return (
    <small>
      <button type="button" className="link" title={title} onClick={() => remove(ticket)}>
        {t("otomatis")}
      </button>
    </small>
  );
}

/** Follows the stop loss in a list, also that of a position which may only be looked at: its rule can be ended all the same. */
export const AutoStopMark = ({ position }: { position: ListedPosition }) =>
  position.auto_stop && (
    <>
      {" "}
      <RemovingMark ticket={position.ticket} />
    </>
  );

/** Stands where the stop loss is changed. */
export const AutoStopNote = ({ disabled, onRemove }: { disabled?: boolean; onRemove(): void }) => (
  <p role="status">
    <span className="warn">{autoStopText()}</span>{" "}
    <Button small disabled={disabled} onClick={onRemove}>
      {t("Hapus stop otomatis")}
    </Button>
  </p>
);
