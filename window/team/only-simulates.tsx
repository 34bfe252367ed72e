import { t } from "../../shared/i18n/t.ts";
import { TEAM_DEFAULT } from "../../shared/settings.ts";
import { mayBeReal } from "../../shared/status.ts";
import { useApp } from "../base/app-context.ts";
import { useSetting } from "../base/state/settings.ts";

/** Whether the team sends no order there, since its user hasn't allowed it. No account stands for the one on the screen. */
export function useOnlySimulates(account?: string | null): boolean {
  const { accounts, active } = useApp();
  const { sendAccounts } = useSetting("team", TEAM_DEFAULT);
  const key = account ?? active?.key;
  return key !== undefined && mayBeReal(accounts.find((one) => one.key === key)) && !sendAccounts.includes(key);
}

/** Stands wherever a case is arranged: its request may speak of orders. */
export const OnlySimulates = ({ account }: { account?: string | null }) =>
  useOnlySimulates(account) && (
    <p className="warn">
      {t(
        "Akun real: peluang berjalan sebagai simulasi, tanpa order, sampai Anda mengizinkan tim mengirim order di akun ini di Pengaturan > AI.",
      )}
    </p>
  );
