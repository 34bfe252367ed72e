/*
 * Filters and orders study definitions for a typed search. Query and entry texts go through the
 * same normalising, so case and most punctuation don't matter, and the entry side is cached.
 */
import type { StudyDefinition } from "../definitions.ts";

/**
 * "RSI (14)" becomes "rsi 14"; "%" and "/" are kept.
 */
const normaliseQuery = (text: string) =>
  text
    .toLowerCase()
    .replace(/[^a-z0-9%/]+/g, " ")
    .trim();

interface Words {
  name: string;
  short: string;
  all: string;
}

/**
 * Weak keys let the words go with their definition. A definition changed in place would keep its
 * old words.
 */
const known = new WeakMap<StudyDefinition, Words>();

function wordsOf(entry: StudyDefinition): Words {
  let words = known.get(entry);
  if (!words) {
    const [name, short, more] = [entry.name, entry.short, `${entry.aliases} ${entry.about}`].map(normaliseQuery);
    words = { name, short, all: `${name} ${short} ${more}` };
    known.set(entry, words);
  }
  return words;
}

function searchRank(entry: StudyDefinition, query: string): number {
  if (entry.category === "mine") return 3;
  const { name, short } = wordsOf(entry);
  if (query === short || query === entry.id) return 0;
  return short.startsWith(query) || name.startsWith(query) ? 1 : 2;
}

/** The entries that hold every word: the one so named first, then those that begin so, the others, and scripts last. */
export function searchStudies(entries: readonly StudyDefinition[], text: string): StudyDefinition[] {
  const query = normaliseQuery(text);
  // An empty query gives one empty word, which every entry contains, so nothing is filtered out.
  const sought = query.split(" ");
  return entries
    .filter((entry) => sought.every((word) => wordsOf(entry).all.includes(word)))
    .sort((a, b) => searchRank(a, query) - searchRank(b, query));
}
