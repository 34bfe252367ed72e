import { onTick } from "../../shared/on-tick.ts";
import { refuse } from "../../shared/refusals/refusals.ts";
import type { Side } from "../bridge/records.ts";
import { ct } from "../text/ct.ts";
import { candidateLevels, type EntryZoneInputs } from "./candidate-levels.ts";
import { closedCandles } from "./closed.ts";
import { type CombinedRegime, combineRegimes, type RegimeBrief } from "./combined-regime.ts";
import { atr, last } from "./indicators.ts";
import { clusterLevels, type LevelCluster, summariseMembers } from "./levels.ts";
import { analyzeTimeframe, SQUEEZE_PERCENTILE } from "./regime.ts";
import { round } from "./round.ts";

/** Distances in H1 ATRs: of levels that make one zone, of a zone that the price has reached, of one worth waiting for. */
const SAME_ZONE = 0.35;
const AT_PRICE = 0.3;
const REACH = 4;

export interface EntryZone {
  rank: number;
  role: "support" | "resistance";
  /** The price is in the zone or just beside it. */
  at_price: boolean;
  zone_low: number;
  zone_high: number;
  entry_price: number;
  suggested_order: string;
  suggested_sl: number;
  suggested_tp: number;
  risk_points: number;
  reward_points: number;
  rr: number;
  /** The same for an order at the market, where one is suggested: it fills at the bid or the ask. */
  rr_at_market?: number;
  /** The same to the nearest opposing zone, where the target lies beyond it. */
  rr_to_nearest_opposing?: number;
  distance_points: number;
  distance_atr: number;
  score: number;
  confluence: number;
  reasons: string[];
}

export interface EntryZoneReport {
  symbol: string;
  side: Side;
  bid: number;
  ask: number;
  digits: number;
  atr_h1: number;
  context: CombinedRegime & { timeframes: RegimeBrief[] };
  warnings: string[];
  /** The best first. */
  zones: EntryZone[];
  /** The nearest three in the trade's way. */
  opposing_zones: Pick<EntryZone, "zone_low" | "zone_high" | "score" | "reasons">[];
}

/** A zone as one side sees it: its `front` faces the way in which the trade earns, its `back` the way it loses. */
type FacingZone = LevelCluster & { front: number; back: number };

/** `away`: how far the price still has to go to the zone. */
function orderText(side: Side, atPrice: boolean, away: number, limitFits: boolean, entry: string): string {
  if (!atPrice) return `${side} LIMIT ${entry}`;
  if (!limitFits) return ct(side === "BUY" ? "harga sudah di zona: BUY market" : "harga sudah di zona: SELL market");
  if (away > 0) {
    return side === "BUY"
      ? ct("harga dekat zona: BUY market atau BUY LIMIT di tengah zona")
      : ct("harga dekat zona: SELL market atau SELL LIMIT di tengah zona");
  }
  return side === "BUY"
    ? ct("harga sudah di zona: BUY market atau BUY LIMIT di tengah zona")
    : ct("harga sudah di zona: SELL market atau SELL LIMIT di tengah zona");
}

