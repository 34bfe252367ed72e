import { useState } from "react";
import { t } from "../../shared/i18n/t.ts";
import { armedText } from "../account/armed.ts";
import { alertsForTeam } from "../alerts/store.ts";
import { useApp } from "../base/app-context.ts";
import { joined } from "../base/joined.ts";
import { saveSettings } from "../base/state/settings.ts";
import { Button } from "../base/widgets/button.tsx";
import { ErrorText } from "../base/widgets/error-text.tsx";
import { SINGLE_PRESS } from "../base/widgets/single-press.ts";
import { noteNewlyLive } from "../slip/quick-settings.ts";
import { UnreachedOrders, useArmed } from "./unreached-orders.tsx";
import { UnsavedHere } from "./unsaved-stop.tsx";

/** What is set up is read anew this often: an order that was set a moment ago counts, too. */
export const SET_UP_MS = 1000;

/**
 * What simulation means for all accounts. The way back to it asks nothing, so this stands beside its button before the
 * press, and after it.
 */
export function HeldBySimulation({ live }: { live: boolean }) {
  const { accounts } = useApp();
  const armed = useArmed(SET_UP_MS).data?.armed ?? [];
  const held = accounts.map(({ key, label, online }) => {
    const own = armed.find(({ account }) => account === key);
    // An expert that is away doesn't hear of the simulation, and sends what it keeps.
    const unheard = (live ? !online && own?.kept_by_mt5 : own?.under_old_mode) || 0;
    const orders = (own?.conditional_orders ?? 0) - unheard;
    return { label, orders, what: armedText({ ...own, conditional_orders: orders }, alertsForTeam(key)) };
  });
  const parts = [
    accounts.length > 1 && t("Simulasi berlaku untuk semua akun sekaligus, bukan hanya akun aktif."),
    ...held.map(
      ({ label, what }) =>
        what &&
        t("Selama simulasi, yang disetel di akun {label} tidak mengirim order sungguhan: {what}.", { label, what }),
    ),
    held.some(({ orders }) => orders > 0) &&
      t("Order bersyarat yang terpicu selama simulasi habis terpakai: tidak dikirim, juga tidak setelah LIVE lagi."),
  ];
  const text = joined(" ", ...parts);
  return text && <p className="settings-hint">{text}</p>;
}

/** In simulation nobody but their user looks after these positions, so this stands here before the press as well. */
export function WithoutStop() {
  const { accounts } = useApp();
  const armed = useArmed(SET_UP_MS).data?.armed ?? [];
  return accounts.map(({ key, label }) => {
    const tickets = armed.find(({ account }) => account === key)?.positions_without_stop;
    return (
      tickets && (
        <ErrorText key={key}>
          {t(
            "Posisi {tickets} di akun {label} TANPA stop loss: broker belum menerimanya. ZUV hanya terus mencoba di LIVE; selama simulasi, pasang sendiri di MT5.",
            { tickets: `#${tickets.join(", #")}`, label },
          )}
        </ErrorText>
      )
    );
  });
}

export const GoesOnInMt5 = () => (
  <p className="settings-hint">
    {t(
      "Yang dimulai di LIVE tetap berjalan di MT5: posisi yang terbuka terus untung atau rugi sungguhan, order pending masih bisa terisi, dan EA tetap menggeser stop otomatis yang dipasang AI dan menutup grid yang mencapai target totalnya. Di simulasi aplikasi tidak bisa menutup atau membatalkannya; lakukan di MT5.",
    )}
  </p>
);

/** The way back from real orders, where the PIN stands before the page that has it: becoming safer needs none. */
export function BackToSimulation() {
  const { mode } = useApp();
  const { refresh } = useArmed();
  const [wasLive, setWasLive] = useState(false);
  const [error, setError] = useState<string>();
  const live = mode === "LIVE";
  if (!live && !wasLive) return null;
  const simulate = async () => {
    setWasLive(true);
    noteNewlyLive([]);
    const answer = await saveSettings({ dryRun: true });
    setError(answer.ok ? undefined : answer.error);
    refresh();
  };
  return (
    <>
      <div>
        {(live || error) && (
          <Button onClick={() => void simulate()} {...SINGLE_PRESS}>
            {t("Kembali ke simulasi")}
          </Button>
        )}
        <p role="status">
          {!live && t("Simulasi: setiap order hanya divalidasi broker, tidak ada yang dikirim. Cocok untuk latihan.")}
        </p>
      </div>
      <HeldBySimulation live={live} />
      <WithoutStop />
      {!live && <GoesOnInMt5 />}
      <UnreachedOrders />
      <UnsavedHere stop="simulation" />
      {error && <ErrorText>{error}</ErrorText>}
    </>
  );
}
