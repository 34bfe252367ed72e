import { useEffect, useId, useState } from "react";
import { goesBy } from "../../core/analysis/positions.ts";
import { orNaN } from "../../core/analysis/round.ts";
import { sum } from "../../core/analysis/sum.ts";
import { t } from "../../shared/i18n/t.ts";
import { toUser } from "../../shared/refusals/refusals.ts";
import { mayOpenText, waitingAfter, waitingText } from "../account/armed.ts";
import { UsdNote } from "../account/figures.tsx";
import { liveSummary } from "../account/live-equity.ts";
import { useTradeProfit } from "../account/use-trade-profit.ts";
import { AccountTag } from "../account/widgets.tsx";
import { alertsForTeam } from "../alerts/store.ts";
import { windowApi } from "../base/api.ts";
import { useApp } from "../base/app-context.ts";
import { actorNow, aiOf } from "../base/data/actor.ts";
import { useTool, useToolForAll } from "../base/data/use-tool.ts";
import { formatNumber, formatSigned, lotText } from "../base/format.ts";
import { useWindowEvent } from "../base/state/events.ts";
import { isPressHeld, newAccountText, whyHeld } from "../base/state/held-presses.ts";
import { meansAnother } from "../base/state/stray-keys.ts";
import { aiConfirm, aiManages } from "../base/widgets/ai-marks.ts";
import { Button } from "../base/widgets/button.tsx";
import { Dialog } from "../base/widgets/dialog.tsx";
import { SINGLE_PRESS } from "../base/widgets/single-press.ts";
import { useArmed } from "../base/widgets/use-armed.ts";
import { commissionText } from "../slip/figures.ts";
import { hedgeReasons } from "../slip/hedge-reasons.ts";
import {
  openQuickOrderSettings,
  useInstantClose,
  useInstantCloseAll,
  useInstantCloseEvery,
} from "../slip/quick-settings.ts";
import { LATE_MS } from "../slip/session.ts";
import { askText, type CloseAsk, type CloseOffer, closeOffer, confirmedAsk, profitSum } from "./close-ask.ts";
import type { CloseProgress } from "./close-many.ts";
import { closeWithReceipt } from "./close-one.ts";
import { closingCommission } from "./commission.ts";
import { useGridRests } from "./grid-rest.ts";
import { entriesText, isGain, type ListedPosition, sideArrowText, sidesText, swapText } from "./position-rules.ts";
import { pushCloseReceipt } from "./receipts.ts";
import "./close-dialog.css";

/** Whoever has looked at the question for so long may have left it: a key that is hit then is no yes. */
const LEFT_MS = 10_000;
/** The least time in which anybody sees that the button under their hand reads otherwise. */
const SEEN_MS = 1000;

interface CloseAllDialogProps {
  ask: CloseAsk;
  /** Every open position, kept up while the dialog is open. */
  list: readonly ListedPosition[];
  /** What the positions' symbol is called, or that there are several. */
  symbol: string;
  /** How the screen names each of several symbols; the broker's names without it. */
  nameOf?(symbol: string): string;
  /** Decimals of the price of a single position. */
  digits: number;
  currency: string;
  /** The press met a button that had only just come under the pointer. */
  isStray?: boolean;
  /** A close is running. */
  busy: boolean;
  /** Of a running close of all. */
  progress?: CloseProgress;
  onStop?(): void;
  onCancel(): void;
  /** Leaves a running close of all to itself. */
  onPutAway?(): void;
  /** Nothing is left of what it asked about. */
  onOver?(ask: CloseAsk): void;
  onConfirm(ask: CloseAsk): void;
}

