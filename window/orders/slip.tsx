/*
 * Shows the order slip over the screens and takes the user's answer to it. SlipProvider keeps one
 * SlipDesk, hands its open method down through the context and draws the session that the desk
 * shows. A session moves through phases, and OrderSlip derives its body and foot from the current
 * one: previewing, rejected, ready, confirming, done or failed. Offers from AI clients enter
 * through the same desk as requests made on the screens.
 */
import { type ReactNode, useEffect, useState, useSyncExternalStore } from "react";
import { t } from "../../shared/i18n/t.ts";
import type { SlipOffer } from "../../shared/orders.ts";
import type { AccountView } from "../../shared/status.ts";
import { callTool, windowApi } from "../api.ts";
import { useAccount, useApp } from "../app-context.ts";
import { accountName } from "../frame/account.ts";
import { useHideAccountNumbers } from "../frame/hidden-numbers.ts";
import { Button } from "../widgets/button.tsx";
import { ErrorText } from "../widgets/error-text.tsx";
import { SlipAccount } from "./slip-account.tsx";
import { confirmLabel, SlipConfirm } from "./slip-confirm.tsx";
import { SlipDesk } from "./slip-desk.ts";
import { SlipDetails } from "./slip-details.tsx";
import { isUnlimitedLeverage, type SlipUnits } from "./slip-figures.ts";
import { SlipFrame } from "./slip-frame.tsx";
import { orderLine } from "./slip-order-line.ts";
import { refusalText, SlipFailure, SlipOutcome } from "./slip-outcome.tsx";
import { SlipProgress } from "./slip-progress.tsx";
import { previewOf, type SlipSession } from "./slip-session.ts";
import { bundleStepCount, SlipContext, slipDigits } from "./slip-support.ts";
import "./slip.css";

/**
 * The desk gets its calls, progress events and clock from outside, so it doesn't reach for them
 * itself.
 */
const newDesk = () => new SlipDesk({ call: callTool, onProgress: windowApi.onBundleProgress, now: Date.now });

/** The orders that AI clients prepare, also one from before the page was loaded. */
function useOffers(desk: SlipDesk): void {
  // Cleanup removes both listeners; otherwise a second run of the effect would show an offer
  // twice.
  useEffect(() => {
    const show = (offer: SlipOffer) => {
      // Reports the closing by the preview's token, so that the other side can tell which offer is
      // finished. It comes after the spread below and so wins over an onClose in the offer.
      const onClose = () => windowApi.slipClosed(offer.preview.confirm_token);
      desk.open({ title: t("Preview dari Claude"), ...offer, onClose });
    };
    // Listening starts before the waiting offer is asked for, so one that arrives in between is
    // not missed.
    const stops = [windowApi.onSlip(show), windowApi.onSlipAnswered(desk.answered)];
    void windowApi.slipWaiting().then((offer) => offer && show(offer));
    return () => {
      for (const stop of stops) stop();
    };
  }, [desk]);
}

/** Gives every screen the way to open the order slip, and shows the orders that AI clients prepared. */
export function SlipProvider({ children }: { children: ReactNode }) {
  // Passed as a function, newDesk runs for the first render only and the desk keeps its identity,
  // on which the effects and subscriptions here depend.
  const [desk] = useState(newDesk);
  const { status, accounts, mode } = useApp();
  const active = status?.activeAccount ?? undefined;
  // Until a status has arrived the desk is told nothing, so an unknown account isn't taken for
  // having none.
  useEffect(() => {
    if (status) desk.follow({ accounts, active, mode });
  }, [desk, status, accounts, active, mode]);
  useOffers(desk);
  const slip = useSyncExternalStore(desk.subscribe, desk.shown);
  // The key gives each session a fresh OrderSlip, so no component state carries over from the slip
  // before.
  return (
    <SlipContext value={desk.open}>
      {children}
      {slip && <OrderSlip key={slip.id} slip={slip} desk={desk} />}
    </SlipContext>
  );
}

/** What an order is, what it can cost, and a yes or no to it. */
function OrderSlip({ slip, desk }: { slip: SlipSession; desk: SlipDesk }) {
  // React compares snapshots by identity, so the session must replace its phase, not alter it in
  // place, for the slip to redraw.
  const phase = useSyncExternalStore(desk.subscribe, () => slip.phase);
  const { accounts } = useApp();
  const hidden = useHideAccountNumbers();
  const account = accounts.find(({ key }) => key === slip.account);
  const preview = previewOf(phase);
  const units = useUnits(slip.account, account, slip.request.digits ?? slipDigits(preview));
  const close = () => desk.close(slip);
  const steps = preview ? bundleStepCount(preview) : 0;

  let foot: ReactNode;
  // Bundles are caught first: with three legs the foot counts progress out of 3, while a single
  // order has 0 steps and keeps its confirm buttons during sending.
  if (phase.at === "confirming" && steps > 0) {
    foot = <SlipProgress progress={phase.progress} total={steps} live={phase.preview.mode === "LIVE"} />;
  } else if (phase.at === "ready" || phase.at === "confirming") {
    // The account is named on the button only where there is more than one to confuse it with.
    const name = account && accounts.length > 1 ? accountName(account, hidden) : undefined;
    foot = (
      <SlipConfirm
        phase={phase}
        account={account}
        label={confirmLabel(phase.preview, name)}
        onConfirm={() => void slip.confirm()}
        onCancel={close}
      />
    );
  } else {
    foot = (
      <>
        {phase.at === "failed" && <SlipFailure error={phase.error} unsure={phase.unsure} />}
        <div className="slip-answers">
          <Button onClick={close}>{phase.at === "done" ? t("Selesai") : t("Tutup")}</Button>
        </div>
      </>
    );
  }

  return (
    <SlipFrame title={slip.request.title} mode={preview?.mode} phase={phase.at} onClose={close} foot={foot}>
      {account && (
        <SlipAccount account={account} caption={phase.at === "done" ? t("Akun") : t("Order untuk akun ini")} />
      )}
      {phase.at === "previewing" && (
        <p className="muted" role="status">
          {t("Memeriksa ke batas risiko dan broker…")}
        </p>
      )}
      {phase.at === "rejected" && (
        <>
          <p className="slip-order">{t("Tidak bisa diproses")}</p>
          <ErrorText>{refusalText(phase.error)}</ErrorText>
        </>
      )}
      {preview && <p className="slip-order copyable">{orderLine(preview)}</p>}
      {phase.at === "done" && <SlipOutcome answer={phase.answer} />}
      {preview && phase.at !== "done" && <SlipDetails preview={preview} units={units} account={slip.account} />}
    </SlipFrame>
  );
}

/**
 * The live currency and leverage belong to the active account alone. For an order on another
 * account the figures last seen there are used, as the active account's would mislabel its
 * amounts.
 */
function useUnits(key: string | undefined, account: AccountView | undefined, digits: number): SlipUnits {
  const { active, currency } = useApp();
  const { data: summary } = useAccount();
  const isActive = key === active?.key;
  const last = account?.last;
  return {
    digits,
    currency: (isActive && currency) || last?.currency || "",
    unlimitedLeverage: isUnlimitedLeverage((isActive ? summary : last)?.leverage),
  };
}
