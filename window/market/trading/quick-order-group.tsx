import { type FocusEvent, type MouseEvent, useState } from "react";
import { flushSync } from "react-dom";
import type { Side } from "../../../core/bridge/records.ts";
import { type Phrase, t } from "../../../shared/i18n/t.ts";
import { accountName } from "../../account/account.ts";
import { useHideAccountNumbers } from "../../account/hidden-numbers.ts";
import { useApp } from "../../base/app-context.ts";
import { actorNow } from "../../base/data/actor.ts";
import { lotText, withDecimalSign } from "../../base/format.ts";
import { useAccountKey } from "../../base/state/account-key.ts";
import { holdPresses } from "../../base/state/held-presses.ts";
import { selectText } from "../../base/state/stray-keys.ts";
import { ONE_PRESS } from "../../base/state/stray-presses.ts";
import { sideName } from "../../base/type-name.ts";
import { aiConfirm, aiSends, aiTrades } from "../../base/widgets/ai-marks.ts";
import { takeTyped } from "../../base/widgets/focus.ts";
import { pressOnce } from "../../base/widgets/keys.ts";
import { isOnNewcomer, lastPressedAt } from "../../base/widgets/single-press.ts";
import { quoteStore } from "../../candles/quote-store.ts";
import { QuoteCell } from "../../candles/quote-views.tsx";
import { useQuickOrderMode } from "../../orders/quick-mode.ts";
import { useSlip } from "../../slip/open-slip.ts";
import type { QuickMode } from "../../slip/quick-settings.ts";
import { useWaysOn } from "../../slip/ways-on.ts";
import { useMarket } from "../context.tsx";
import { userTouches } from "../handles/user-touches.ts";
import { sayOfLot } from "../messages.ts";
import { BeastBadge, TradeModeCaption } from "../quick-queue/marks.tsx";
import { shownSettings } from "../settings/draft.ts";
import { refusesLot, useMarketLot } from "./actions.ts";
import { quickOrders, useBeastQueue } from "./senders.ts";
import "./quick-order-group.css";

const TITLES: Record<QuickMode, Record<Side, Phrase>> = {
  slip: {
    SELL: "Sell market di harga bid. Membuka slip konfirmasi dulu",
    BUY: "Buy market di harga ask. Membuka slip konfirmasi dulu",
  },
  one: {
    SELL: "One-click aktif: langsung mengirim Sell market",
    BUY: "One-click aktif: langsung mengirim Buy market",
  },
  beast: {
    SELL: "Beast aktif: tiap klik langsung mengirim Sell market, boleh berkali-kali",
    BUY: "Beast aktif: tiap klik langsung mengirim Buy market, boleh berkali-kali",
  },
};

function spokenName(side: Side, mode: QuickMode, flying: Side | undefined): string {
  const name = sideName(side);
  if (mode === "beast") return `${name}, Beast`;
  if (flying === side) return t("Mengirim…");
  return mode === "one" ? t(side === "BUY" ? "Buy, 1 klik" : "Sell, 1 klik") : name;
}

/** Why nothing can be sent at the moment: often it is over before anybody has seen the buttons fade. */
function useUnready(): string | undefined {
  const { symbol, facts } = useMarket();
  const { connected, status } = useApp();
  if (!connected) return t("MT5 tidak terhubung.");
  if (status?.bridge.brokerUp === false) {
    return t("MT5 terputus dari server broker. Order tidak bisa dikirim sampai tersambung lagi.");
  }
  return facts ? undefined : noPrice(symbol);
}

const noPrice = (symbol: string): string => t("Harga {symbol} belum datang.", { symbol });

