import { ListReply } from "./list-reply.ts";

/** The longest unfinished line. */
const MAX_LINE_CHARS = 16 * 1024 * 1024;
/** A list is read while it arrives. Years of busy trading make a long one, and asking for it mustn't cut the terminal off. */
const MAX_LIST_CHARS = 4 * MAX_LINE_CHARS;
const LONG_LINE_CHARS = 64 * 1024;

export interface Line {
  /** What stands before the first TAB: the kind of line, or the number of the request that it answers. */
  head: string;
  payload: string;
  /** Set for a long reply, whose `payload` is then only its beginning; `reply` is undefined if it can't be read. */
  parsed?: { reply: unknown };
}

/** Cuts a stream of text into lines. Each piece is looked at once, however long the line it belongs to. */
export class LineReader {
  #text = "";
  #chars = 0;
  #isLong = false;
  #list: ListReply | undefined;

  /** The lines that this piece completes; empty ones are left out. */
  push(piece: string): Line[] {
    const lines: Line[] = [];
    let start = 0;
    for (let end = piece.indexOf("\n"); end !== -1; end = piece.indexOf("\n", start)) {
      this.#hold(piece.slice(start, end));
      const line = this.#take();
      if (line) lines.push(line);
      start = end + 1;
    }
    this.#hold(piece.slice(start));
    return lines;
  }

  /** The line being received has grown past every sensible length. */
  get overlong(): boolean {
    return this.#chars > (this.#list ? MAX_LIST_CHARS : MAX_LINE_CHARS);
  }

  #hold(text: string): void {
    this.#chars += text.length;
    if (this.#list) {
      this.#list.push(text);
      return;
    }
    this.#text += text;
    if (this.#isLong || this.#chars < LONG_LINE_CHARS) return;
    this.#isLong = true;
    this.#list = ListReply.start(this.#text);
  }

  #take(): Line | undefined {
    const text = this.#text.endsWith("\r") ? this.#text.slice(0, -1) : this.#text;
    const parsed = this.#list && { reply: this.#list.end() };
    this.#text = "";
    this.#chars = 0;
    this.#isLong = false;
    this.#list = undefined;
    if (text === "") return undefined;
    const tab = text.indexOf("\t");
    return tab === -1
      ? { head: text, payload: "" }
      : { head: text.slice(0, tab), payload: text.slice(tab + 1), ...(parsed && { parsed }) };
  }
}