/** Stands between a close button and the broker; its owner does the closing. */
export function CloseAllDialog(props: CloseAllDialogProps) {
  const { ask, list, currency, isStray, busy, progress, onStop, onCancel, onPutAway, onOver, onConfirm } = props;
  const { mode, accounts, active } = useApp();
  const textId = useId();
  const armed = useArmed("by a press", ask.kind !== "close");
  // The AI whose press has asked, if any: the user's no holds for its own tools, too.
  const [asker] = useState(actorNow);
  // The press that opened it may have been meant for a position of the account before, as may those that follow.
  const [held, setHeld] = useState(() => (isPressHeld("account") ? newAccountText() : undefined));
  const asksNoMore = { one: useInstantClose(), all: useInstantCloseAll(), close: useInstantCloseEvery() }[ask.kind];
  // Of two quick presses it may answer the first, and the second was meant for what lies beside it.
  const isSeen = useArmed(asksNoMore ? "by itself" : "by a press");
  const offer = closeOffer(ask, list, progress);
  const gridRests = useGridRests(offer.offered);
  const orders = useTool("get_pending_orders", undefined, 2000, offer.offered.length > 0).data?.orders ?? [];
  const closing = offer.offered.map(({ ticket }) => ticket);
  const { waiting, told: caseRests } = waitingAfter(orders, closing, list);
  const loosened = hedgeReasons(list, offer.offered).map(toUser);
  const swap = sum(offer.offered, ({ countedSwap = 0 }) => countedSwap);
  // What is charged while it stands there must not move its buttons.
  const [tellsSwap] = useState(swapText(swap) !== undefined);
  const cost = closingCommission(offer.offered, list, useTradeProfit()?.deals ?? []);
  const commissionLine = commissionText(cost, currency);
  const mayEndAsLoss = offer.amount > 0 && (offer.amount <= (cost.commission ?? 0) || cost.commission_not_known_for);
  // Where it read TAKE CUAN a moment ago, a press may still be meant for that.
  const hasTurned = useSeen(offer.title) !== offer.title && offer.amount <= 0;
  const isLate = useLate(progress?.done);
  const over = offer.offered.length === 0 && !progress;
  useEffect(() => {
    if (!over || busy) return;
    onOver?.(ask);
    onCancel();
  }, [over, busy, ask, onCancel, onOver]);
  useEffect(() => {
    const timer = setTimeout(meansAnother, LEFT_MS);
    return () => clearTimeout(timer);
  }, []);
  const decline = () => {
    const symbols = offer.offered.map(({ symbol }) => symbol);
    const tickets = offer.offered.map(({ ticket }) => ticket);
    if (asker && !actorNow()) windowApi.declinedToAi(asker, symbols, tickets);
    onCancel();
  };
  useWindowEvent("zuv:ai-stopped", (ai) => {
    if (aiOf(asker) === ai && !busy && !progress) decline();
  });
  if (over) return null;

  const tone = offer.amount >= 0 ? "up" : "down";
  const amount = (
    <p className="close-dialog-amount">
      <span className={tone === "up" ? "gain" : "loss"}>{formatSigned(offer.amount)}</span> <small>{currency}</small>{" "}
      {progress ? <small className="muted">{t("hasil sejauh ini")}</small> : <UsdNote value={offer.amount} signed />}
    </p>
  );
  if (progress) {
    return (
      <Dialog
        title={t("MENUTUP…")}
        className="close-dialog"
        actions={
          <>
            {!progress.together && <Stop onStop={onStop} />}
            {isLate && onPutAway && (
              <Button onClick={onPutAway} {...SINGLE_PRESS}>
                {t("Kembali")}
              </Button>
            )}
          </>
        }
        ai={aiConfirm("position")}
      >
        {amount}
        <Progress {...progress} />
        {isLate && (
          <p className="warn" role="status">
            {t("MT5 belum menjawab. Kembali tidak menghentikan penutupan; hasilnya tampil begitu dijawab.")}
          </p>
        )}
      </Dialog>
    );
  }
  const confirm = () => {
    const why = whyHeld();
    if (why === undefined) onConfirm(confirmedAsk(ask, offer));
    else setHeld(why);
  };
  const leave = () => {
    if (!isSeen) return;
    decline();
    // Whoever has closed at one press until now may take this close for done.
    if (asksNoMore) tellUnanswered(offer, active?.key, list.length);
  };
  const actions = (
    <>
      <Button disabled={busy} onClick={decline} data-autofocus={ask.kind === "close" || undefined} {...SINGLE_PRESS}>
        {t("BATAL")}
      </Button>
      <Button
        kind={tone === "up" ? "main" : "danger"}
        className={tone === "up" ? "close-dialog-take" : "close-dialog-cut"}
        disabled={busy || !armed || hasTurned}
        onClick={confirm}
        data-autofocus={ask.kind !== "close" || undefined}
        {...aiManages(offer.offered, "end")}
        // The press that asked must not answer as well.
        {...SINGLE_PRESS}
      >
        {busy ? t("MENUTUP…") : offer.title}
      </Button>
    </>
  );
  return (
    <Dialog
      title={offer.title}
      textId={textId}
      light={!held && !busy && leave}
      onClose={busy ? undefined : decline}
      className="close-dialog"
      actions={actions}
      ai={aiConfirm("position", [entriesText(offer.offered), ...loosened].join(". "), askText(ask))}
    >
      {held && (
        <p className="warn" role="alert">
          {held}
        </p>
      )}
      <div id={textId} className="close-dialog-text">
        {accounts.length > 1 && (
          <p>
            <AccountTag a={active} />
          </p>
        )}
        {amount}
        <Details {...props} offer={offer} orders={waiting.length} />
        {tellsSwap && <p className="muted">{swapText(swap, currency)}</p>}
        {commissionLine && (
          <p className={mayEndAsLoss ? "warn" : "muted"}>
            {t("Belum dipotong komisi, seperti terakhir kali")}: {commissionLine}
          </p>
        )}
        {[...loosened, ...gridRests, ...caseRests].map((text) => (
          <p key={text} className="warn">
            {text}
          </p>
        ))}
        {mode !== "LIVE" && <p className="warn">{t("Mode simulasi: posisi tidak sungguhan ditutup.")}</p>}
      </div>
      {!busy && asksNoMore && !held && (
        <p className="close-dialog-hint">
          {isStray
            ? t("Eksekusi cepat aktif. Kali ini ditanya dulu, karena tombolnya baru saja muncul di bawah kursor.")
            : t(
                "Eksekusi cepat aktif. Kali ini ditanya dulu, karena tombol, layar, daftar, chart, atau akun baru berubah.",
              )}
        </p>
      )}
      {!busy && !asksNoMore && (
        <p className="close-dialog-hint">
          {t("Mau tanpa popup ini?")}{" "}
          <button
            type="button"
            className="link"
            onClick={() => {
              onCancel();
              openQuickOrderSettings();
            }}
          >
            {t("Atur di Eksekusi cepat")}
          </button>
        </p>
      )}
    </Dialog>
  );
}

