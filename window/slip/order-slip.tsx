/*
 * Draws the slip that asks for a yes or no to an order and later shows what came of it. The slip
 * and its desk hold the state outside React; the component subscribes through the desk and picks
 * its foot and body by `slip.phase`. Presses go back to the slip or the desk as calls such as
 * `confirm`, `stop`, `decline` and `close`, and the next phase comes in by the subscription.
 * Lookups for digits, currency and lost positions run beside it and refine what is shown. Slips
 * prepared by an AI take stricter rules for who may answer them.
 */
import { type ReactNode, useSyncExternalStore } from "react";
import { deedOf } from "../../shared/deed.ts";
import { t } from "../../shared/i18n/t.ts";
import { isFor, toUser } from "../../shared/refusals/refusals.ts";
import type { AccountView } from "../../shared/status.ts";
import { accountName } from "../account/account.ts";
import { useHideAccountNumbers } from "../account/hidden-numbers.ts";
import { useAccount, useApp } from "../base/app-context.ts";
import { actorNow } from "../base/data/actor.ts";
import { useTool } from "../base/data/use-tool.ts";
import { notTaken } from "../base/state/untaken-presses.ts";
import { AI_ALLOW, AI_DENY, aiConfirm } from "../base/widgets/ai-marks.ts";
import { Button } from "../base/widgets/button.tsx";
import { ErrorText } from "../base/widgets/error-text.tsx";
import { SINGLE_PRESS } from "../base/widgets/single-press.ts";
import { SlipAccount, SlipElsewhere } from "./account.tsx";
import { SlipAlsoSent } from "./also-sent.tsx";
import { SlipClosedAgain, SlipClosedResult } from "./closed-result.tsx";
import { confirmLabel, SlipConfirm } from "./confirm.tsx";
import type { SlipDesk } from "./desk.ts";
import { SlipDetails } from "./details.tsx";
import { isUnlimitedLeverage, type SlipUnits, ticketsText } from "./figures.ts";
import { useGone } from "./gone.ts";
import { correctionText, insteadText, waitingText } from "./instead.ts";
import { levelChangeText, slipDigits } from "./levels.ts";
import { orderLine } from "./order-line.ts";
import { SlipFailure, SlipOutcome } from "./outcome.tsx";
import { SlipFrame } from "./paper.tsx";
import { SlipPassedResults, sinceText } from "./passed-results.tsx";
import { PauseAis } from "./pause-ais.tsx";
import { bundleStepCount, newOrderSymbol, type SlipPreview } from "./preview.ts";
import { SlipProgress } from "./progress.tsx";
import { resizedText } from "./resized.ts";
import { mayHaveLeft, type SlipSession } from "./session.ts";
import { usePreviewNow } from "./use-preview-now.ts";
import { useWaysOn } from "./ways-on.ts";
import "./slip.css";

/**
 * The slip and the desk carry the state; the flags are decided by the caller, and the component
 * just obeys them. `mayCancel` gates the no, and also the back button when `slip.isBack` is set,
 * while `mayLeave` gates Escape and presses beside the slip.
 */
interface OrderSlipProps {
  slip: SlipSession;
  desk: SlipDesk;
  /** An AI's question may come under a hand that clicks at something else: that press must not be its no either. */
  mayCancel: boolean;
  /** By Escape or a press beside it. */
  mayLeave: boolean;
  /** A press beside the question may be meant for it by now. */
  isRested: boolean;
  /** It has taken a click that was meant for what lies below it. */
  isClickLost: boolean;
  /** The emergency stop counts at once: it is meant for whatever the AI does. */
  mayPause: boolean;
}