/** The zones from which `side` could enter, the best first, and those in its way, the nearest first. */
export function rankZones(
  clusters: readonly LevelCluster[],
  side: Side,
  { bid, ask, digits, point, tick_size: tick }: EntryZoneInputs["info"],
  atrH1: number,
  maxZones: number,
): Pick<EntryZoneReport, "zones" | "opposing_zones"> {
  const price = (bid + ask) / 2;
  const sign = side === "BUY" ? 1 : -1;
  /** What the trade earns on the way between two prices. */
  const gain = (from: number, to: number) => sign * (to - from);
  const all = clusters.map(
    (zone): FacingZone =>
      side === "BUY" ? { ...zone, front: zone.high, back: zone.low } : { ...zone, front: zone.low, back: zone.high },
  );
  const edges = ({ low, high }: LevelCluster) => ({ zone_low: round(low, digits), zone_high: round(high, digits) });
  const opposing = all.filter(({ back }) => gain(price, back) > AT_PRICE * atrH1).sort((a, b) => gain(b.back, a.back));

  const best = all
    .filter(({ front, back }) => gain(back, price) >= 0 && gain(front, price) <= REACH * atrH1)
    .map((zone) => {
      const away = Math.max(0, gain(zone.front, price));
      const atPrice = away <= AT_PRICE * atrH1;
      const nearness = atPrice ? 1 : 1 - away / (REACH * atrH1);
      return { zone, away, atPrice, score: zone.score + 0.5 * zone.confluence + 1.5 * nearness };
    })
    .sort((a, b) => b.score - a.score)
    .slice(0, maxZones);

  const nearest = opposing.at(0)?.back;
  const zones = best.map(({ zone, away, atPrice, score }, i): EntryZone => {
    const limitFits = gain(zone.center, price) >= 0;
    const entry = limitFits ? zone.center : price;
    const sl = zone.back - sign * atrH1;
    const risk = gain(sl, entry);
    const tp = opposing.find(({ back }) => gain(entry, back) >= risk)?.back ?? entry + sign * 2 * risk;
    const reward = gain(entry, tp);
    const entryPrice = onTick(entry, digits, tick);
    const market = side === "BUY" ? ask : bid;
    return {
      rank: i + 1,
      role: side === "BUY" ? "support" : "resistance",
      at_price: atPrice,
      ...edges(zone),
      entry_price: entryPrice,
      suggested_order: orderText(side, atPrice, away, limitFits, entryPrice.toFixed(digits)),
      suggested_sl: onTick(sl, digits, tick),
      suggested_tp: onTick(tp, digits, tick),
      risk_points: Math.round(risk / point),
      reward_points: Math.round(reward / point),
      rr: round(reward / risk),
      ...(atPrice && { rr_at_market: round(gain(market, tp) / gain(sl, market)) }),
      ...(nearest !== undefined &&
        gain(nearest, tp) > 0 && { rr_to_nearest_opposing: round(gain(entry, nearest) / risk) }),
      distance_points: Math.round(away / point),
      distance_atr: round(away / atrH1),
      score: round(score),
      confluence: zone.confluence,
      reasons: summariseMembers(zone, digits),
    };
  });
  const opposing_zones = opposing
    .slice(0, 3)
    .map((zone) => ({ ...edges(zone), score: round(zone.score), reasons: summariseMembers(zone, digits) }));
  return { zones, opposing_zones };
}

/** Where an entry could be placed, with its stop, its target and what speaks against it. Candidates, not signals. */
export function findEntryZones(symbol: string, side: Side, inputs: EntryZoneInputs, maxZones = 5): EntryZoneReport {
  const { info } = inputs;
  const { bid, ask, digits, point, spread } = info;
  const atrH1 = last(atr(closedCandles(inputs.h1)));
  if (!(atrH1 > 0)) throw refuse("short_history", { found: "not enough H1 data to compute ATR" });

  const h4 = analyzeTimeframe("H4", inputs.h4);
  const h1 = analyzeTimeframe("H1", inputs.h1);
  const m15 = analyzeTimeframe("M15", inputs.m15);
  const timeframes = [h4, h1, m15].map(({ timeframe, regime, direction, adx }) => ({
    timeframe,
    regime,
    direction,
    adx,
  }));
  const context = { ...combineRegimes(timeframes), timeframes };

  const warnings = [
    side === "SELL" &&
      context.bias === "bullish" &&
      ct("SELL melawan bias bullish H4: hanya untuk scalp pendek, perkecil lot"),
    side === "BUY" &&
      context.bias === "bearish" &&
      ct("BUY melawan bias bearish H4: hanya untuk scalp pendek, perkecil lot"),
    (h1.bb_width_percentile ?? 1) < SQUEEZE_PERCENTILE &&
      ct("H1 dalam squeeze: breakout bisa menembus zona tanpa reaksi"),
    spread * point > 0.2 * atrH1 && ct("Spread lebar ({spread} points) relatif terhadap ATR H1", { spread }),
  ].filter((warning) => warning !== false);

  const clusters = clusterLevels(candidateLevels(symbol, inputs, { h4, h1 }), SAME_ZONE * atrH1);
  const ranked = rankZones(clusters, side, info, atrH1, maxZones);
  return { symbol, side, bid, ask, digits, atr_h1: round(atrH1, digits), context, warnings, ...ranked };
}
