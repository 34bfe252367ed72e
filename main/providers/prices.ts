/*
 * Works out what a model's reply cost in USD. usageRow turns token counts into a row, with a price
 * from its caller or, by default, from priceFor, which tries the exact name before a family.
 * Prices stay per million tokens until usageRow divides the sum.
 */
import type { Usage } from "@anthropic-ai/sdk/resources/messages";

/** What one reply of a model took and cost. */
export interface ChatUsage {
  input: number;
  cache_write: number;
  cache_read: number;
  output: number;
  cost_usd: number;
}

/** USD for a million tokens. */
export interface ModelPrice {
  input: number;
  cacheWrite: number;
  cacheRead: number;
  output: number;
}

export const DEFAULT_MODEL = "claude-sonnet-5-5";

/**
 * The order of the arguments matters, as all four are plain numbers: input, cache write, cache
 * read, output.
 */
const price = (input: number, cacheWrite: number, cacheRead: number, output: number): ModelPrice => ({
  input,
  cacheWrite,
  cacheRead,
  output,
});

const PRICES: ReadonlyMap<string, ModelPrice> = new Map([
  ["claude-fable-5-2", price(8, 10, 0.2, 40)],
  ["claude-mythos-5-2", price(8, 10, 0.2, 40)],
  ["claude-fable-5-1", price(10, 12.5, 0.25, 50)],
  ["claude-mythos-5-1", price(10, 12.5, 0.25, 50)],
  ["claude-fable-5", price(10, 12.5, 1, 50)],
  ["claude-mythos-5", price(10, 12.5, 1, 50)],
  ["claude-opus-5-5", price(4, 5, 0.2, 20)],
  ["claude-opus-5", price(5, 6.25, 0.5, 25)],
  ["claude-opus-4-8", price(5, 6.25, 0.5, 25)],
  ["claude-opus-4-7", price(5, 6.25, 0.5, 25)],
  ["claude-opus-4-6", price(5, 6.25, 0.5, 25)],
  ["claude-sonnet-5-5", price(2, 2.5, 0.1, 10)],
  ["claude-sonnet-5", price(2, 2.5, 0.2, 10)],
  ["claude-sonnet-4-6", price(3, 3.75, 0.3, 15)],
  ["claude-haiku-5-5", price(0.1, 0.125, 0.01, 0.5)],
]);

/** A model that is not in the table takes the price of one of its family, the dearest for a strange one. */
export function priceFor(model: string): { price: ModelPrice; known: boolean } {
  const exact = PRICES.get(model);
  if (exact) return { price: exact, known: true };
  const families = { haiku: "claude-haiku-5-5", sonnet: "claude-sonnet-4-6", opus: "claude-opus-4-8" };
  // The word may stand anywhere in the name: an unlisted name with "sonnet" in it costs 3 for
  // input and 15 for output, as claude-sonnet-4-6 does.
  const family = Object.entries(families).find(([word]) => model.includes(word));
  // The assertion holds only while the three family models and claude-fable-5-1 stay in PRICES.
  // known: false marks the price as borrowed.
  return { price: PRICES.get(family?.[1] ?? "claude-fable-5-1")!, known: false };
}

/** Other services have one price for whatever they read; 0 where their user gave none. */
export const otherPrice = ({ priceIn, priceOut }: { priceIn: number; priceOut: number }): ModelPrice =>
  price(priceIn, priceIn, priceIn, priceOut);

type Tokens = Partial<
  Pick<Usage, "input_tokens" | "cache_creation_input_tokens" | "cache_read_input_tokens" | "output_tokens">
>;

export function usageRow(model: string, tokens: Tokens, price: ModelPrice = priceFor(model).price): ChatUsage {
  // Counts that are null or left out are taken as 0.
  const input = tokens.input_tokens ?? 0;
  const cache_write = tokens.cache_creation_input_tokens ?? 0;
  const cache_read = tokens.cache_read_input_tokens ?? 0;
  const output = tokens.output_tokens ?? 0;
  // For claude-sonnet-5-5, 1,000 input and 500 output tokens give 2,000 + 5,000 = 7,000, so 0.007
  // USD.
  const cost =
    input * price.input + cache_write * price.cacheWrite + cache_read * price.cacheRead + output * price.output;
  return { input, cache_write, cache_read, output, cost_usd: cost / 1_000_000 };
}
