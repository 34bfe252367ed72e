/** A price as the user types it, with a comma or a point; null for anything that is no price. */
export function parsePrice(text: string): number | null {
  const price = Number(text.replace(",", "."));
  return Number.isFinite(price) && price > 0 ? price : null;
}
