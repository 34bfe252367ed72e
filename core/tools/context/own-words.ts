/** A question mark stays: who asks "Trade without a stop?" doesn't wish for that. */
const sentences = (text: string): string[] =>
  text
    .toLowerCase()
    .split(/(?<=[.!?])\s|\n/)
    .map((sentence) =>
      sentence
        .replace(/\s+/g, " ")
        .replace(/[.!]+$/, "")
        .trim(),
    )
    .filter(Boolean);

/** Whole sentences only: a part of "never send without asking" says the opposite. */
export function areWordsOf(question: string, text: string): boolean {
  const asked = new Set(sentences(question));
  const written = sentences(text);
  return written.length > 0 && written.every((sentence) => asked.has(sentence));
}
