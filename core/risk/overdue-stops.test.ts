import { expect, test } from "vitest";
import type { Reason } from "../../shared/refusals/wording.ts";
import type { BrokerCandle } from "../bridge/records.ts";
import { moveOverdueStops } from "./overdue-stops.ts";
import { paperGuard } from "./paper-account.ts";
import "../../test/owners-call.ts";

// Opened at 2000, with a break-even at +5 to +0.5. The ask is 0.5 above the bid, unless the candles tell more points.
test.each([
  ["a buy's price was there and turned", "BUY", 2002, [1999, 2005, 50], 2000.5, "auto_stop_made_up"],
  ["a buy's price was there and turned past its entry", "BUY", 1999, [1998, 2005, 50], 1990, "auto_stop_missed"],
  ["a buy's price wasn't there", "BUY", 2002, [1999, 2004.9, 50], 1990, undefined],
  ["a buy's price is there, and the expert moves the stop", "BUY", 2006, [1999, 2006, 50], 1990, undefined],
  ["a sell's ask was there and turned", "SELL", 1998, [1994.5, 2000, 20], 1999.5, "auto_stop_made_up"],
  ["only a sell's bid was there", "SELL", 1998, [1995, 2000, 50], 2010, undefined],
  ["a sell's ask wasn't there, as the spread was wider then", "SELL", 1998, [1994.5, 2000, 100], 2010, undefined],
] as const)("a rule that came late, while %s", async (_, type, bid, [low, high, spread], sl, told) => {
  const codes: string[] = [];
  const onTrouble = ({ why }: { why: readonly Reason[] }) => void codes.push(...why.map(({ code }) => code));
  const { guard, paper } = paperGuard({}, { onTrouble });
  const time = paper.account.server_time - 60;
  Object.assign(paper.gold, { bid, ask: bid + 0.5 });
  const price_current = type === "BUY" ? bid : bid + 0.5;
  const held = paper.hold({ type, sl: type === "BUY" ? 1990 : 2010, price_current, time });
  // The price of the second in which it opened may have been there before it.
  const candles = [
    { time, low: 1900, high: 2100, spread: 0 },
    { time: time + 30, low, high, spread },
  ] as BrokerCandle[];
  paper.broker.getCandles = async () => candles;
  await moveOverdueStops(guard, [held.ticket], { be_trigger: 5, be_offset: 0.5 });
  expect([held.sl, codes]).toEqual([sl, told ? [told] : []]);
});