/** `open`: how many positions are. */
function tellUnanswered({ kind, offered }: CloseOffer, account: string | undefined, open: number): void {
  if (!account) return;
  const note = t("Popup hilang sebelum dijawab, jadi tidak ada yang ditutup. Masih terbuka: {n} posisi.", { n: open });
  pushCloseReceipt({ kind, account, begun: Date.now(), asked: offered.length, rows: [], validated: 0, notes: [note] });
}

/** What has stood there long enough for a press to be meant for it. */
function useSeen(text: string): string {
  const [seen, setSeen] = useState(text);
  useEffect(() => {
    const timer = setTimeout(setSeen, SEEN_MS, text);
    return () => clearTimeout(timer);
  }, [text]);
  return seen;
}

/** Whether nothing more has closed for so long that its user may have something more urgent to do. */
function useLate(done: number | undefined): boolean {
  const [lateAt, setLateAt] = useState<number>();
  useEffect(() => {
    if (done === undefined) return;
    const timer = setTimeout(() => setLateAt(done), LATE_MS);
    return () => clearTimeout(timer);
  }, [done]);
  return done !== undefined && lateAt === done;
}

/** What can open positions once all are closed, beside so many orders. */
function useStillWaiting(asked: boolean, orders: number): string {
  const key = useApp().active?.key;
  const armed = useTool("list_automations", { kind: "task" }, 2000, asked).data?.armed;
  const own = armed?.find(({ account }) => account === key);
  return mayOpenText(orders, own, key ? alertsForTeam(key) : 0);
}

