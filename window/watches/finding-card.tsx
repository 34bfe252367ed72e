/*
 * Renders one finding of a watch as a card: its price levels, the AI's reason, its state, any
 * outcome, the correction form and the buttons that fit. What shows depends on the finding's
 * status and on which of its fields are filled, and the card keeps no copy of them. Sending,
 * skipping, cancelling and rating go out through the commands it is given, so a change becomes
 * visible when a new finding is passed in. The one state kept by the parts shown here is whether a
 * cancel is running.
 */
import { memo, useState } from "react";
import type { WatchBoardFinding, WatchBoardWatch } from "../../shared/desks.ts";
import { t } from "../../shared/i18n/t.ts";
import { orderName, type TicketOutcome } from "../../shared/watch.ts";
import { hasBroker } from "../account/account.ts";
import { useAsShown } from "../account/hidden-numbers.ts";
import { useApp } from "../base/app-context.ts";
import { dayClockText, formatAmount, formatNumber, formatWithUnit, isToday, lotText } from "../base/format.ts";
import { joined } from "../base/joined.ts";
import { AI_DENY, aiAllow } from "../base/widgets/ai-marks.ts";
import { Button } from "../base/widgets/button.tsx";
import { SINGLE_PRESS } from "../base/widgets/single-press.ts";
import { setSymbol } from "../market/state.ts";
import type { BoardCommands } from "./commands.ts";
import { FindingCorrectionForm } from "./correction-form.tsx";
import { outcomeKindText, outcomeRText, outcomeTone, priceText, rewardText, sideText } from "./texts.ts";
import "./finding-card.css";

interface FindingCardProps {
  finding: WatchBoardFinding;
  /**
   * Only marks the send button with data-real; nothing else on the card depends on it.
   */
  real: boolean;
  /** Its own, unless that was deleted. */
  watch: WatchBoardWatch | undefined;
  /** Its correction form starts open. */
  fixOpen: boolean;
  /**
   * Holds up sending and skipping and is passed to the correction form, but doesn't touch
   * cancelling, which has its own flag.
   */
  busy: boolean;
  /**
   * The card is memoized on shallow equality, so this object should stay the same between renders;
   * a new one each time would render every card again.
   */
  commands: BoardCommands;
}

/** What the AI found and why, what became of it, and the user's word on it. */
export const FindingCard = memo(function FindingCard(props: FindingCardProps) {
  const { finding, watch, fixOpen, busy, commands } = props;
  // The risk line needs both size and lot. Its percentage gets two decimals below 10 and one from
  // there on, so 2.5 is formatted with two and 12.5 with one.
  const { symbol, side, status, size, lot } = finding;
  const title = `${symbol} ${sideText(side)}`;
  const asShown = useAsShown();
  return (
    <article className="watch-box finding-card" data-fresh={status === "waiting" || undefined} aria-label={title}>
      <header className="watch-row">
        <h4>
          {symbol} <span className={side === "buy" ? "gain" : "loss"}>{sideText(side)}</span>
        </h4>
        <span className="watch-chip">{finding.timeframe}</span>
        <span className="watch-small watch-far">
          {t("Ditemukan {time} oleh pantauan {name}", {
            time: dayClockText(finding.created_at),
            name: asShown(finding.watch),
          })}
        </span>
      </header>
      <FindingLevels finding={finding} />
      <p className="copyable">{asShown(finding.reason)}</p>
      <FindingState finding={finding} />
      {status === "waiting" && finding.asks_first && <p className="muted">{finding.asks_first}</p>}
      {finding.old_rule && (
        <p className="warn">{t("Ditemukan dengan aturan lama: pantauannya sudah diubah sesudah itu.")}</p>
      )}
      {finding.leaves_order && (
        <p className="muted">
          {t("Harga order diubah di luar pantauan ini. AI-nya tidak lagi memindahkan atau membatalkannya.")}
        </p>
      )}
      {finding.leaves_stop && (
        <p className="muted">{t("SL diubah di luar pantauan ini. AI-nya tidak lagi memindahkannya.")}</p>
      )}
      {size && lot !== null && (
        <p className="muted">
          {t(
            finding.outcome?.filled_at
              ? "Lot {lot}; risiko saat entry {money} ({pct}% ekuitas)."
              : "Lot {lot}; rugi di stop loss {money} ({pct}% ekuitas).",
            {
              lot: lotText(lot),
              money: formatWithUnit(size.risk_money, size.currency),
              pct: formatNumber(size.risk_pct, size.risk_pct < 10 ? 2 : 1),
            },
          )}
        </p>
      )}
      {finding.outcome && <FindingResult finding={finding} outcome={finding.outcome} />}
      <FindingCorrectionForm {...{ finding, watch, busy }} startOpen={fixOpen} rate={commands.rate} />
      <FindingButtons {...props} />
    </article>
  );
});

/**
 * For a market order that isn't filled yet, entry is only the price at which it was found, so the
 * text says so. Once filled, or for an order with a price of its own, the price stands alone.
 * Without an entry just the words for market price remain.
 */
function entryText(finding: WatchBoardFinding): string {
  const { order_type, entry, filled } = finding;
  if (entry === null) return t("harga pasar");
  const price = priceText(finding, entry);
  return order_type === "market" && !filled ? t("harga pasar, ditemukan di {price}", { price }) : price;
}

