import type { ReactNode } from "react";
import type { ChangedLevels } from "../../shared/changed-levels.ts";
import { type Deed, deedOf } from "../../shared/deed.ts";
import { t } from "../../shared/i18n/t.ts";
import { type BundleStep, type ConfirmResult, closesOf, countReply } from "../../shared/orders.ts";
import { isFor, toUser } from "../../shared/refusals/refusals.ts";
import type { Reason } from "../../shared/refusals/wording.ts";
import type { IpcResult } from "../../shared/result.ts";
import { useNameElsewhere } from "../account/name-elsewhere.ts";
import { problemLine, problemList, problemText } from "../base/errors.ts";
import { dayClockText, formatAmount, givenPriceText, lotText } from "../base/format.ts";
import { ErrorText } from "../base/widgets/error-text.tsx";
import { simulatedText } from "./deed.ts";
import { failureText, placed } from "./failure.ts";
import { changeFigures, type SlipUnits, ticketsText, withCurrency } from "./figures.ts";
import { SlipGridRest } from "./grid-rest.tsx";
import { intoSight } from "./into-sight.ts";
import { isOfLateTarget, useLateTarget } from "./late-target.ts";
import type { SlipPreview } from "./preview.ts";
import { SlipRows } from "./rows.tsx";
import { goneText, SlipSteps } from "./steps.tsx";
import { SlipStillWaiting } from "./still-waiting.tsx";

/** The reply to one order, to a bundle of them (`steps`), or to closes that went out together (`sent`, `skipped`). */
interface Reply {
  comment?: string;
  order?: number;
  deal?: number;
  fill_price?: number;
  filled_volume?: number;
  steps?: BundleStep[];
  /** Why it could not be set stands in `warning`. */
  basket?: { set: boolean; target: number; note?: string; why?: readonly Reason[] };
  warning?: string;
  /** Of `warning`. */
  why?: readonly Reason[];
  sent?: unknown;
  /** In simulation, in place of `sent`. */
  would_close?: unknown;
  skipped?: unknown;
  changed?: ChangedLevels;
}

/** Of the positions that were to be closed, those that somebody else had closed before. */
export function goneBefore({ result }: ConfirmResult): readonly number[] {
  const { steps = [], skipped } = result as Reply;
  const together = closesOf(skipped).filter(({ reason }) => reason === "gone");
  return [...steps.flatMap(({ gone = [] }) => gone), ...together.map(({ ticket }) => ticket)];
}

/** Of the positions that were to close together, the lots of those of which the broker has closed a part. */
export function closedParts({ result }: ConfirmResult): ReadonlyMap<number, number> {
  const parts = closesOf((result as Reply).sent);
  return new Map(parts.flatMap(({ ticket, filled_volume: lots }) => (lots ? [[ticket, lots]] : [])));
}

/** Why positions that were to close together are still open, or had gone before. */
function skippedTexts({ skipped }: Reply): string[] {
  const closes = closesOf(skipped);
  const profitless = closes.filter(({ reason }) => reason === "not_profit").map(({ ticket }) => ticket);
  const gone = closes.filter(({ reason }) => reason === "gone").map(({ ticket }) => ticket);
  const others = closes.filter(({ reason }) => !["not_profit", "open", "refused", "gone"].includes(reason ?? ""));
  return [
    ...(profitless.length > 0
      ? [t("Tidak ditutup karena tidak untung: {tickets}.", { tickets: ticketsText(profitless) })]
      : []),
    ...(gone.length > 0 ? [goneText(gone)] : []),
    ...others.map(({ ticket }) => t("Posisi #{ticket} tidak ditutup.", { ticket })),
  ];
}

export function outcomeTitle({ mode, executed, result }: ConfirmResult<Reply>, deed?: Deed): string {
  const count = countReply({ ...result });
  // Of what is not known, none can be counted as failed.
  const isUnsure = result.steps?.some(({ fate }) => fate === "unknown");
  if (count?.done === 0 && isUnsure) return t("Belum pasti: periksa di MT5");
  // A position of which only a part closed is neither done nor undone; what is left of it stands in the warning.
  if (count && count.done === count.total && isFor(result.why, "closed_in_part")) return t("Terkirim ke broker");
  // What the broker refused was not validated either.
  if (count && (mode === "LIVE" || count.done < count.total)) return t("{done} dari {total} berhasil", count);
  if (!executed) return t("Divalidasi broker, tidak dikirim");
  if (deed === "cancel") return t("Dibatalkan");
  return deed === "change" ? t("Diubah") : t("Terkirim ke broker");
}

/** The terminal's comment says in English what the title has said already. A partial fill it says in other words. */
const SAYS_DONE = /^(\d+ of \d+ )?done$|^request (executed|completed)$/i;

