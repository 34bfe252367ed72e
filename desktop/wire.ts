/** Longer texts cost the browser's pipe more than their share: cut at this length, 1 MB takes 7 ms instead of 75. */
export const PIECE = 100_000;

/** What carries bytes through JSON. */
export const BYTES = "$bytes";

export function encode(message: unknown): string {
  return JSON.stringify(message);
}

export function decode(text: string): unknown {
  if (!text.includes(BYTES)) return JSON.parse(text);
  return JSON.parse(text, (_key, value) => {
    const bytes = value?.[BYTES];
    return typeof bytes === "string" ? new Uint8Array(Buffer.from(bytes, "base64")) : value;
  });
}

export function pieces(text: string): string[] {
  const cut: string[] = [];
  for (let start = 0; start === 0 || start < text.length; start += PIECE) cut.push(text.slice(start, start + PIECE));
  return cut;
}
