/*
 * Shows a card for each record in the store of close receipts and removes it again. The container
 * compares each record with the list of open positions and hands down deals and today's sum where
 * the record belongs to the active account. A card turns these into figures, an estimate first and
 * the settled result once its deals are there. Its life runs on a timer that ends by dismissing
 * the record from the store, which takes the card off the screen.
 */
import { type PointerEvent, useEffect, useRef, useState } from "react";
import { t } from "../../shared/i18n/t.ts";
import { firstOf } from "../../shared/refusals/wording.ts";
import type { ClosedSum, HistoryDeal } from "../account/closed-profit.ts";
import { CountedSince, SignedValue, UsdNote } from "../account/figures.tsx";
import { useKeyInView } from "../account/name-elsewhere.ts";
import { lastClockOffset, useServerClockOffset } from "../account/server-clock.ts";
import { useDealsElsewhere, useTradeProfit } from "../account/use-trade-profit.ts";
import { AccountTag } from "../account/widgets.tsx";
import { useApp } from "../base/app-context.ts";
import { formatPrice, formatSigned, lotText } from "../base/format.ts";
import { useAccountKey } from "../base/state/account-key.ts";
import { useWindowEvent } from "../base/state/events.ts";
import { useSetting } from "../base/state/settings.ts";
import { AI_DENY } from "../base/widgets/ai-marks.ts";
import { IconButton } from "../base/widgets/button.tsx";
import { Icon } from "../base/widgets/icons.tsx";
import { topModal } from "../base/widgets/layers.ts";
import { Tip } from "../base/widgets/tip.tsx";
import { useBriefly } from "../base/widgets/use-briefly.ts";
import { playCloseSound } from "./close-sound.ts";
import { CountUpNumber } from "./count-up-number.tsx";
import { swapText } from "./position-rules.ts";
import {
  type CloseReceiptRecord,
  closedText,
  closeName,
  closeReceipts,
  dismissCloseReceipt,
  heldTimeText,
  type ReceiptFigures,
  receiptFigures,
} from "./receipts.ts";
import { useListedPositions } from "./use-listed-positions.ts";
import "./close-receipts.css";

const LIFE_MS = 6000;
const LIFE_WITH_NOTES_MS = 15_000;
/**
 * The least that is left after a pause, so that a card doesn't vanish the moment the pointer moves
 * off it.
 */
const LEAST_LIFE_MS = 800;
const LEAVING_MS = 200;
const TICK_MS = 200;
const DROPPED_MS = 5000;

/** One sound for every receipt with closed positions, where the person wants it. */
function useReceiptSound(newest: CloseReceiptRecord | undefined): void {
  const wanted = useSetting("closeSound", false);
  // Starts at the newest receipt already there, so mounting anew doesn't play its sound again.
  const heard = useRef(newest?.id ?? 0);
  useEffect(() => {
    // Once the newest card is dismissed, an older one with a lower id becomes the last, and that
    // must stay silent.
    if (!newest || newest.id <= heard.current) return;
    // Noted before the setting is looked at: switching the sound on later doesn't play it for a
    // receipt that is already up.
    heard.current = newest.id;
    if (!wanted || newest.rows.length === 0) return;
    // One sound for the sum of the rows: 12 and -15 make -3, a loss. Exactly zero sounds as a
    // profit.
    playCloseSound(newest.rows.reduce((sum, row) => sum + row.profit, 0) >= 0);
  }, [newest, wanted]);
}

