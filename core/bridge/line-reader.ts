/** The longest unfinished line, in decoded characters. */
const MAX_LINE_CHARS = 16 * 1024 * 1024;
const BLOCK_CHARS = 512 * 1024;

/**
 * The text of one line. A long one comes in blocks, so that nobody has to join 15 MB at once while other terminals
 * wait for the event loop.
 */
export type Line = [string, ...string[]];

/** Cuts a stream of text into lines. Each piece is searched once, however long the line it belongs to. */
export class LineReader {
  #blocks: string[] = [];
  #blockChars = 0;
  #tail = "";

  /** The lines that this piece completes; empty ones are left out. */
  push(text: string): Line[] {
    const lines: Line[] = [];
    let start = 0;
    for (let end = text.indexOf("\n"); end !== -1; end = text.indexOf("\n", start)) {
      this.#hold(text.slice(start, end));
      const line = this.#take();
      if (line.length > 1 || line[0] !== "") lines.push(line);
      start = end + 1;
    }
    this.#hold(text.slice(start));
    return lines;
  }

  /** The line being received has grown past every sensible length. */
  get overlong(): boolean {
    return this.#blockChars + this.#tail.length > MAX_LINE_CHARS;
  }

  #hold(text: string): void {
    this.#tail += text;
    if (this.#tail.length < BLOCK_CHARS) return;
    this.#blocks.push(this.#tail);
    this.#blockChars += this.#tail.length;
    this.#tail = "";
  }

  #take(): Line {
    const blocks = this.#blocks;
    if (this.#tail !== "" || blocks.length === 0) blocks.push(this.#tail);
    const last = blocks[blocks.length - 1];
    if (last.endsWith("\r")) blocks[blocks.length - 1] = last.slice(0, -1);
    this.#blocks = [];
    this.#blockChars = 0;
    this.#tail = "";
    return blocks as Line;
  }
}
