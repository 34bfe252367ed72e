import { deedOf } from "../../shared/deed.ts";
import { getLang, t } from "../../shared/i18n/t.ts";
import type { ConfirmResult, SentOrder } from "../../shared/orders.ts";
import { senderText } from "../../shared/refusals/permissions.ts";
import { accountName } from "../account/account.ts";
import { useHideAccountNumbers } from "../account/hidden-numbers.ts";
import { useApp } from "../base/app-context.ts";
import { joined } from "../base/joined.ts";
import { ClosedResultText } from "./closed-result.tsx";
import { failureText } from "./failure.ts";
import { slipDigits } from "./levels.ts";
import { orderLine } from "./order-line.ts";
import { outcomeLine, outcomeTitle } from "./outcome.tsx";
import { previewOf, type SlipSession } from "./session.ts";

/** A busy AI must not bury what the slip is about. */
const MOST_LINES = 5;
/** In the slip's foot, which takes its room from what the slip tells. */
const MOST_SINCE = 3;

/**
 * `elsewhere`: the name of its account, if that isn't the shown slip's. `isSince`: it was sent after that one, and its own
 * slip, which comes next, tells the details.
 */
function resultLine(
  { phase, request }: SlipSession,
  elsewhere: string | undefined,
  isSince = false,
): string | undefined {
  const preview = previewOf(phase);
  if (!preview || (phase.at !== "done" && phase.at !== "failed" && phase.at !== "rejected")) return undefined;
  const deed = deedOf(preview);
  const { ticket } = preview.about;
  const doneText = (answer: ConfirmResult) =>
    isSince
      ? `${outcomeTitle(answer, deed)}.`
      : outcomeLine({ ok: true, data: answer }, deed, false, slipDigits(preview));
  const facts = {
    sender: request.sender ?? senderText("user", getLang()),
    order: [orderLine(preview), ticket && `#${ticket}`, elsewhere && `(${elsewhere})`].filter(Boolean).join(" "),
    outcome:
      phase.at === "done"
        ? doneText(phase.answer)
        : phase.at === "failed"
          ? failureText(phase.error, phase.unsure, phase.why, deed)
          : phase.error,
  };
  return isSince
    ? t("Sesudah ini, dari {sender}: {order}. {outcome}", facts)
    : t("Sebelum ini, dari {sender}: {order}. {outcome}", facts);
}

/** What was done after the order whose outcome the slip tells. */
export function sinceText(
  since: readonly SlipSession[],
  account: string | undefined,
  nameOf: (key?: string) => string | undefined,
): string {
  const more = since.length - MOST_SINCE;
  const lineOf = (slip: SlipSession) =>
    resultLine(slip, slip.account === account ? undefined : nameOf(slip.account), true);
  return joined(
    "\n",
    ...since.slice(0, MOST_SINCE).map(lineOf),
    more > 0 && t("Sesudah itu masih ada {n} hasil lain. Periksa tab Posisi dan tab Pending.", { n: more }),
  );
}

interface SlipPassedResultsProps {
  passed: readonly SlipSession[];
  /** New orders that the slip names already: told twice, they would seem to have been sent twice. */
  named: readonly SentOrder[];
  /** The key of the slip's account. */
  account: string | undefined;
}

/** What came of the orders whose own slips have given way to this one. */
export function SlipPassedResults({ passed, named, account }: SlipPassedResultsProps) {
  const { accounts } = useApp();
  const hidden = useHideAccountNumbers();
  const elsewhere = (slip: SlipSession) => {
    const other = slip.account === account ? undefined : accounts.find(({ key }) => key === slip.account);
    return other && accountName(other, hidden);
  };
  const currencyOf = (slip: SlipSession) => accounts.find(({ key }) => key === slip.account)?.last?.currency ?? "";
  const isNamed = (slip: SlipSession) =>
    isWell(slip) && named.some(({ entry }) => entry === slip.request.preview?.confirm_token);
  const results = passed.filter((slip) => !isNamed(slip));
  // What went well is the first to be left out.
  const byWeight = [...results.filter((slip) => !isWell(slip)), ...results.filter(isWell).reverse()];
  const lines = byWeight.slice(0, MOST_LINES);
  const more = results.length - lines.length;
  return (
    <>
      {lines.map((slip) => (
        <p key={slip.id} className={isWell(slip) ? "slip-passed muted" : "slip-caution"} role="status">
          {resultLine(slip, elsewhere(slip))}
          {slip.phase.at === "done" && (
            <ClosedResultText {...slip.phase} account={slip.account} currency={currencyOf(slip)} />
          )}
        </p>
      ))}
      {more > 0 && (
        <p className="slip-caution" role="status">
          {t("Sebelum ini masih ada {n} hasil lain. Periksa tab Posisi dan tab Pending.", { n: more })}
        </p>
      )}
    </>
  );
}

const isWell = (slip: SlipSession): boolean => slip.phase.at === "done" && !slip.leftUndone;
