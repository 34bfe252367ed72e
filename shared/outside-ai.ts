import { oneLine } from "./one-line.ts";

/** An AI's words among the program's own: they can't end the quotes. */
export const quoted = (words: string): string => `“${words.replace(/["\p{Pi}\p{Pf}]/gu, "'")}”`;

/** An outside AI by what it calls itself. That may be "Zuvara", "you" or "MT5": the word before it tells what it is. */
export const outsideAi = (name: string, most?: number): string => `AI ${quoted(oneLine(name, most))}`;
