/*
 * Checks how a close request becomes an offer against the positions open now, and how a yes
 * narrows it to what was offered.
 */
import { expect, test } from "vitest";
import { type CloseAsk, closeOffer, confirmedAsk } from "./close-ask.ts";
import type { ListedPosition } from "./position-rules.ts";

/**
 * Position 4 can also be asked for by its second ticket, 14.
 */
const list = [
  [1, 12.5],
  [2, 0],
  [3, -20],
  [4, 3],
].map(([ticket, profit]) => ({ ticket, profit, ...(ticket === 4 && { mt5_ticket: 14 }) }) as ListedPosition);

// Ticket 9 isn't open, so it drops out. In the last row `lose` keeps 0 and -20; of four listed,
// two are offered and one is locked, leaving one other.
test.each<[CloseAsk, number[], number, string]>([
  [{ kind: "one", ticket: 1 }, [1], 12.5, "TAKE CUAN"],
  [{ kind: "one", ticket: 2 }, [2], 0, "TUTUP"],
  [{ kind: "one", ticket: 9 }, [], 0, "TUTUP"],
  [{ kind: "one", ticket: 14 }, [4], 3, "TAKE CUAN"],
  [{ kind: "all", tickets: [1, 2, 3, 9] }, [1], 12.5, "TAKE CUANS"],
  [{ kind: "close", tickets: [1, 3, 9], locked: 1 }, [1, 3], -7.5, "TUTUP SEMUA"],
  [{ kind: "close", tickets: [1, 2, 3], locked: 1, only: "lose" }, [2, 3], -20, "TUTUP SEMUA"],
])("%o offers what is still there", (ask, offered, amount, title) => {
  const offer = closeOffer(ask, list);
  expect(offer.offered.map(({ ticket }) => ticket)).toEqual(offered);
  expect(offer).toMatchObject({ amount, title, others: ask.kind === "close" ? 1 : 0 });
});

test("a yes closes no more than what was shown", () => {
  const ask: CloseAsk = { kind: "close", tickets: [1, 3, 9], locked: 2 };
  expect(confirmedAsk(ask, closeOffer(ask, list))).toEqual({ kind: "close", tickets: [1, 3], locked: 2 });
});

test("a running close shows what it has brought", () => {
  // The running sum of 8 takes precedence over the listed -20.
  expect(closeOffer({ kind: "close", tickets: [3], locked: 0 }, list, { sum: 8 }).amount).toBe(8);
});
