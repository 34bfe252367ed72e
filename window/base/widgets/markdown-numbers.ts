/// <reference types="remark-parse" />
import type { Options } from "react-markdown";

type Plugin = Extract<NonNullable<Options["remarkPlugins"]>[number], (...args: never[]) => unknown>;

/** The only addresses that the window hands out. */
export const OUTSIDE = /^(https?:\/\/|mailto:)/i;

const STAR = 42;
const TILDE = 126;
/** Marks that belong to figures, with what stands on either side of them. */
const BETWEEN_FIGURES = /^([\w)%]\*\d|[\d)%]\*[\w(]|\d\*\*\d|\d~~\d)$/;

const charOf = (code: number | null) => (code === null ? "" : String.fromCharCode(code));

/**
 * A star that joins a figure to something multiplies. Markdown takes two of them for emphasis, and "5*20*3" would read 5203.
 * Nor do the tildes of "5~~10 and 20~~30" strike anything out.
 */
export const keepProducts: Plugin = function () {
  const data = this.data();
  data.micromarkExtensions ??= [];
  for (const mark of [STAR, TILDE]) {
    data.micromarkExtensions.push({
      text: {
        [mark]: {
          tokenize(effects, ok, nok) {
            let read = charOf(this.previous);
            const within: typeof ok = (code) => {
              read += charOf(code);
              if (code === mark) {
                effects.consume(code);
                return within;
              }
              if (!BETWEEN_FIGURES.test(read)) return nok(code);
              effects.exit("data");
              return ok(code);
            };
            return (code) => {
              effects.enter("data");
              return within(code);
            };
          },
        },
      },
    });
  }
};

interface Part {
  type: string;
  ordered?: boolean | null;
  children?: Part[];
  data?: object;
  url?: string;
  value?: string;
  position?: { start: { offset?: number }; end: { offset?: number } };
}

/**
 * Markdown hides what it takes for the address of a link: "[SL]: 2340" would be gone, and "[Entry](2350)" be "Entry". Nor
 * are a list's plus, and the minus right beside it, only its dots.
 */
export const keepHidden: Plugin = () => (tree, file) => {
  const text = String(file);
  const writtenAt = ({ position }: Part) => text.slice(position?.start.offset, position?.end.offset);
  const isPlus = (part?: Part) => part?.type === "list" && writtenAt(part).startsWith("+");
  const visit = ({ children = [] }: Part) => {
    for (const [at, part] of children.entries()) {
      const { type, url = "" } = part;
      if (type === "definition" && !OUTSIDE.test(url)) {
        Object.assign(part, { type: "paragraph", children: [{ type: "text", value: writtenAt(part) }] });
      } else if (type === "link" && /^\W?\d/.test(url)) {
        part.children?.push({ type: "text", value: ` (${url})` });
      } else if (type === "list" && !part.ordered && children.slice(Math.max(0, at - 1), at + 2).some(isPlus)) {
        part.data = { hProperties: { style: `list-style-type: "${writtenAt(part)[0]} "` } };
      }
      visit(part);
    }
  };
  visit(tree);
};

/** What begins with "12." and "2026." below each other isn't the 12th and 13th of a list: each keeps its own number. */
export const keepListNumbers: Plugin = () => (tree, file) => {
  const text = String(file);
  const visit = ({ children = [], ordered }: Part) => {
    for (const part of children) {
      const written = ordered && Number.parseInt(text.slice(part.position?.start.offset), 10);
      // Some lists number every item 1, and mean them to be counted.
      if (written && written > 1) {
        part.data = { hProperties: { value: written, ...(written > 999 && { className: "markdown-long-number" }) } };
      }
      visit(part);
    }
  };
  visit(tree);
};