/** What the other accounts have, as last known: one whose terminal is away has it all the same. */
function useElsewhere(asked: boolean): { positions: number; waiting: string } {
  const { accounts, active } = useApp();
  const others = accounts.filter(({ key }) => key !== active?.key);
  const anyOnline = others.some(({ online }) => online);
  const summaries = useToolForAll("get_account_summary", 3000, asked && anyOnline).data?.accounts;
  const armed = useTool("list_automations", { kind: "task" }, 2000, asked).data?.armed ?? [];
  const held = others.map((account) => {
    const live = liveSummary(account, summaries?.find((row) => row.account === account.key)?.result);
    return live ? { positions: live.open_positions, orders: live.pending_orders } : account.last;
  });
  const conditional_orders = sum(armed, (one) => (one.account === active?.key ? 0 : one.conditional_orders));
  return {
    positions: sum(held, (one) => one?.positions ?? 0),
    waiting: waitingText(
      sum(held, (one) => one?.orders ?? 0),
      { conditional_orders },
    ),
  };
}

function Details(props: CloseAllDialogProps & { offer: CloseOffer; orders: number }) {
  const { ask, offer, orders, symbol, nameOf = (name) => name, digits } = props;
  const { offered, others } = offer;
  const waiting = useStillWaiting(ask.kind === "close", orders);
  const elsewhere = useElsewhere(ask.kind === "close");
  if (ask.kind === "one") {
    const [{ ticket, type, volume, price_open, price_current, sl }] = offered;
    const move = type === "BUY" ? price_current - price_open : price_open - price_current;
    return (
      <>
        <p>
          <b>{sideArrowText({ type })}</b> {lotText(volume)} lot <b>{symbol}</b>
        </p>
        <p className="close-dialog-prices">
          <span className="muted">{t("Buka")}</span> {formatNumber(price_open, digits)}
          <span className={move >= 0 ? "gain" : "loss"}>{formatSigned(move, digits)}</span>
          <span className="muted">{t("Sekarang")}</span> {formatNumber(price_current, digits)}
        </p>
        {/* Another one may have the same price and lots. */}
        <p className="muted">
          #{ticket}, {sl ? `SL ${formatNumber(sl, digits)}` : t("tanpa SL")}
        </p>
      </>
    );
  }
  const foreign = offered.filter(({ own }) => own === false).length;
  const whose = foreign > 0 && (
    <p className="muted">
      {t("Bukan milik asisten")}: {foreign}
    </p>
  );
  if (ask.kind === "all") {
    const areSeveral = offered.some((position) => position.symbol !== offered[0].symbol);
    return (
      <>
        <p>
          <b>
            {offered.length} {t("posisi untung")}
          </b>{" "}
          · {symbol}
        </p>
        <ul className="close-dialog-list">
          {offered.map((position) => (
            <li key={position.ticket}>
              <span>
                {sideArrowText(position)} {areSeveral && nameOf(position.symbol)}
              </span>
              <span>{lotText(position.volume)} lot</span>
              <span className="gain">{formatSigned(position.profit)}</span>
            </li>
          ))}
        </ul>
        {whose}
        <p className="muted">{t("Posisi yang berbalik rugi dilewati.")}</p>
      </>
    );
  }
  const winners = offered.filter(({ profit }) => profit > 0);
  const losers = offered.filter(({ profit }) => orNaN(profit) <= 0);
  return (
    <>
      <p>
        <b>{offered.length === 1 ? t("1 posisi") : t("{n} posisi", { n: offered.length })}</b> · {sidesText(offered)} ·{" "}
        {symbol}
      </p>
      <ul className="close-dialog-list">
        {winners.length > 0 && <Share name={t("Untung")} positions={winners} tone="gain" />}
        {losers.length > 0 && <Share name={t("Rugi")} positions={losers} tone="loss" />}
      </ul>
      {whose}
      <p className="muted">
        {t("Perkiraan. Semua ditutup sekaligus di harga pasar.")}
        {ask.locked > 0 && ` ${t("{n} posisi bergembok dilewati.", { n: ask.locked })}`}
        {ask.only === "lose" &&
          ` ${t("Posisi yang sudah untung saat Anda menekan dilewati; yang baru berbalik untung sesudahnya bisa ikut tertutup.")}`}
        {ask.only === "win" && ` ${t("Posisi yang berbalik rugi dilewati.")}`}
      </p>
      {others > 0 && <p className="warn">{t("{n} posisi lain tetap terbuka.", { n: others })}</p>}
      {elsewhere.positions > 0 && (
        <p className="warn">
          {t("Posisi di akun lain tidak ikut ditutup: {n} menurut data terakhir.", { n: elsewhere.positions })}
        </p>
      )}
      {waiting && <p className="warn">{waiting}</p>}
      {elsewhere.waiting && (
        <p className="warn">
          {t("Di akun lain masih menunggu menurut data terakhir: {what}.", { what: elsewhere.waiting })}
        </p>
      )}
    </>
  );
}

