import { type Problem, problemOf } from "../../../shared/result.ts";

/** What `work` gives, or else `about` with the reason: one symbol or timeframe that fails leaves the others standing. */
export async function orErrorRow<About extends object, Row>(
  about: About,
  work: () => Promise<Row>,
): Promise<Row | (About & Problem)> {
  try {
    return await work();
  } catch (error) {
    return { ...about, ...problemOf(error) };
  }
}

/** The results of `work` in the order of the items, with at most `limit` of them in work at once. */
export async function pool<Item, Result>(
  items: readonly Item[],
  limit: number,
  work: (item: Item) => Promise<Result>,
): Promise<Result[]> {
  const results: Result[] = [];
  const waiting = items.entries();
  const worker = async () => {
    for (const [i, item] of waiting) results[i] = await work(item);
  };
  await Promise.all(Array.from({ length: limit }, worker));
  return results;
}