/** What an order is, what it can cost, and a yes or no to it. */
export function OrderSlip(props: OrderSlipProps) {
  const { slip, desk, mayCancel, mayLeave, isRested, isClickLost, mayPause } = props;
  // The slip is read inside the snapshot function, so a change shows once the desk notifies its
  // subscribers. React compares snapshots by identity: `phase` has to stay the same object until
  // it really changes, or the component would render without end.
  const phase = useSyncExternalStore(desk.subscribe, () => slip.phase);
  const isStopped = useSyncExternalStore(desk.subscribe, () => slip.isStopped);
  const mustBeRead = useSyncExternalStore(desk.subscribe, () => slip.mustBeRead);
  // `desk.passed` is handed over bare, like `desk.subscribe`, so neither may rely on being called
  // as a method of the desk. It must return the same reference while nothing has changed.
  const passed = useSyncExternalStore(desk.subscribe, desk.passed);
  const isKept = useSyncExternalStore(desk.subscribe, () => slip.isKept);
  const isWrittenSince = useSyncExternalStore(desk.subscribe, () => slip.isWrittenSince);
  const { accounts } = useApp();
  const hidden = useHideAccountNumbers();
  // Gives undefined for a key that is not among the accounts, and the account rows are then left
  // out below.
  const accountOf = (wanted?: string) => accounts.find(({ key }) => key === wanted);
  const account = accountOf(slip.account);
  // With a single account there is nothing to tell apart, so no name is given and the texts go
  // without one. With two or more, the name respects the setting that hides account numbers.
  const nameOf = (key?: string) => {
    const one = accounts.length > 1 ? accountOf(key) : undefined;
    return one && accountName(one, hidden);
  };
  // The text is built within the snapshot, not after it. A freshly built list would differ at each
  // comparison, whereas equal text compares as equal and causes no new render.
  const waiting = useSyncExternalStore(desk.subscribe, () => waitingText(desk.waiting(), nameOf));
  const correction = useSyncExternalStore(desk.subscribe, () =>
    correctionText(desk.corrections(slip), slip.request.sender),
  );
  const since = useSyncExternalStore(desk.subscribe, () => sinceText(desk.since(), slip.account, nameOf));
  // Watched just while the question is open. In other phases the hook gets undefined, but it is
  // still called, since hooks must run in the same order on each render.
  const gone = useGone(phase.at === "ready" ? phase.preview : undefined, slip.account);
  const money = useMoneyUnits(slip.account, account);
  // From here on `preview` is what the slip shows at this moment, while `phase.preview` is the one
  // that came with the phase. The currency is needed first, so `useMoneyUnits` runs before it.
  const preview = usePreviewNow(phase, slip.account, money.currency);
  const digits = useSlipDigits(preview, slip.account);
  // Digits named by the request win over those looked up. `??` lets a request for 0 decimals
  // stand, which `||` would replace.
  const units = { ...money, digits: slip.request.digits ?? digits };
  // Three ways out: `close` puts the slip away without an answer, `decline` is the user's no, and
  // `leave` goes through the desk's own rules for Escape and the like.
  const close = () => desk.close(slip);
  // Does nothing while `mayCancel` is false. The desk is also told whether the matter was over
  // already, so that it can tell such a no from another.
  const decline = () => {
    if (mayCancel) void desk.decline(slip, gone?.isOver);
  };
  // `from` is set on requests that an AI prepared. It decides here who may leave the slip, whether
  // the pause button appears and how the frame is marked for AIs.
  const ofAi = slip.request.from !== undefined;
  const leave = () => {
    // An AI may press Escape in any dialog, but its no would be told as the user's.
    if (ofAi && actorNow()) return notTaken("this order was prepared by an AI, and only the user answers it.");
    if (mayLeave) void desk.leave(slip);
  };
  // A press beside the slip. While the order is still asked about, or was rejected, the press is
  // ignored until the slip has rested. Once the order is being sent, has failed or is done, no
  // rest is needed and `onBeside` is not called.
  const leaveBeside = () => {
    const isAsked = phase.at === "previewing" || phase.at === "ready" || phase.at === "rejected";
    if (isAsked && !isRested) return;
    leave();
    // Runs after `leave`, whether or not that call put the slip away: `leave` returns nothing to
    // go by.
    if (isAsked) slip.request.onBeside?.();
  };
  // 0 for an order that is no bundle, and also while there is no preview yet. Both count as "no
  // steps" in the choice of the foot below.
  const steps = preview ? bundleStepCount(preview) : 0;
  const { tool, args } = slip.request;
  const waysOn = useWaysOn();
  // Phases without a `why` offer no ways on. The arguments are passed along just for
  // `preview_order`; for another tool the ways have to do without them.
  const ways = "why" in phase ? waysOn(phase.why, slip.account, tool === "preview_order" ? args : undefined) : [];

  let foot: ReactNode;
  // Progress replaces the question for a bundle, or when a single order is held waiting. A plain
  // single order that is being confirmed stays with `SlipConfirm` in the next branch, so its
  // button does not vanish under the hand.
  if (phase.at === "confirming" && (steps > 0 || phase.progress.waits)) {
    // A waiting single order has 0 steps, so the total is raised to 1. The one button first stops
    // the sending; once `isStopped` has come through, its place is taken by the one that closes
    // the slip.
    foot = (
      <>
        <SlipProgress
          progress={phase.progress}
          total={Math.max(steps, 1)}
          live={phase.preview.mode === "LIVE"}
          deed={deedOf(phase.preview)}
          isStopped={isStopped}
        />
        {/* The second press of a double click must not put away the slip as well. */}
        <div className="slip-answers" {...SINGLE_PRESS}>
          {isStopped ? (
            <Button onClick={close}>{t("Kembali")}</Button>
          ) : (
            <Button onClick={() => void slip.stop()}>{t("Hentikan")}</Button>
          )}
        </div>
      </>
    );
  } else if (phase.at === "ready" || phase.at === "confirming") {
    const { instead } = slip;
    // The cautions belong to the open question and disappear once it is confirmed, while
    // `SlipConfirm` stays for both phases. `onConfirm` hands back `preview`, the figures shown
    // now, together with the age it is given, and not `phase.preview`. Something gone that has
    // been remade counts as overtaken and not as over, so `isOver` and `isOvertaken` are never
    // both true on account of `gone` alone.
    foot = (
      <>
        {phase.at === "ready" && instead && (
          <p className="slip-caution" role="status">
            {insteadText(instead, phase.preview, slip.request.sender)}
          </p>
        )}
        {phase.at === "ready" && isWrittenSince && (
          <p className="slip-caution" role="status">
            {t(
              "Anda menulis lagi ke AI Chat setelah slip ini disiapkan. Setujui hanya kalau Anda masih menginginkannya.",
            )}
          </p>
        )}
        {phase.at === "ready" && correction && (
          <p className="slip-caution" role="status">
            {correction}
          </p>
        )}
        <SlipConfirm
          // Each of them is answered by a press of its own.
          key={`${slip.timesMissed} ${mustBeRead}`}
          phase={phase}
          account={account}
          label={confirmLabel(phase.preview, nameOf(slip.account))}
          userOnly={slip.userConfirms}
          offered={slip.request.preview !== undefined}
          isOver={gone?.isOver === true && !gone.isRemade}
          isOvertaken={gone?.isRemade || Boolean(preview?.overtaken?.length)}
          mayCancel={mayCancel}
          mayLeave={mayLeave}
          mustBeRead={mustBeRead}
          onRead={() => slip.markRead()}
          onConfirm={(age) => void slip.confirm(preview, age)}
          onRenew={() => slip.renew()}
          onCancel={decline}
        />
      </>
    );
  } else {
    // The foot for the phases left over: previewing, rejected, failed and done. Its back button
    // declines a rejected order, which `mayCancel` may hold back, and closes the slip in the
    // others. That button is the main one just when there are ways on and none of them mends; a
    // mending way takes that rank itself.
    foot = (
      <>
        {phase.at === "failed" && <SlipFailure {...phase} deed={deedOf(phase.preview)} account={slip.account} />}
        {since && (
          <p className="slip-caution" role="status">
            {since}
          </p>
        )}
        {/* A double click on the button that sent must not put away what came of it. */}
        <div className="slip-answers" {...SINGLE_PRESS}>
          <Button
            // Not the button that loosens a limit: the hand would follow it.
            kind={ways.length > 0 && !ways.some(({ mends }) => mends) ? "main" : "plain"}
            disabled={slip.isBack && !mayCancel}
            // To put away what was sent is no second question.
            {...(phase.at === "done" && AI_ALLOW)}
            onClick={phase.at === "rejected" ? decline : close}
          >
            {/* "Close" would seem to close the position. */}
            {phase.at === "done" ? t("Selesai") : t("Kembali")}
          </Button>
          {ways.map(({ label, run, mends }) => (
            <Button
              key={label}
              kind={mends ? "main" : "plain"}
              onClick={() => {
                // The slip is put away before the way runs, so whatever `run` brings up does not
                // have to share the screen with a slip that is finished.
                close();
                run();
              }}
            >
              {label}
            </Button>
          ))}
        </div>
      </>
    );
  }

  const order = preview && orderLine(preview);
  // Just `undefined` drops a level; a 0 would still be told. With a stop loss and no take profit
  // the list holds one text, beginning with "SL".
  const levels = (["sl", "tp"] as const).flatMap((name) => {
    const level = preview?.[name];
    return level === undefined ? [] : [`${name.toUpperCase()} ${levelChangeText(level, units.digits)}`];
  });
  // Shown for an open question whose position or order is still there; `gone` has a caution of its
  // own. The other two values of `slip.missed`, "held up" and "also sent", are told further down.
  const resized = phase.at === "ready" && preview && !gone && resizedText(preview, slip.missed === "changed");
  // Orders sent meanwhile matter beside a new order, since both could be wanted or one be a
  // repeat. For closes and changes the list is empty. `SlipPassedResults` gets the same list as
  // `named`.
  const alsoSent = phase.at === "ready" && newOrderSymbol(phase.preview) ? slip.alsoSent : [];
  const closed = preview?.tickets ? [ticketsText(preview.tickets)] : [];
  // Two kinds of reasons, about an opposite position being closed or a hedge loosened, are picked
  // out and worded for the user. They join the text that an AI has to confirm.
  const unhedged =
    preview?.why?.filter((reason) => isFor([reason], "opposite_closed", "hedge_loosened")).map(toUser) ?? [];
  const kind = preview && deedOf(preview) ? "position" : "order";
  // For a slip that no AI prepared, the frame carries the full line for an AI to confirm: the
  // order, its levels, the tickets to close and the hedge warnings, joined by commas. Anything
  // added to what the order does belongs in that list too. `step` joins the phase and
  // `mustBeRead`, so "ready true" and "ready false" count as two steps for the frame.
  return (
    <SlipFrame
      foot={
        <>
          {foot}
          {ofAi && <PauseAis disabled={!mayPause} onPaused={() => desk.declineAis()} />}
        </>
      }
      // What an AI has prepared no AI answers, its own neither.
      ai={ofAi ? AI_DENY : aiConfirm(kind, [order, ...levels, ...closed, ...unhedged].join(", "))}
      tells={slip.request.sent !== undefined && phase.at !== "ready"}
      title={slip.request.title}
      mode={preview?.mode}
      step={`${phase.at} ${mustBeRead}`}
      onClose={leave}
      onBeside={leaveBeside}
    >
      {account && (
        <SlipAccount account={account} caption={phase.at === "done" ? t("Akun") : t("Order untuk akun ini")} />
      )}
      {account && phase.at !== "done" && <SlipElsewhere account={account} />}
      {/* Also beside what came of this one: its user may take all for done, while the next one runs out behind it. */}
      {waiting && (
        <p className={phase.at === "done" ? "slip-caution" : undefined} role="status">
          {waiting}
        </p>
      )}
      {isClickLost && (
        <p className="slip-caution" role="status">
          {t(
            "Klik tadi tidak dihitung: slip ini baru saja muncul di atasnya. Kalau masih diinginkan, klik lagi setelah slip ini.",
          )}
        </p>
      )}
      {phase.at === "ready" && isKept && !slip.request.ofChat && (
        <p className="slip-caution" role="status">
          {t("Anda menekan tepat saat slip ini muncul. AI tidak bisa mengirimnya sampai Anda menjawab sekali lagi.")}
        </p>
      )}
      <SlipPassedResults passed={passed} named={alsoSent} account={slip.account} />
      {alsoSent.length > 0 && <SlipAlsoSent sent={alsoSent} sender={slip.request.sender} account={slip.account} />}
      {phase.at === "previewing" && (
        <p className="muted" role="status">
          {t("Memeriksa ke batas risiko dan broker…")}
        </p>
      )}
      {phase.at === "rejected" && (
        <>
          <p className="slip-order">{t("Tidak bisa diproses")}</p>
          {order && <p className="copyable">{order}</p>}
          <ErrorText>{phase.error}</ErrorText>
        </>
      )}
      {preview && phase.at !== "rejected" && (
        <>
          <p className="slip-order copyable">
            {order}
            {preview.about.ticket && !slip.request.title.includes(`#${preview.about.ticket}`) && (
              <small className="muted"> #{preview.about.ticket}</small>
            )}
          </p>
          {gone && (
            <p className="slip-caution" role="status">
              {gone.text}
            </p>
          )}
          {phase.at === "ready" && slip.missed === "held up" && (
            <p className="slip-caution" role="status">
              {t(
                "Tekanan tadi tertahan terlalu lama, jadi belum ada yang dikirim. Kalau masih diinginkan, tekan sekali lagi.",
              )}
            </p>
          )}
          {phase.at === "ready" && slip.missed === "also sent" && (
            <p className="slip-caution" role="status">
              {t(
                "Tekanan tadi belum mengirim apa pun, karena order dari AI baru saja terkirim. Kalau yang ini masih diinginkan juga, tekan sekali lagi.",
              )}
            </p>
          )}
          {resized && (
            <p className="slip-caution" role="status">
              {resized}
            </p>
          )}
          {phase.at === "done" ? (
            <SlipOutcome
              answer={phase.answer}
              sentBy={slip.sentBy}
              preview={preview}
              units={units}
              account={slip.account}
            >
              <SlipClosedResult
                {...{ preview, units }}
                answer={phase.answer}
                since={phase.since}
                until={phase.until}
                account={slip.account}
              />
              {newOrderSymbol(preview) && (
                <SlipClosedAgain answer={phase.answer} units={units} account={slip.account} />
              )}
            </SlipOutcome>
          ) : (
            <SlipDetails
              {...{ preview, units }}
              account={slip.account}
              before={slip.request.before}
              isOvertaken={slip.isOvertaken}
              hasResult={phase.at === "failed"}
              left={mayHaveLeft(phase)}
              onPrice={slip.seePrice}
            />
          )}
        </>
      )}
    </SlipFrame>
  );
}

