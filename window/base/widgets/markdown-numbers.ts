/// <reference types="remark-parse" />
import type { Options } from "react-markdown";

type Plugin = Extract<NonNullable<Options["remarkPlugins"]>[number], (...args: never[]) => unknown>;

const STAR = 42;
/** The star with what stands on either side of it. */
const PRODUCT = /^([\w)%]\*\d|[\d)%]\*[\w(]|\d\*\*\d)$/;

const charOf = (code: number | null) => (code === null ? "" : String.fromCharCode(code));

/** A star that joins a figure to something multiplies. Markdown takes two of them for emphasis, and "5*20*3" would read 5203. */
export const keepProducts: Plugin = function () {
  const data = this.data();
  data.micromarkExtensions ??= [];
  data.micromarkExtensions.push({
    text: {
      [STAR]: {
        tokenize(effects, ok, nok) {
          let read = charOf(this.previous);
          const within: typeof ok = (code) => {
            read += charOf(code);
            if (code === STAR) {
              effects.consume(code);
              return within;
            }
            if (!PRODUCT.test(read)) return nok(code);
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
};

interface Part {
  type: string;
  ordered?: boolean | null;
  children?: Part[];
  data?: object;
  position?: { start: { offset?: number } };
}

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
