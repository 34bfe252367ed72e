import { t } from "../../shared/i18n/t.ts";
import { accountName } from "../../shared/refusals/wording.ts";
import { useApp } from "../base/app-context.ts";
import { useTool } from "../base/data/use-tool.ts";
import { ErrorText } from "../base/widgets/error-text.tsx";

const ARMED_MS = 5000;

/** What waits or runs by itself, on every account. */
export const useArmed = () => useTool("list_automations", { kind: "conditional" }, ARMED_MS);

/** An expert that is away hears neither of the mode nor of the pause: it goes on with what it keeps as before. */
export function UnreachedOrders() {
  const { mode, status } = useApp();
  const isHeld = mode !== "LIVE" || status?.aiPause !== undefined;
  const armed = useArmed().data?.armed ?? [];
  return armed.map(({ account, under_old_mode: n = 0 }) => {
    if (n === 0) return null;
    const values = { account: accountName(account), n };
    return (
      <ErrorText key={account}>
        {isHeld
          ? t(
              "MT5 akun {account} tidak terjangkau. {n} order bersyarat di sana masih bisa terkirim: matikan Algo Trading di MT5 itu.",
              values,
            )
          : t(
              "MT5 akun {account} tidak terjangkau. {n} order bersyarat di sana belum bisa terkirim sampai MT5 itu tersambung lagi.",
              values,
            )}
      </ErrorText>
    );
  });
}
