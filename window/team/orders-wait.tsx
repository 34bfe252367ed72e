import { t } from "../../shared/i18n/t.ts";
import { noOrderWords } from "../../shared/no-order.ts";
import { sizeHeld } from "../../shared/size-held.ts";
import { SizeHeld } from "./size-held.tsx";

/** Stands wherever a case is arranged: why the team sends no order by itself then, whatever mode is chosen there. */
export function OrdersWait({ request }: { request: string }) {
  const said = noOrderWords(request);
  if (said === undefined) return <SizeHeld held={sizeHeld(request)} />;
  return (
    <p role="status">
      {t(
        'Permintaan ini terbaca tidak ingin order ("{said}"), jadi modenya Penasihat: tim tidak mengirim order sendiri. Untuk Otomatis, ubah permintaannya.',
        { said },
      )}
    </p>
  );
}
