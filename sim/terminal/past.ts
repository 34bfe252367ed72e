/*
 * Fills an account with a made-up history and with entries still under way, priced from the market
 * at the moments in question. For the history, trades are first drawn as opening steps. The steps
 * then run in order of time, and each opening puts its own closing into the queue, so fills and
 * closes of different trades interleave as they would have happened. Current positions are filled
 * directly with a past time, and waiting orders are written straight into the account's list.
 */
import type { Side } from "../../core/bridge/records.ts";
import type { Account, DealReason } from "./account.ts";
import type { Market } from "./market.ts";
import { mix, sequence } from "./random.ts";
import { DAY_SECONDS } from "./time.ts";

const TRADED = ["EURUSD", "XAUUSD", "GBPUSD", "USDJPY", "XAUUSD", "BTCUSD", "US30", "EURJPY"];
const SIZES = [0.01, 0.02, 0.05, 0.1];

/** Makes up the deals of a trader who is right a little more often than not, at the market's own prices. */
export function livePast(account: Account, market: Market, days: number, seed: number, magic: number): void {
  const random = sequence(mix(seed, 99));
  const now = market.clock.server();
  const today = Math.floor(now / DAY_SECONDS);
  const steps: { time: number; run: () => void }[] = [];
  for (let day = today - days; day < today; day++) {
    if (!market.clock.isOpen(day, false)) continue;
    for (let n = Math.floor(random() * 5); n > 0; n--) {
      const instrument = market.named(TRADED[Math.floor(random() * TRADED.length)]);
      const start = day * DAY_SECONDS + Math.floor((3 + random() * 18) * 3600);
      // The cube favours short trades: a draw of 0.5 gives 300 + 12500 seconds, about three and a
      // half hours. The cap keeps the closing at least a minute in the past.
      const end = Math.min(now - 60, start + Math.floor(300 + random() ** 3 * 100_000));
      const [first, last] = [start, end].map((time) => instrument.quote(market.clock.tickOf(time)));
      const rises = last.bid > first.bid;
      // The comparison with 0.57 is made first, so a draw below it gives the side that agrees with
      // the way the bid went.
      const side: Side = rises === random() < 0.57 ? "BUY" : "SELL";
      const own = random() < 0.6;
      const size =
        instrument.spec.digits === 5 || instrument.spec.digits === 3 ? SIZES[Math.floor(random() * 4)] : 0.01;
      const reason: DealReason = random() < 0.5 ? "CLIENT" : rises === (side === "BUY") ? "TP" : "SL";
      steps.push({
        time: start,
        run: () => {
          const { position } = account.fill({
            symbol: instrument.name,
            side,
            volume: size,
            price: side === "BUY" ? first.ask : first.bid,
            own,
            magic: own ? magic : 0,
            comment: own ? "zuvara" : "",
            time: start,
            reason: own ? "EXPERT" : "CLIENT",
          });
          const close = () => {
            // One swap for each midnight crossed: opened on day 100 and closed on day 102, the
            // position gets nights 100 and 101.
            for (let night = day; night < Math.floor(end / DAY_SECONDS); night++)
              position.swap += Math.round(account.night(position, night) * 100) / 100;
            account.close(position, size, side === "BUY" ? last.bid : last.ask, reason, end);
          };
          later(steps, { time: end, run: close });
        },
      });
    }
  }
  steps.sort((a, b) => a.time - b.time);
  // Taken off the front one by one, because a step that runs can insert its closing into the same
  // array.
  for (let step = steps.shift(); step; step = steps.shift()) step.run();
}

function later(steps: { time: number; run: () => void }[], step: { time: number; run: () => void }): void {
  // Needs a sorted queue. The step goes behind others of the same time, and to the end when none
  // is later.
  const at = steps.findIndex((other) => other.time > step.time);
  steps.splice(at < 0 ? steps.length : at, 0, step);
}

/** A few entries that are under way, some of them the program's own. */
export function liveNow(account: Account, market: Market, seed: number, magic: number): void {
  const random = sequence(mix(seed, 7));
  const now = market.clock.server();
  for (const [index, symbol] of ["EURUSD", "XAUUSD", "GBPUSD", "BTCUSD"].entries()) {
    const instrument = market.named(symbol);
    const time = now - Math.floor(1800 + random() * 30_000);
    const then = instrument.quote(market.clock.tickOf(time));
    const side: Side = then.bid < market.quote(instrument).bid === random() < 0.7 ? "BUY" : "SELL";
    const price = side === "BUY" ? then.ask : then.bid;
    // Negative for a sale, so one formula serves both sides: selling at 100 with volatility 0.01
    // gives -1, a stop at 102.5 and a target at 97.
    const reach = price * instrument.spec.volatility * (side === "BUY" ? 1 : -1);
    const own = index % 2 === 0;
    account.fill({
      symbol: instrument.name,
      side,
      volume: [0.1, 0.02, 0.05, 0.01][index],
      price,
      sl: instrument.round(price - reach * 2.5),
      tp: index === 3 ? 0 : instrument.round(price + reach * 3),
      own,
      magic: own ? magic : 0,
      comment: own ? "zuvara" : "",
      time,
      reason: own ? "EXPERT" : "CLIENT",
    });
  }
  for (const [symbol, type, away] of [
    ["EURUSD", "BUY_LIMIT", -1.4],
    ["XAUUSD", "SELL_LIMIT", 1.3],
    ["USDJPY", "BUY_STOP", 1.2],
  ] as const) {
    const instrument = market.named(symbol);
    const { bid } = market.quote(instrument);
    // The offset counts in daily volatilities: a bid of 100, volatility 0.01 and -1.4 give 98.6,
    // below the market as a buy limit needs.
    const price = instrument.round(bid * (1 + away * instrument.spec.volatility));
    const ticket = account.ticket();
    account.orders.set(ticket, {
      ticket,
      symbol: instrument.name,
      type,
      volume: 0.05,
      price_open: price,
      sl: instrument.round(price * (1 - instrument.spec.volatility * (type.startsWith("BUY") ? 1 : -1))),
      tp: 0,
      magic,
      comment: "zuvara",
      time_setup: now - 5400,
      time_expiration: 0,
      own: true,
    });
  }
}