/** `digits`: the decimals of its symbol's prices. */
export function replyText({ comment, order, deal, fill_price, filled_volume: lots }: Reply, digits?: number): string {
  const price = fill_price && givenPriceText(fill_price, digits);
  const filled =
    price &&
    (lots ? t("Terisi {lots} lot di {price}.", { lots: lotText(lots), price }) : t("Terisi di {price}.", { price }));
  const numbers = [order && `Order #${order}.`, deal && `Deal #${deal}.`];
  const said = comment && !SAYS_DONE.test(comment) && comment.replace(/\w$/, "$&.");
  return [said, filled, ...numbers].filter(Boolean).join(" ");
}

/**
 * What came of an order, in short, where its slip is gone. `isNamed`: what was done stands beside it, so that only what went
 * otherwise has a title.
 */
export function outcomeLine(outcome: IpcResult<ConfirmResult>, deed?: Deed, isNamed = false, digits?: number): string {
  if (!outcome.ok) return failureText(problemText(outcome), outcome.fate === "unknown", outcome.why, deed);
  const told = outcome.data as ConfirmResult<Reply>;
  const { warning, why } = told.result;
  const isSaid = isNamed && told.executed && !countReply({ ...told.result });
  const parts = [
    !isSaid && `${outcomeTitle(told, deed)}.`,
    told.mode !== "LIVE" && deed && simulatedText(deed),
    replyText(told.result, digits),
    ...skippedTexts(told.result),
    warning && problemLine({ error: warning, why }),
  ];
  return parts.filter(Boolean).join(" ");
}

interface SlipOutcomeProps {
  answer: ConfirmResult;
  /** The AI that confirmed it by itself. */
  sentBy: string | undefined;
  preview: SlipPreview;
  units: SlipUnits;
  account: string | undefined;
  children?: ReactNode;
}

/** What the broker made of it. */
export function SlipOutcome({ answer, sentBy, preview, units, account, children }: SlipOutcomeProps) {
  const told = answer as ConfirmResult<Reply>;
  const { steps, basket, warning, why } = told.result;
  const hasTarget = useLateTarget(preview.grid_id, why, account);
  const elsewhere = useNameElsewhere()(account);
  const ofSteps = steps?.flatMap((step) => step.why?.map(toUser) ?? []);
  const left = why?.filter((reason) => !(hasTarget && isOfLateTarget(reason)) && !ofSteps?.includes(toUser(reason)));
  const reply = steps ? "" : replyText(told.result, units.digits);
  const deed = deedOf(preview);
  return (
    <div className="slip-outcome">
      {/* The fill too: it may be of another size or price than was asked for. */}
      <div ref={intoSight} role="status">
        <p className="slip-outcome-title">{outcomeTitle(told, deed)}</p>
        {sentBy && <p>{t("Dikonfirmasi oleh {name}, bukan oleh Anda.", { name: sentBy })}</p>}
        {reply && <p className="muted copyable">{reply}</p>}
      </div>
      {told.executed && <SlipRows rows={changeFigures(preview, told.result.changed, units)} />}
      {children}
      {told.mode !== "LIVE" && (deed || warning) && <p className="muted">{simulatedText(deed)}</p>}
      {steps && <SlipSteps steps={steps} />}
      <SlipStillWaiting
        preview={preview}
        cancels={steps?.flatMap(({ step, error }) => (error === undefined ? step : []))}
        account={account}
        isOver
      />
      <SlipGridRest preview={preview} account={account} />
      {skippedTexts(told.result).map((text) => (
        <p key={text}>{text}</p>
      ))}
      {basket && (basket.set || hasTarget) && (
        <p className="muted">
          {t("Target total {n} dipantau EA selama MT5 terbuka.", {
            n: withCurrency(formatAmount(basket.target), units.currency),
          })}
        </p>
      )}
      {basket?.note && !basket.why?.some(({ code }) => why?.some((other) => other.code === code)) && (
        <ErrorText>{problemText({ error: basket.note, why: basket.why })}</ErrorText>
      )}
      {warning && left?.length !== 0 && (
        <ErrorText>{problemList({ error: warning, why: placed(left, elsewhere) })}</ErrorText>
      )}
      {told.audit_error && <ErrorText>{problemText({ error: told.audit_error, why: told.why })}</ErrorText>}
    </div>
  );
}

interface SlipFailureProps {
  error: string;
  unsure: boolean;
  why?: readonly Reason[];
  deed?: Deed;
  /** The key of its account. */
  account: string | undefined;
  /** When the answer was lost, for a slip that may be shown much later. */
  when: number;
}

/** Why the order did not go through. That nobody knows whether it did is no error, and must not be read as one. */
export function SlipFailure({ error, unsure, why, deed, account, when }: SlipFailureProps) {
  const text = failureText(error, unsure, why, deed, useNameElsewhere()(account));
  // Above it still stands what was to be changed to what.
  if (!unsure) return <ErrorText>{deed === "change" ? `${t("Tidak diubah.")} ${text}` : text}</ErrorText>;
  return (
    <p className="slip-caution copyable" role="alert">
      {dayClockText(when)} · {text}
    </p>
  );
}
