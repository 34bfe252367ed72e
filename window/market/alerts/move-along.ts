/*
 * Lets price alerts follow a level or a zone whose drawing is moved. The hook hears the window's
 * event, picks this chart's and account's alerts that still wait, and asks movedAlong for their
 * new level. Each alert is then stored on its own, and a note says whether it went along, stayed
 * or couldn't be stored.
 */
import { t } from "../../../shared/i18n/t.ts";
import { type AlertLevel, movedAlong } from "../../../shared/moved-along.ts";
import { mayLetWait } from "../../alerts/case-pin.ts";
import { copyLagsText } from "../../alerts/ea/copies.ts";
import {
  alertAccountMatches,
  hasExpired,
  isOfChart,
  isPlainPriceAlert,
  type PriceAlert,
} from "../../alerts/records.ts";
import { patchAlert, priceAlerts } from "../../alerts/store.ts";
import { notStoredText } from "../../alerts/words.ts";
import { actorNow } from "../../base/data/actor.ts";
import { formatNumber } from "../../base/format.ts";
import { joined } from "../../base/joined.ts";
import { currentAccountKey } from "../../base/state/account-key.ts";
import { useWindowEvent } from "../../base/state/events.ts";
import { quoteStore } from "../../candles/quote-store.ts";
import { useMarket } from "../context.tsx";
import { sayBad, setNote } from "../messages.ts";

async function moveAlong(alert: PriceAlert, moved: AlertLevel): Promise<void> {
  // Who moves a drawing for the user wasn't asked to change an alert.
  const stays = actorNow() !== undefined || !(await mayLetWait(alert));
  // The price that the note names is where the alert ends up: its old one if it stays, else the
  // new one.
  const price = formatNumber(stays ? alert.price : moved.price, alert.digits);
  if (stays) setNote(t("Alert di {price} tetap di tempatnya.", { price }));
  else if (await patchAlert(alert.id, moved)) {
    setNote(joined(" ", t("Alert ikut dipindah ke {price}.", { price }), copyLagsText(alert.id)));
  } else sayBad(notStoredText());
}

/** The alerts that wait on a level or a zone go along when its user moves it, and back with an undo. */
export function useAlertsAlong(): void {
  const { symbol, brokerSymbol } = useMarket();
  useWindowEvent("zuv:drawing-moved", ({ drawing, to }) => {
    // Every listener in the window hears the event, and drawings carry the broker's name of the
    // symbol.
    if (drawing.symbol !== brokerSymbol) return;
    const isHere = (alert: PriceAlert) =>
      isOfChart(alert, { symbol, brokerSymbol }) && alertAccountMatches(alert, currentAccountKey());
    for (const alert of priceAlerts.get()) {
      const waits = alert.state === "active" || alert.state === "paused";
      // Paused alerts move too, so they fit their drawing when they resume. Expiry is checked
      // against the clock, apart from the state.
      if (!waits || hasExpired(alert, Date.now()) || !isHere(alert) || !isPlainPriceAlert(alert)) continue;
      const moved = movedAlong(alert, drawing, to, quoteStore.get(symbol)?.bid);
      // Not awaited, so one alert that waits for an answer doesn't hold up the others on the same
      // drawing.
      if (moved) void moveAlong(alert, moved);
    }
  });
}