function SideButton({ side }: { side: Side }) {
  const { symbol, facts, digits } = useMarket();
  const { active } = useApp();
  const unready = useUnready();
  const account = useAccountKey();
  const numbersHidden = useHideAccountNumbers();
  const { mode, seen } = useQuickOrderMode();
  const quickLot = useMarketLot();
  const openSlip = useSlip();
  const waysOn = useWaysOn();
  const queue = useBeastQueue();
  const flying = quickOrders.flying.usePart((out) => (account ? out.get(account) : undefined));
  const isAnswered = quickOrders.answered.usePart((out) => account !== undefined && out.get(account)?.side === side);
  const field = side === "BUY" ? "ask" : "bid";
  const what = `${lotText(quickLot.lot)} lot ${facts?.symbol ?? symbol}`;

  const press = (event: MouseEvent<HTMLElement>) => {
    // After a click with the mouse the button gives up the focus: a later Enter or Space is meant for something else.
    if (event.detail > 0) event.currentTarget.blur();
    if (!account || !active || refusesLot(quickLot)) return;
    // A double click beside a dialog closes it, and would send an order. Whoever goes on pressing Buy means it, though the
    // button was drawn anew.
    const goesOn = lastPressedAt()?.on.matches(".quick-side");
    if (mode !== "slip" && !goesOn && isOnNewcomer(event)) holdPresses("screen");
    // Right after a break of the line there may be none to hold the order to.
    const price = quoteStore.get(symbol)?.[field];
    // An AI's is for the price that its user was asked at.
    const click = { account, symbol, side, lot: quickLot.lot, digits, click: actorNow()?.agreed?.price ?? price };
    const why = unready ?? (price === undefined ? noPrice(symbol) : undefined);
    const made = { repeated: event.detail > 1, age: performance.now() - event.timeStamp, unready: why };
    const how = { mode, seen, accountName: accountName(active, numbersHidden) };
    void quickOrders.sendQuickOrder(click, { ...made, ...how, openSlip, waysOn });
  };
  // The price lies over the button, not in it: it can be read out, and the button's name stays the same at every tick.
  return (
    <div className="quick-place">
      <button
        type="button"
        className="quick-side"
        data-side={side}
        aria-label={spokenName(side, mode, flying)}
        title={unready ?? t(TITLES[mode][side])}
        data-unready={unready !== undefined || undefined}
        // Not `disabled`, which would take the focus that the next order needs, and swallow a press without a word.
        aria-disabled={unready !== undefined || (mode !== "beast" && (flying !== undefined || isAnswered)) || undefined}
        onKeyDown={pressOnce}
        onClick={press}
        {...aiConfirm("order", `${what}, ${t("tanpa SL")}`, `${mode} ${what}`)}
        {...aiTrades([symbol], true, mode === "slip")}
        {...(mode !== "slip" && account && aiSends({ account, symbol, side, lots: quickLot.lot }))}
      >
        <TradeModeCaption side={side} mode={mode} />
      </button>
      <b className="quick-price">
        <QuoteCell symbol={symbol} field={field} digits={digits} />
      </b>
      {mode === "beast" && <BeastBadge queue={queue} symbol={symbol} side={side} />}
    </div>
  );
}

function LotField() {
  const { symbol } = useMarket();
  const { lotText, lotShown, lotErr, lotRef, typeLot, undoTyping, endTyping } = useMarketLot();
  // While the user types, the field may be empty: filled at once, its digits would stand before those typed next.
  const [typing, setTyping] = useState(false);
  const leave = ({ relatedTarget }: FocusEvent) => {
    setTyping(false);
    // A click on Buy must meet the lot that the user saw, never a mended one.
    const said = endTyping(!(relatedTarget instanceof HTMLButtonElement));
    if (said) sayOfLot({ text: said, bad: false });
  };
  return (
    <label className="quick-lot">
      <input
        ref={lotRef}
        inputMode="decimal"
        autoComplete="off"
        aria-label={t("Lot untuk order cepat")}
        aria-invalid={lotErr ? true : undefined}
        title={lotErr ?? t("Lot untuk tombol Sell dan Buy. Diingat per akun dan simbol")}
        placeholder={withDecimalSign(lotShown)}
        value={typing ? lotText : withDecimalSign(lotShown)}
        onFocus={selectText}
        onChange={({ target }) => {
          setTyping(true);
          typeLot(target.value);
        }}
        onKeyDown={(event) => {
          if (event.key === "Enter") takeTyped(event.currentTarget);
          if (event.key !== "Escape") return;
          if (flushSync(undoTyping)) event.preventDefault();
          event.currentTarget.blur();
        }}
        onBlur={leave}
      />
      <small title={t("Lot untuk order cepat, dan spread saat ini dalam point")}>
        lot, sp <QuoteCell symbol={symbol} field="spread" />
      </small>
    </label>
  );
}

/** Sell, the lot, Buy. */
export function QuickOrderGroup() {
  const { symbol, facts } = useMarket();
  const { mode } = useQuickOrderMode();
  if (!shownSettings.usePart(({ stButtons }) => stButtons)) return null;
  const name = t("Order cepat {symbol}", { symbol: facts?.symbol ?? symbol });
  return (
    <fieldset
      className="quick-order"
      aria-label={name}
      data-armed={mode !== "slip" || undefined}
      {...userTouches}
      {...aiConfirm("order")}
      {...ONE_PRESS}
    >
      <SideButton side="SELL" />
      <LotField />
      <SideButton side="BUY" />
    </fieldset>
  );
}
