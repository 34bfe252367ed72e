import { memo } from "react";
import ReactMarkdown, { type Components } from "react-markdown";
import remarkGfm from "remark-gfm";
import { markdownBlocks } from "./markdown-blocks.ts";
import { keepHidden, keepListNumbers, keepProducts, OUTSIDE } from "./markdown-numbers.ts";
import { Tip } from "./tip.tsx";
import "./markdown.css";

/** An AI writes "~2350" for "about 2350"; two of those in a line strike nothing out. */
const PLUGINS = [[remarkGfm, { singleTilde: false }], keepProducts, keepListNumbers, keepHidden] satisfies Parameters<
  typeof ReactMarkdown
>[0]["remarkPlugins"];

const PLAIN: Components = {
  a: ({ children }) => children,
  img: ({ alt }) => alt,
  table: ({ children }) => (
    <div className="markdown-table">
      <table>{children}</table>
    </div>
  ),
};

const LINKED: Components = {
  ...PLAIN,
  // The window has no status line: the tip is the only place that tells where the words really lead.
  a: ({ href = "", children }) =>
    OUTSIDE.test(href) ? (
      <Tip text={href}>
        <a href={href} target="_blank" rel="noreferrer">
          {children}
        </a>
      </Tip>
    ) : (
      children
    ),
};

interface MarkdownProps {
  text: string;
  /** Web and mail links open outside the app. Without it, and for any other address, a link is its words. */
  links?: boolean;
}

const Block = memo(({ text, links }: MarkdownProps) => (
  <ReactMarkdown remarkPlugins={PLUGINS} components={links ? LINKED : PLAIN}>
    {text}
  </ReactMarkdown>
));

/** What an AI writes is text and loads nothing: HTML shows as it was typed, and of a picture only its description. */
export const Markdown = ({ text, links }: MarkdownProps) => (
  <div className="markdown">
    {markdownBlocks(text).map((block, place) => (
      // biome-ignore lint/suspicious/noArrayIndexKey: a text grows at its end, so a block is known by its place
      <Block key={place} text={block} links={links} />
    ))}
  </div>
);
