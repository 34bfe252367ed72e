/** Enough that many symbols don't stretch a pass; few enough that an order never waits long behind them. */
const QUESTIONS_AT_ONCE = 4;

export async function forEachFew<Item>(items: readonly Item[], ask: (item: Item) => Promise<void>): Promise<void> {
  for (let i = 0; i < items.length; i += QUESTIONS_AT_ONCE) {
    await Promise.all(items.slice(i, i + QUESTIONS_AT_ONCE).map(ask));
  }
}
