import type { StudyDefinition } from "../definitions.ts";

const normaliseQuery = (text: string) =>
  text
    .toLowerCase()
    .replace(/[^a-z0-9%/]+/g, " ")
    .trim();

function matchesQuery({ name, short, aliases, about }: StudyDefinition, query: string): boolean {
  const text = normaliseQuery(`${name} ${short} ${aliases} ${about}`);
  return query.split(" ").every((word) => text.includes(word));
}

function searchRank({ id, name, short, category }: StudyDefinition, query: string): number {
  if (category === "mine") return 3;
  const brief = normaliseQuery(short);
  if (query === brief || query === id) return 0;
  return brief.startsWith(query) || normaliseQuery(name).startsWith(query) ? 1 : 2;
}

/** The entries that hold every word: the one so named first, then those that begin so, the others, and scripts last. */
export function searchStudies(entries: readonly StudyDefinition[], text: string): StudyDefinition[] {
  const query = normaliseQuery(text);
  return entries
    .filter((entry) => matchesQuery(entry, query))
    .sort((a, b) => searchRank(a, query) - searchRank(b, query));
}
