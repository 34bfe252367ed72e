import { type ReactNode, useEffect, useState, useSyncExternalStore } from "react";
import { t } from "../../shared/i18n/t.ts";
import type { SlipOffer } from "../../shared/orders.ts";
import { userBusy, userOnWay } from "../ai-control/guide/user-idle.ts";
import { windowApi } from "../base/api.ts";
import { useApp } from "../base/app-context.ts";
import { callTool } from "../base/data/call-tool.ts";
import { emit, listen } from "../base/state/events.ts";
import { holdPresses } from "../base/state/held-presses.ts";
import { typing } from "../base/state/typing.ts";
import { behindLock, topModal } from "../base/widgets/layers.ts";
import { useArmed } from "../base/widgets/use-armed.ts";
import { SlipDesk } from "./desk.ts";
import { useGone } from "./gone.ts";
import { SlipContext } from "./open-slip.ts";
import { OrderSlip } from "./order-slip.tsx";
import type { SlipPreview } from "./preview.ts";
import { senderOf } from "./sender.ts";
import type { SlipSession } from "./session.ts";

const SEEN_EVERY_MS = 1000;
/** A position to which its broker gives another number is missing from the lists for up to a second. */
const RENUMBERED_MS = 2000;

const newDesk = () =>
  new SlipDesk({
    call: callTool,
    decline: windowApi.slipDecline,
    read: windowApi.slipRead,
    userOnWay,
    userBusy,
    now: Date.now,
  });

/** The orders that AIs prepare, also one from before the page was loaded. */
function useOffers(desk: SlipDesk): void {
  useEffect(() => {
    const show = (offered: SlipOffer) => {
      const { client, ...offer } = offered;
      if (client === undefined) {
        const title = t("Dari sebelum jendela dimuat ulang");
        return desk.open({ title, ...offer, onClose: () => windowApi.slipClosed(offer.preview.confirm_token) });
      }
      const ofChat = client === "chat";
      const sender = senderOf(offered);
      const title = t("Preview dari {name}", { name: sender });
      const onClose = () => {
        windowApi.slipClosed(offer.preview.confirm_token);
        emit("zuv:offer-closed");
      };
      const onAside = () => windowApi.slipAside(offer.preview.confirm_token);
      desk.open({ title, from: client, sender, ofChat, ...offer, onClose, onAside });
    };
    const stops = [
      windowApi.onSlip(show),
      windowApi.onSlipWaits(desk.waits),
      windowApi.onSlipLeaves(desk.leaves),
      windowApi.onSlipAnswered(desk.answered),
      windowApi.onSlipAlsoSent(desk.alsoSent),
      windowApi.onBundleProgress(desk.progressed),
      listen("zuv:chat-asked", desk.chatAsked),
      listen("zuv:chat-interrupted", desk.chatInterrupted),
      listen("zuv:chat-stopped", desk.putChatAside),
      listen("zuv:chat-opened", desk.readTalk),
      listen("zuv:chat-deleted", (talk) => void desk.withdrawTalk(talk)),
      listen("zuv:ai-stopped", (ai) => void desk.declineAis(ai)),
    ];
    void windowApi.slipWaiting().then((offers) => {
      offers.forEach(show);
      // Once all are there: one that has ended would give way to the next.
      for (const { preview, sent } of offers) if (sent?.answer) desk.answered(preview.confirm_token, sent.answer);
    });
    return () => {
      for (const stop of stops) stop();
    };
  }, [desk]);
}

/**
 * A press on the slip, an Escape or an Enter that comes before it counts may have been meant as an answer, or for what stood
 * there before. The slip tells so, and the AI doesn't send the order before its user has answered once more. A key for the
 * lock over it was meant for neither.
 */
function useEarlyNo(slip: SlipSession, { mayCancel, mayLeave }: { mayCancel: boolean; mayLeave: boolean }): void {
  useEffect(() => {
    const press = ({ target }: Event) => {
      if (!mayCancel && target instanceof Element && target.closest(".slip")) slip.keep();
    };
    const key = (event: KeyboardEvent) => {
      if (!mayLeave && !behindLock.get() && (event.key === "Escape" || event.key === "Enter")) slip.keep();
    };
    document.addEventListener("pointerdown", press, true);
    document.addEventListener("keydown", key, true);
    return () => {
      document.removeEventListener("pointerdown", press, true);
      document.removeEventListener("keydown", key, true);
    };
  }, [slip, mayCancel, mayLeave]);
}