function FindingLevels({ finding }: { finding: WatchBoardFinding }) {
  const { order_type, sl, tp } = finding;
  // The names also serve as React keys below, so no two rows may share one.
  const levels = [
    [order_type === "market" ? t("Entry") : t("Entry ({kind})", { kind: orderName(finding) }), entryText(finding)],
    [t("Stop loss"), priceText(finding, sl)],
    [t("Take profit"), priceText(finding, tp)],
    [t("Risiko banding hasil"), rewardText(finding)],
  ];
  return (
    <dl className="watch-figures copyable">
      {levels.map(([name, value]) => (
        <div key={name}>
          <dt>{name}</dt>
          <dd>{value}</dd>
        </div>
      ))}
    </dl>
  );
}

/**
 * A waiting finding shows how long it holds, one being sent shows progress or doubt, and any other
 * status shows its note, if it has one.
 */
function FindingState({ finding }: { finding: WatchBoardFinding }) {
  const { status, valid_until, void_beyond, lot } = finding;
  const { active } = useApp();
  // The hook has to run before the returns below, so that each render calls the same hooks. A
  // missing note becomes empty text, which the checks below treat as no note.
  const status_note = useAsShown()(finding.status_note ?? "");
  if (status === "waiting") {
    const time = dayClockText(valid_until);
    return (
      <p className="muted">
        {void_beyond === null
          ? t("Berlaku sampai {time}", { time })
          : t("Berlaku sampai {time}, atau gugur bila harga melewati {level}", {
              time,
              level: priceText(finding, void_beyond),
            })}
      </p>
    );
  }
  if (status !== "sending") return status_note && <p className="muted copyable">{status_note}</p>;
  // If an order that is still being sent has a note, the note tells why its fate is unknown.
  if (status_note) {
    return (
      <p className="watch-warning copyable">
        <b>{t("Mungkin sudah terkirim. Periksa di MT5.")}</b> {status_note}
      </p>
    );
  }
  // An order has its lot from right before it leaves.
  const waits = lot === null && active && !hasBroker(active);
  // Waiting for the connection is claimed only while the order has no lot. With a lot of 0.1 the
  // text says that it is being sent, even if the broker connection is gone by then, because the
  // order may already have left.
  return (
    <p className="watch-pulse">
      {waits
        ? t("Belum dikirim: menunggu MT5 terhubung. Bila pantauannya dimatikan, order ini tidak dikirim.")
        : t("Mengirim…")}
    </p>
  );
}

function FindingResult({ finding, outcome }: { finding: WatchBoardFinding; outcome: TicketOutcome }) {
  // This entry is the outcome's own and not the finding's, which can be just the price at
  // discovery.
  const { filled_at, closed_at, entry, exit, profit, currency } = outcome;
  const [what, time] = [outcomeKindText(outcome), dayClockText(closed_at)];
  // The sentence about the fill needs both a time and a price; the one about the exit needs only
  // its price. An order that was never filled and has no exit gets no such line.
  const course = joined(
    " ",
    filled_at &&
      entry !== null &&
      t("Terisi {time} di {price}.", { time: dayClockText(filled_at), price: priceText(finding, entry) }),
    exit !== null && t("Keluar di {price}.", { price: priceText(finding, exit) }),
  );
  // The sign is put in front by hand because the amount is formatted from its absolute value: a
  // profit of -12.5 becomes a minus sign and the text for 12.5, and 0 gets a plus. A profit of
  // null leaves the amount out.
  return (
    <div className={`finding-result ${outcomeTone(outcome)}`}>
      <b className="finding-r">{outcomeRText(outcome) || "–"}</b>
      <div>
        <b>{isToday(closed_at) ? t("{what} pukul {time}", { what, time }) : `${what}, ${time}`}</b>
        {course && <p className="muted">{course}</p>}
      </div>
      {profit !== null && (
        <b className="watch-far">{joined(" ", (profit < 0 ? "−" : "+") + formatAmount(Math.abs(profit)), currency)}</b>
      )}
    </div>
  );
}

/**
 * Sending and skipping are offered only while the finding waits for the user. Cancelling goes by
 * order_waits instead of status, and the ticket appears once the waiting is over. The buttons that
 * decide about an order carry AI_DENY, whereas the chart button, which only changes the view,
 * carries aiAllow.
 */
function FindingButtons({ finding, real, busy, commands }: FindingCardProps) {
  const { status, order_waits, ticket } = finding;
  const waiting = status === "waiting";
  // Whatever else is under way on the board holds no cancel up.
  const [cancels, setCancels] = useState(false);
  // The flag disables just this card's cancel button until the command settles. commands.cancel
  // has to resolve on failure too, since a rejection would skip the line that enables the button
  // again.
  async function cancel(): Promise<void> {
    setCancels(true);
    await commands.cancel(finding);
    setCancels(false);
  }
  // The symbol is set before the hash changes, so the page that opens already finds it chosen.
  const showChart = () => {
    setSymbol(finding.symbol);
    location.hash = "/pasar";
  };
  return (
    <footer className="watch-row" {...SINGLE_PRESS}>
      {waiting && (
        <Button
          kind="main"
          data-real={real || undefined}
          {...AI_DENY}
          disabled={busy}
          onClick={() => commands.send(finding)}
        >
          {t("Kirim order")}
        </Button>
      )}
      <Button onClick={showChart} {...aiAllow("chart")}>
        {t("Lihat di chart")}
      </Button>
      {order_waits && (
        <Button {...AI_DENY} disabled={cancels} onClick={() => void cancel()}>
          {t("Batalkan order")}
        </Button>
      )}
      {waiting && (
        <Button kind="quiet" className="watch-far" {...AI_DENY} disabled={busy} onClick={() => commands.skip(finding)}>
          {t("Lewati")}
        </Button>
      )}
      {!waiting && ticket !== null && (
        <span className="watch-small watch-far copyable">{t("Tiket {ticket}", { ticket })}</span>
      )}
    </footer>
  );
}
