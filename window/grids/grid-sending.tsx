import { t } from "../../shared/i18n/t.ts";
import { Button } from "../base/widgets/button.tsx";
import { useGridStop } from "../slip/open-slip.ts";

interface GridSendingProps {
  account: string | undefined;
  gridId: number;
  /** How many of its orders haven't come yet. */
  coming: number;
  onStopped(): void;
}

/** Whoever has put away the slip of a grid that is being sent reads here that it goes on, and can stop it. */
export function GridSending({ account, gridId, coming, onStopped }: GridSendingProps) {
  const stop = useGridStop(account, gridId);
  return (
    <div className="running-grid-sending">
      <p>{t("Masih dikirim. Order yang belum keluar: {n}.", { n: coming })}</p>
      {stop && (
        <Button small onClick={() => void stop().then(onStopped)}>
          {t("Hentikan")}
        </Button>
      )}
    </div>
  );
}
