import { round } from "../../../core/analysis/round.ts";
import type { ChartDrawing, DrawingPoint } from "../../../shared/drawings.ts";
import { t } from "../../../shared/i18n/t.ts";
import { mayLetWait } from "../../alerts/case-pin.ts";
import { alertAccountMatches, hasExpired, isPlainPriceAlert, type PriceAlert } from "../../alerts/records.ts";
import { patchAlert, priceAlerts } from "../../alerts/store.ts";
import { notStoredText } from "../../alerts/words.ts";
import { actorNow } from "../../base/data/actor.ts";
import { formatNumber } from "../../base/format.ts";
import { currentAccountKey } from "../../base/state/account-key.ts";
import { useWindowEvent } from "../../base/state/events.ts";
import { quoteStore } from "../../candles/quote-store.ts";
import { useMarket } from "../context.tsx";
import { sayBad, setNote } from "../messages.ts";

const LEVEL_KINDS: readonly string[] = ["hline", "hray", "zone"];

/** As an alert on them has them: an AI may draw between two prices. */
const edgesOf = (points: readonly DrawingPoint[], digits: number) => {
  const prices = points.map(({ p }) => round(p, digits));
  return { low: Math.min(...prices), high: Math.max(...prices) };
};

/** What changes in an alert that stands on a level or on an edge of a zone when that moves; none if it stands elsewhere. */
export function movedAlong(
  { price, price2, digits }: Pick<PriceAlert, "price" | "price2" | "digits">,
  { kind, points }: Pick<ChartDrawing, "kind" | "points">,
  to: readonly DrawingPoint[],
  bid?: number,
): Pick<PriceAlert, "price" | "price2"> | undefined {
  if (!LEVEL_KINDS.includes(kind)) return undefined;
  const [was, is] = [edgesOf(points, digits), edgesOf(to, digits)];
  // If the zone has come to the other side of the price, that enters it by its other edge.
  const turned = bid !== undefined && ((bid > was.high && bid < is.low) || (bid < was.low && bid > is.high));
  const [low, high] = turned ? [is.high, is.low] : [is.low, is.high];
  const placed = (at: number) => (at === was.low ? low : at === was.high ? high : at);
  const moved = { price: placed(price), ...(price2 !== undefined && { price2: placed(price2) }) };
  return moved.price === price && moved.price2 === price2 ? undefined : moved;
}

async function moveAlong(alert: PriceAlert, moved: Pick<PriceAlert, "price" | "price2">): Promise<void> {
  // Who moves a drawing for the user wasn't asked to change an alert.
  const stays = actorNow() !== undefined || !(await mayLetWait(alert));
  const price = formatNumber(stays ? alert.price : moved.price, alert.digits);
  if (stays) setNote(t("Alert di {price} tetap di tempatnya.", { price }));
  else if (await patchAlert(alert.id, moved)) setNote(t("Alert ikut dipindah ke {price}.", { price }));
  else sayBad(notStoredText());
}

/** The alerts that wait on a level or a zone go along when its user moves it, and back with an undo. */
export function useAlertsAlong(): void {
  const { symbol, brokerSymbol } = useMarket();
  useWindowEvent("zuv:drawing-moved", ({ drawing, to }) => {
    if (drawing.symbol !== brokerSymbol) return;
    const isHere = (alert: PriceAlert) =>
      [symbol, brokerSymbol].includes(alert.symbol) && alertAccountMatches(alert, currentAccountKey());
    for (const alert of priceAlerts.get()) {
      const waits = alert.state === "active" || alert.state === "paused";
      if (!waits || hasExpired(alert, Date.now()) || !isHere(alert) || !isPlainPriceAlert(alert)) continue;
      const moved = movedAlong(alert, drawing, to, quoteStore.get(symbol)?.bid);
      if (moved) void moveAlong(alert, moved);
    }
  });
}
