import { TABLES } from "../../shared/i18n/en/index.ts";
import { type Lang, makeTranslator } from "../../shared/i18n/translator.ts";

interface Section<Text> {
  id: string;
  title: Text;
  intro?: Text;
  table?: { head: Text[]; rows: Text[][] };
  steps?: Text[];
  points?: Text[];
  qa?: [question: Text, answer: Text][];
  note?: Text;
}

/** One section of the guide in one language. Every text is one paragraph, and shown as it is. */
export type GuideSection = Section<string>;

/**
 * Each text stands beside its translation, so that neither is changed without the other. What the window calls a screen
 * or a button stands in square brackets, in Indonesian in both: "[Pengaturan > Order dan risiko]". Its English comes
 * from the window's own tables.
 */
export type Both = readonly [indonesian: string, english: string];
export type WrittenSection = Section<Both>;

const NAMED = /\[([^\]]+)\]/g;
const PATH_STEP = " > ";

export function inLanguage(sections: readonly WrittenSection[], lang: Lang): GuideSection[] {
  const { tText, setLang } = makeTranslator(TABLES);
  setLang(lang);
  const quoted = (_: string, path: string) => {
    const names = path.split(PATH_STEP).map((name) => tText(name));
    return `“${names.join(PATH_STEP)}”`;
  };
  const say = ([indonesian, english]: Both) => (lang === "en" ? english : indonesian).replace(NAMED, quoted);
  return sections.map(({ id, title, intro, table, steps, points, qa, note }) => ({
    id,
    title: say(title),
    intro: intro && say(intro),
    table: table && { head: table.head.map(say), rows: table.rows.map((row) => row.map(say)) },
    steps: steps?.map(say),
    points: points?.map(say),
    qa: qa?.map(([question, answer]) => [say(question), say(answer)]),
    note: note && say(note),
  }));
}
