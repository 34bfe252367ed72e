import { useEffect } from "react";
import { t } from "../../shared/i18n/t.ts";
import { useNameByKey } from "../account/name-elsewhere.ts";
import { useApp } from "../base/app-context.ts";
import { useTool, useToolForEach } from "../base/data/use-tool.ts";
import { remarkTexts } from "../base/errors.ts";
import { ErrorText } from "../base/widgets/error-text.tsx";
import { useSettings } from "./use-settings.ts";

const ARMED_MS = 5000;

/** What waits or runs by itself, on every account. */
export const useArmed = (everyMs = ARMED_MS) => useTool("list_automations", { kind: "conditional" }, everyMs);

/** The accounts, or this one, whose expert is away and would send orders within the limits of before. */
export function useOldLimits(account?: string) {
  const { limitSaves } = useSettings();
  const { data, refresh } = useArmed();
  // biome-ignore lint/correctness/useExhaustiveDependencies: read again after each save of limits
  useEffect(refresh, [limitSaves]);
  return (data?.armed ?? []).filter((one) => one.under_old_limits && (!account || one.account === account));
}

/** Whether pending orders wait on any account, or on this one. No limit keeps them from filling. */
function useWaiting(account: string | undefined): boolean {
  const asked = useApp().accounts.filter(({ key }) => !account || key === account);
  const listed = useToolForEach("get_pending_orders", asked, ARMED_MS);
  return asked.some(({ key, last }) => (listed.get(key)?.orders.length ?? last?.orders ?? 0) > 0);
}

/** What can't be kept of the saved limits, on this account or the active one. */
export function Unkept({ account }: { account?: string }) {
  const { limitSaves } = useSettings();
  const { accounts, active } = useApp();
  const isOnline = accounts.some(({ key, online }) => online && key === (account ?? active?.key));
  const { data, refresh } = useTool("get_risk_budget", { account }, 5000, isOnline);
  // biome-ignore lint/correctness/useExhaustiveDependencies: read again after each save of limits
  useEffect(refresh, [limitSaves]);
  return remarkTexts(data?.warnings ?? [], data?.why).map((warning) => (
    <span key={warning} className="warn">
      {warning}
    </span>
  ));
}

/** The active account has its own in place of some default limits that were changed. */
export interface OwnKept {
  /** The names of the changed ones that hold there too. */
  butNew: string;
}

interface LimitsSavedProps {
  /** Whose limits were saved; none for the default ones. */
  account?: string;
  old: ReturnType<typeof useOldLimits>;
  own?: OwnKept;
  /** The other accounts that go on with limits of their own. */
  elsewhere?: string;
}

/** What a save of limits has come to, and where it hasn't come yet. */
export function LimitsSaved({ account, old, own, elsewhere }: LimitsSavedProps) {
  const anyWaits = useWaiting(account);
  const saved = old.length > 0 ? t("Tersimpan.") : t("Tersimpan dan langsung berlaku.");
  const kept =
    own &&
    (own.butNew
      ? t("Tersimpan. Akun aktif tetap memakai batasnya sendiri, tetapi ini berubah juga di sana: {limits}", {
          limits: own.butNew,
        })
      : t("Tersimpan. Akun aktif tetap memakai batasnya sendiri."));
  return (
    <>
      <span role="status">
        {kept ?? saved}
        {elsewhere && ` ${t("Yang punya batas sendiri tetap memakainya: {accounts}.", { accounts: elsewhere })}`}
        {anyWaits && ` ${t("Order pending yang sudah menunggu masih bisa terisi.")}`}
      </span>
      <OldLimits old={old} />
    </>
  );
}

export function OldLimits({ old }: { old: ReturnType<typeof useOldLimits> }) {
  const nameByKey = useNameByKey();
  return old.map(({ account, under_old_limits: n = 0 }) => (
    <ErrorText key={account}>
      {t(
        "MT5 akun {account} tidak terjangkau. {n} order bersyarat di sana masih memakai batas risiko yang lama: matikan Algo Trading di MT5 itu.",
        { account: nameByKey(account), n },
      )}
    </ErrorText>
  ));
}

/** An expert that is away hears neither of the mode nor of the pause: it goes on with what it keeps as before. */
export function UnreachedOrders() {
  const { mode, status } = useApp();
  const isHeld = mode !== "LIVE" || status?.aiPause !== undefined;
  const nameByKey = useNameByKey();
  const armed = useArmed().data?.armed ?? [];
  return armed.map(({ account, under_old_mode: n = 0 }) => {
    if (n === 0) return null;
    const values = { account: nameByKey(account), n };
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
