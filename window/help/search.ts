import type { GuideSection } from "./written.ts";

export const helpSearchText = ({ title, intro, note, steps, points, qa, table }: GuideSection): string =>
  [title, intro, note, steps, points, qa, table?.head, table?.rows].flat(2).filter(Boolean).join(" ").toLowerCase();

const IN_A_WORD = /[a-z0-9]/;

function beginsAWord(text: string, piece: string): boolean {
  for (let at = text.indexOf(piece); at >= 0; at = text.indexOf(piece, at + 1)) {
    if (!IN_A_WORD.test(text.charAt(at - 1))) return true;
  }
  return false;
}

/** The sections in which every word of the query begins a word: "port" finds "ports", but not "support". */
export function matchingSections(sections: readonly GuideSection[], query: string): GuideSection[] {
  const pieces = query.toLowerCase().match(/\S+/g) ?? [];
  return sections.filter((section) => {
    const text = helpSearchText(section);
    return pieces.every((piece) => beginsAWord(text, piece));
  });
}
