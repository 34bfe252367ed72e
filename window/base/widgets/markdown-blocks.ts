const FENCE = /^\s*(?:(?:[-*+]|\d+[.)])\s+)?(`{3,}(?=[^`]*$)|~{3,})/;
const LIST_ITEM = /^(?:[-*+]|\d+[.)])(?:\s|$)/;
/** Some lists number every item 1, and would start anew at a cut. */
const FIRST_NUMBER = /^1[.)]/;
/** Of a link or a footnote: it is used far from where it stands. */
const DEFINITION = /^ {0,3}\[[^\]\n]+\]:/m;
const QUOTE = /^\s*>/;
/** What begins a line, or the text of its list item, with "> 2,360" or ">= 5%" means "above", and quotes nothing. */
const ABOVE = /^(\s*(?:(?:[-*+]|\d+[.)])\s+)?)>(?=\s*=?\s*[$€£~]?\d)(?!\s*\d+[.)]\s)/;
/** In characters. A longer list is cut between two of its items. */
const LONG_LIST = 1000;

function closes(fence: string, line: string): boolean {
  const mark = line.trim();
  return mark.startsWith(fence) && mark === fence[0].repeat(mark.length);
}

/** Markdown in pieces that each read alone as they do in the whole, so that a growing text is read anew only at its end. */
export function markdownBlocks(text: string): string[] {
  const isWhole = DEFINITION.test(text);
  const blocks: string[] = [];
  let block = "";
  let fence: string | undefined;
  let afterBlank = false;
  let inList = false;
  let last = "";
  for (const line of text.split("\n")) {
    if (fence === undefined && /^\S/.test(line)) {
      const item = LIST_ITEM.test(line);
      const cut: boolean = item && inList ? block.length > LONG_LIST && !FIRST_NUMBER.test(line) : afterBlank;
      if (cut && !isWhole) {
        blocks.push(block);
        block = "";
      }
      inList = item || (inList && !cut);
    }
    last = fence === undefined && !QUOTE.test(last) ? line.replace(ABOVE, "$1\\>") : line;
    block += `${last}\n`;
    afterBlank = line.trim() === "";
    if (fence === undefined) fence = FENCE.exec(line)?.[1];
    else if (closes(fence, line)) fence = undefined;
  }
  return [...blocks, block];
}