/** What closes have just brought, over the screen; each card leaves by itself. */
export function CloseReceipts() {
  const shown = closeReceipts.use();
  const account = useAccountKey();
  const trades = useTradeProfit();
  const offset = useServerClockOffset();
  // The flag is true only while some receipt on the screen has positions left open; other receipts
  // have no use for the list.
  const { positions } = useListedPositions(shown.some(({ open = [] }) => open.length > 0));
  /** Of those that it has left open. Another account's list isn't read. */
  const closedSince = ({ account: its, open = [] }: CloseReceiptRecord) =>
    its === account && positions ? open.filter((left) => !positions.some(({ ticket }) => ticket === left)) : [];
  useReceiptSound(shown.at(-1));
  const [dropped, showDropped] = useBriefly(DROPPED_MS);
  useWindowEvent("zuv:press-dropped", () =>
    showDropped(
      t("Klik tadi tidak dihitung: tombolnya baru saja sampai di bawah kursor. Tunggu sebentar, lalu klik lagi."),
    ),
  );
  // A close that went through makes the hint about a dropped click pointless, so it goes before
  // its time.
  useWindowEvent("zuv:closed", () => showDropped(undefined));
  return (
    <div className="close-receipts" aria-live="polite" onPointerDown={pressBeneath} {...AI_DENY}>
      {shown.map((record) => (
        <CloseReceipt
          key={record.id}
          record={record}
          old={record !== shown.at(-1)}
          closedSince={closedSince(record)}
          // Closes may end while another account is on the screen, whose figures these are not.
          {...(record.account === account
            ? { deals: trades?.deals, today: trades?.profit.today, offset }
            : { offset: lastClockOffset(record.account) })}
        />
      ))}
      {dropped && <p className="close-receipt">{dropped}</p>}
    </div>
  );
}

/** A card may lie over one of several charts: whoever clicks there means that one, and sells there next. */
function pressBeneath({ target, clientX, clientY }: PointerEvent): void {
  // A press on a button of the card, such as the one that closes it, is meant for the card and
  // must not pick a chart.
  if (target instanceof Element && target.closest("button")) return;
  // The elements come topmost first, so this finds the uppermost chart frame beneath the card, if
  // there is one.
  const chart = document.elementsFromPoint(clientX, clientY).find((one) => one.matches(".mk-frame"));
  // Bubbles, so that a listener on an ancestor of the frame hears it as well. The constructor is
  // taken from window because the bare name is React's type here.
  chart?.dispatchEvent(new window.PointerEvent("pointerdown", { bubbles: true }));
}

/**
 * The card takes its leave when its time is over, which stands still while the pointer rests on it, a question hides it, or
 * it has to stay.
 */
function useCardLife({ id, notes }: CloseReceiptRecord, stays: boolean) {
  const [leaving, setLeaving] = useState(false);
  const [paused, setPaused] = useState(false);
  // A ref, so that counting down doesn't render the card anew and the rest survives each stop of
  // the timer. Whether there are notes is read at the first render.
  const left = useRef(notes.length > 0 ? LIFE_WITH_NOTES_MS : LIFE_MS);

  useEffect(() => {
    if (paused || leaving || stays) return;
    // With 400 ms left when the pointer came, the card gets 800 ms once it goes.
    left.current = Math.max(LEAST_LIFE_MS, left.current);
    const timer = setInterval(() => {
      // The interval runs on under an open dialog, but those ticks aren't taken off. Without one,
      // 6000 ms are used up after 30 ticks.
      if (!topModal()) left.current -= TICK_MS;
      if (left.current <= 0) setLeaving(true);
    }, TICK_MS);
    return () => clearInterval(timer);
  }, [paused, leaving, stays]);
  // Leaving has two steps: the card is marked first, and its record is dismissed 200 ms later,
  // which leaves time for the styles to show it going. With reduced motion there is no such wait.
  useEffect(() => {
    if (!leaving) return;
    const still = matchMedia("(prefers-reduced-motion: reduce)").matches;
    const timer = setTimeout(() => dismissCloseReceipt(id), still ? 0 : LEAVING_MS);
    return () => clearTimeout(timer);
  }, [leaving, id]);

  // Leaving by hand works for a card that has to stay, too: the second effect looks at nothing but
  // the leaving flag.
  return { leaving, leave: () => setLeaving(true), pause: () => setPaused(true), resume: () => setPaused(false) };
}

interface CloseReceiptProps {
  record: CloseReceiptRecord;
  /** Not the newest. */
  old: boolean;
  /** Those that it tells as open, and that no longer are. While others are, it stays until somebody puts it away. */
  closedSince: readonly number[];
  /** Of the active account. */
  deals?: readonly HistoryDeal[];
  /** What was closed today, this included. */
  today?: ClosedSum;
  /**
   * Milliseconds to add to this computer's time to get the broker's; undefined while that isn't
   * known.
   */
  offset?: number;
}

