import ReactMarkdown from "react-markdown";
import "./markdown.css";

/** What an AI writes can load nothing and lead nowhere: a link is only its words, and a picture is left out. */
const BARRED = ["a", "img"];

export const Markdown = ({ text }: { text: string }) => (
  <div className="markdown">
    <ReactMarkdown disallowedElements={BARRED} unwrapDisallowed>
      {text}
    </ReactMarkdown>
  </div>
);
