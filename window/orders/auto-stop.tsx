import { t } from "../../shared/i18n/t.ts";
import type { ListedPosition } from "../closing/position-rules.ts";

/** That the stop doesn't stay where its owner has set it. Only an AI can remove the rule. */
export const autoStopText = (): string =>
  t(
    "Stop otomatis memindahkan SL ini saat harga bergerak menguntungkan. Untuk menghentikannya, minta AI menghapusnya.",
  );

/** Follows the stop loss in a list. */
export const AutoStopMark = ({ position }: { position: ListedPosition }) =>
  position.auto_stop && (
    <>
      {" "}
      <small className="muted" title={autoStopText()}>
        {t("otomatis")}
      </small>
    </>
  );