/**
 * The figures come from the best source so far: settled ones from the deals, then those settled
 * earlier and kept in state, then the estimate. Tone, name and amount all follow from that one
 * choice, so they can't contradict each other.
 */
function CloseReceipt({ record, old, closedSince, deals, today, offset }: CloseReceiptProps) {
  const { accounts, active, currency: ownCurrency } = useApp();
  const { kind, asked, rows, validated, notes, open = [], refused = [] } = record;
  // With 1 and 2 left open and 1 closed since, 1 < 2 keeps the card. Once both are closed, or if
  // none was left open, its time runs.
  const stays = closedSince.length < open.length;
  /** Those have closed in another way by now: why they hadn't is only history. */
  const isOver = refused.length > 0 && !stays;
  // Counts the refused ones that are still open: 1 and 2 refused and 1 closed since leaves one.
  const failed = refused.filter((ticket) => !closedSince.includes(ticket)).length;
  const account = accounts.find(({ key }) => key === record.account);
  // Undefined for the active account, which then uses the app's own currency. Another account
  // brings its last known one, or none at all.
  const other = record.account === active?.key ? undefined : account;
  const inView = useKeyInView();
  const currency = other ? (other.last?.currency ?? "") : ownCurrency;
  const { leaving, leave, pause, resume } = useCardLife(record, stays);
  // Once its deals have told the result, that stays, whichever account is on the screen.
  const [told, setTold] = useState<ReceiptFigures>();
  // Deals of another account are asked for only while a result is still awaited: there must be
  // closed rows, and no settled figures yet.
  const elsewhere = useDealsElsewhere(record.account, record.account !== active?.key && rows.length > 0 && !told);
  const read = receiptFigures(record, deals ?? elsewhere, offset);
  // Set while rendering, so React renders again at once with the new state. The comparison ends
  // that loop, and Object.is does so even for a total that is not a number, which would differ
  // from itself under ===.
  if (read.settled && !Object.is(read.total, told?.total)) setTold(read);
  const figures = read.settled ? read : (told ?? read);
  // A total of exactly zero counts as up. Without closed rows there is no result to colour,
  // whatever the total says.
  const tone = rows.length === 0 ? "plain" : figures.total >= 0 ? "up" : "down";
  // Needs one closed of one asked for. One closed of three gets the summary instead, as the
  // details of a single position would hide that two are lacking.
  const single = rows.length === 1 && asked === 1;
  // The price may have run off between the press and the fill.
  const name = closeName(kind === "TAKE CUAN" && tone === "down" ? "TUTUP" : kind);
  return (
    <article
      className="close-receipt"
      data-tone={tone}
      data-old={old || undefined}
      data-leaving={leaving || undefined}
      onPointerEnter={pause}
      onPointerLeave={resume}
    >
      <header>
        <b>{name}</b>
        <AccountTag a={record.account === inView ? undefined : account} />
        {rows.length > 0 && !single && <span className="muted">{closedText(record)}</span>}
        <IconButton label={t("Tutup kuitansi")} small onClick={leave}>
          <Icon name="t-no" size={14} />
        </IconButton>
      </header>
      {rows.length > 0 && <Amount figures={figures} currency={currency} counts={tone === "up"} own={!other} />}
      {single && <OnePosition record={record} figures={figures} offset={offset} />}
      {rows.length > 0 && !single && <Shares figures={figures} />}
      {rows.length === 0 && validated > 0 && (
        <p>
          {t("Simulasi: tidak dikirim")}
          <br />
          <small className="muted">{t("{n} posisi divalidasi broker.", { n: validated })}</small>
        </p>
      )}
      {figures.byBroker.length > 0 && (
        <p className="muted">
          {t("Kena SL atau TP sebelum penutupan Anda sampai: {tickets}.", {
            tickets: figures.byBroker.map((ticket) => `#${ticket}`).join(", "),
          })}
        </p>
      )}
      {notes.length > 0 && (
        <div className="close-receipt-notes">
          {/* A broker's reason alone, such as a closed market, reads as if all had closed. */}
          {failed > 0 && <p className="loss copyable">{t("Gagal: {n} posisi masih terbuka.", { n: failed })}</p>}
          {notes.map((note) => (
            <p key={note} className={isOver ? "muted copyable" : "loss copyable"}>
              {note}
            </p>
          ))}
          {/* The notes tell how it was then. */}
          {closedSince.length > 0 && (
            <p>{t("Sekarang sudah tertutup: {tickets}.", { tickets: firstOf(closedSince) })}</p>
          )}
        </div>
      )}
      {figures.settled && today !== undefined && (
        <p className="close-receipt-today">
          <span className="muted">{t("Hari ini jadi")}</span>
          <span>
            <SignedValue value={today.net} /> {currency}{" "}
            <span className="muted">
              <CountedSince start={today.since} />
            </span>
          </span>
        </p>
      )}
      {!stays && <div className="close-receipt-life" data-long={notes.length > 0 || undefined} />}
    </article>
  );
}