function Share({ name, positions, tone }: { name: string; positions: readonly ListedPosition[]; tone: string }) {
  return (
    <li>
      <span>{name}</span>
      <span>{positions.length}</span>
      <span className={tone}>{formatSigned(profitSum(positions))}</span>
    </li>
  );
}

function Progress({ done, total, together }: CloseProgress) {
  return (
    <>
      <p>
        {t("Ditutup")}{" "}
        <b>
          {done} / {total}
        </b>
      </p>
      <progress className="close-dialog-progress" aria-label={t("Ditutup")} value={done} max={total || 1} />
      <p className="muted">
        {together
          ? t("Semua penutupan dikirim sekaligus; menunggu jawaban broker.")
          : t("Yang sudah ditutup tidak bisa dibatalkan.")}
      </p>
    </>
  );
}

function Stop({ onStop }: { onStop: (() => void) | undefined }) {
  const [pressed, setPressed] = useState(false);
  return (
    <Button
      disabled={pressed}
      onClick={() => {
        setPressed(true);
        onStop?.();
      }}
      // It comes where the yes was, which a double click must not take back.
      {...SINGLE_PRESS}
    >
      {pressed ? t("MENGHENTIKAN…") : t("HENTIKAN")}
    </Button>
  );
}

interface CloseOneDialogProps {
  ticket: number;
  list: readonly ListedPosition[];
  digits: number;
  /** How the screen names a symbol; the broker's name without it. */
  nameOf?(symbol: string): string;
  isStray?: boolean;
  onClose(): void;
  /** After an attempt to close it, whatever came of it: the receipt tells that. */
  onTried?(): void;
}

/** Asks, and closes the position itself. It goes with its yes: an answer that is late must not stand before the window. */
export function CloseOneDialog(props: CloseOneDialogProps) {
  const { ticket, list, digits, nameOf = (symbol) => symbol, isStray, onClose, onTried } = props;
  const { currency, active } = useApp();
  // The positions are this account's, whichever becomes active meanwhile.
  const [account] = useState(active?.key);
  const position = list.find((one) => goesBy(one, ticket));
  const close = async () => {
    onClose();
    if (!position || !account) return;
    const factsOf = ({ symbol }: ListedPosition) => ({ name: nameOf(symbol), digits });
    await closeWithReceipt(position, factsOf, account, isGain(position));
    onTried?.();
  };
  return (
    <CloseAllDialog
      ask={{ kind: "one", ticket }}
      list={list}
      symbol={position ? nameOf(position.symbol) : ""}
      digits={digits}
      currency={currency}
      isStray={isStray}
      busy={false}
      onCancel={onClose}
      onConfirm={() => void close()}
    />
  );
}
