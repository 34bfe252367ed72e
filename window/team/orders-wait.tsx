import { t } from "../../shared/i18n/t.ts";
import { wantsNoOrder } from "../../shared/no-order.ts";
import { sizeHeld } from "../../shared/size-held.ts";
import { SizeHeld } from "./size-held.tsx";

/** Stands wherever a case is arranged: why the team sends no order by itself then, whatever mode is chosen there. */
export const OrdersWait = ({ request }: { request: string }) =>
  wantsNoOrder(request) ? (
    <p role="status">
      {t(
        "Permintaan ini terbaca tidak ingin order, jadi modenya Penasihat: tim tidak mengirim order sendiri. Untuk Otomatis, ubah permintaannya.",
      )}
    </p>
  ) : (
    <SizeHeld held={sizeHeld(request)} />
  );