/**
 * Until the figures are settled, the tip says that the amount is an estimate. The dollar note is
 * left out on another account's card, and the swap line wherever its text is empty.
 */
function Amount(props: { figures: ReceiptFigures; currency: string; counts: boolean; own: boolean }) {
  const { figures, currency, counts, own } = props;
  const { settled, total } = figures;
  const swap = swapText(figures.swap, currency);
  // Measured on the formatted text, so sign, separators and decimals count towards the 11
  // characters as well.
  const long = formatSigned(total).length > 11;
  return (
    <>
      <Tip
        text={
          settled
            ? t("Hasil akhir, sudah termasuk swap dan komisi.")
            : t("Perkiraan dari floating terakhir; angka akhir menyusul dari riwayat.")
        }
      >
        <p className="close-receipt-amount" data-long={long || undefined}>
          <CountUpNumber value={total} count={counts} /> <small>{currency}</small>
        </p>
      </Tip>
      {own && <UsdNote value={total} signed />}
      {swap && <p className="muted">{swap}</p>}
    </>
  );
}

interface OnePositionProps {
  record: CloseReceiptRecord;
  figures: ReceiptFigures;
  /**
   * Undefined leaves out how long the position was held.
   */
  offset: number | undefined;
}

/**
 * Sets out one closed position from its row, corrected by what the deals tell. The holding time is
 * the close on the broker's clock less the opening: 1,000,000 + 3,000 - 943,000 gives 60,000 ms, a
 * minute. A negative result or one that is not a number fails the check for >= 0, so the line is
 * left out.
 */
function OnePosition({ record, figures, offset }: OnePositionProps) {
  // Relies on the caller, which shows this only for a record with exactly one row.
  const [row] = record.rows;
  // The row's own values step in one by one, wherever the figures leave a field undefined.
  const { volume = row.volume, close = row.close, side = row.side } = figures;
  // Both on the broker's clock; not a number without a readable time.
  const held = offset === undefined ? Number.NaN : record.at + offset - Date.parse(row.openedAt);
  return (
    <div className="close-receipt-position">
      <p>
        <b>{row.name}</b> <b className={side === "BUY" ? "gain" : "loss"}>{side}</b> {lotText(volume)} lot
      </p>
      <p>
        {/* What was turned round was opened anew, at another price. */}
        {side === row.side && `${formatPrice(row.open, row.digits)} → `}
        <b>{formatPrice(close, row.digits)}</b>
      </p>
      {held >= 0 && <p className="muted">{t("Dipegang {held}", { held: heldTimeText(held) })}</p>}
    </div>
  );
}

/**
 * Splits the result into winners and losers, each with count and sum. A side without positions is
 * left out, so a close with winners alone shows no empty loss.
 */
function Shares({ figures: { gains, losses } }: { figures: ReceiptFigures }) {
  return (
    <dl className="close-receipt-shares">
      {gains.count > 0 && (
        <div>
          <dt>
            {t("Untung")} {gains.count}
          </dt>
          <dd className="gain">{formatSigned(gains.sum)}</dd>
        </div>
      )}
      {losses.count > 0 && (
        <div>
          <dt>
            {t("Rugi")} {losses.count}
          </dt>
          <dd className="loss">{formatSigned(losses.sum)}</dd>
        </div>
      )}
    </dl>
  );
}
