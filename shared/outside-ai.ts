import { oneLine } from "./one-line.ts";

/** Somebody else's words for between quotes, which they can't end. */
export const quotable = (words: string): string => words.replace(/["\p{Pi}\p{Pf}]/gu, "'");

/** An AI's words among the program's own. */
export const quoted = (words: string): string => `“${quotable(words)}”`;

/** An outside AI by what it calls itself. That may be "Zuvara", "you" or "MT5": the word before it tells what it is. */
export const outsideAi = (name: string, most?: number): string => `AI ${quoted(oneLine(name, most))}`;

/** The same from a record's writer, such as "mcp:Claude"; nothing for anybody else. */
export const outsideAiOf = (writer: string): string | undefined =>
  writer.startsWith("mcp:") ? outsideAi(writer.slice("mcp:".length)) : undefined;
