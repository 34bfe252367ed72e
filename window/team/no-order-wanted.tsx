import { t } from "../../shared/i18n/t.ts";
import { wantsNoOrder } from "../../shared/no-order.ts";

/** Stands wherever a case is arranged: whatever mode is chosen there, the team sends no order by itself then. */
export const NoOrderWanted = ({ request }: { request: string }) =>
  wantsNoOrder(request) && (
    <p role="status">
      {t(
        "Permintaan ini tidak ingin order, jadi modenya Penasihat: tim tidak mengirim order sendiri. Untuk Otomatis, ubah permintaannya.",
      )}
    </p>
  );