/**
 * Decimals of the symbol's prices. The lookup is switched off while the symbol is unknown, and the
 * empty string merely fills the argument. Until the facts arrive `slipDigits` gets undefined and
 * must settle on the preview alone.
 */
function useSlipDigits(preview: SlipPreview | undefined, account: string | undefined): number {
  const symbol = preview?.about.symbol;
  const facts = useTool("get_symbol_info", { symbol: symbol ?? "", account }, 0, Boolean(symbol)).data;
  return slipDigits(preview, facts?.digits);
}

/**
 * Currency and leverage for the slip's account, which need not be the active one. The live figures
 * describe the active account, so for another key the account's last known state is used instead;
 * mixing them would label one account's money with another's currency.
 */
function useMoneyUnits(key: string | undefined, account: AccountView | undefined): Omit<SlipUnits, "digits"> {
  const { active, currency } = useApp();
  const { data: summary } = useAccount();
  const isActive = key === active?.key;
  const last = account?.last;
  // For the active account the currency goes from the live one to the last known one to "". The
  // leverage has no such second source: it comes from the summary for the active account and from
  // `last` for another.
  return {
    currency: (isActive && currency) || last?.currency || "",
    unlimitedLeverage: isUnlimitedLeverage((isActive ? summary : last)?.leverage),
  };
}