/** Whether the slip has come right under a click that was meant for what lies below it. */
function useClickLost(mayLeave: boolean): boolean {
  const [isLost, setIsLost] = useState(false);
  useEffect(() => {
    if (mayLeave) return;
    // A press that began before the slip was there and ends beside it clicks on what holds both.
    const click = ({ target }: Event) => {
      if (target instanceof Element && target.querySelector(".slip")) setIsLost(true);
    };
    document.addEventListener("click", click, true);
    return () => document.removeEventListener("click", click, true);
  }, [mayLeave]);
  return isLost;
}

/** Tells for how long an AI's slip can be read: not behind the lock or another dialog, and not in a window that nobody sees. */
function useTellSeen(token: string | undefined): void {
  useEffect(() => {
    if (!token) return;
    const tell = () => {
      if (!document.hidden && topModal()?.matches(".slip")) windowApi.slipShown(token);
    };
    tell();
    const timer = setInterval(tell, SEEN_EVERY_MS);
    return () => clearInterval(timer);
  }, [token]);
}

/** Watches what an AI's slip asks about, or is to. */
function AskedSlip({ preview, desk }: { preview: SlipPreview; desk: SlipDesk }) {
  const { account, confirm_token: token } = preview;
  const isGone = useGone(preview, account)?.isAll === true;
  useEffect(() => {
    if (!isGone) return;
    const timer = setTimeout(() => {
      // What lies under it comes under the hand.
      if (desk.shown()?.request.preview?.confirm_token === token) holdPresses("screen");
      void desk.withdrawGone(token);
    }, RENUMBERED_MS);
    return () => clearTimeout(timer);
  }, [isGone, token, desk]);
  return null;
}

function AskedSlips({ desk }: { desk: SlipDesk }) {
  const [asked, setAsked] = useState(desk.asked);
  useEffect(() => desk.subscribe(() => setAsked(desk.asked())), [desk]);
  return asked.map((preview) => <AskedSlip key={preview.confirm_token} {...{ preview, desk }} />);
}

/** Stays while an AI's slips take each other's place: however fast they come, their user can put them away. */
function SlipPlace({ slip, desk }: { slip: SlipSession; desk: SlipDesk }) {
  // What came of an order comes by itself as well.
  const isOwn = slip.request.from === undefined && !slip.isBack;
  // A press on a button is meant for it once the slip can be seen; one beside the slip may be meant for what lies there.
  const isSeen = useArmed("by a press", isOwn);
  const isCalledFor = isOwn && !slip.request.onBeside;
  const isRested = useArmed(isCalledFor ? "by a press" : "by itself");
  // Keys that go on are meant for what was there before, and so is the Enter that follows them.
  const isMeant = !typing.use() || isOwn;
  const [mayCancel, mayLeave] = [isSeen && isMeant, (isRested || isOwn) && isMeant];
  useEarlyNo(slip, { mayCancel, mayLeave });
  const isClickLost = useClickLost(mayLeave);
  useTellSeen(slip.request.preview?.confirm_token);
  return <OrderSlip key={slip.id} {...{ slip, desk, mayCancel, mayLeave, isRested, isClickLost }} mayPause={isMeant} />;
}

/** Gives every screen the way to open the order slip, and shows the orders that AIs prepared. */
export function SlipProvider({ children }: { children: ReactNode }) {
  const [desk] = useState(newDesk);
  const { status, accounts, mode } = useApp();
  const active = status?.activeAccount ?? undefined;
  useEffect(() => {
    if (status && mode) desk.follow({ accounts, active, mode, pause: status.aiPause ?? undefined });
  }, [desk, status, accounts, active, mode]);
  useOffers(desk);
  const slip = useSyncExternalStore(desk.subscribe, desk.shown);
  return (
    <SlipContext value={desk}>
      {children}
      <AskedSlips desk={desk} />
      {slip && <SlipPlace key={slip.place} slip={slip} desk={desk} />}
    </SlipContext>
  );
}
