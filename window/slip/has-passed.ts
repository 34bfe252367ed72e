/** Whether the price is on the other side of what waits for it by now: no broker takes an order, or a level, there. */
export function hasPassed(
  { side, type, price }: { side?: string; type: string; price: number },
  { bid, ask }: { bid: number; ask: number },
): boolean {
  const now = side === "BUY" ? ask : bid;
  const waitsBelow = (side === "BUY") === (type === "limit");
  return waitsBelow ? price >= now : price <= now;
}
