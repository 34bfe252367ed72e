export interface Line {
  /** What stands before the first TAB: the kind of line, or the number of the request that it answers. */
  head: string;
  payload: string;
  /** The answer of a long reply, whose payload is then only its beginning; undefined in it when unreadable. */
  parsed?: {
    reply: unknown;
  };
}
/** Cuts a stream of text into lines. Each piece is looked at once, however long the line it belongs to. */
export declare class LineReader {
  #private;
  /** The lines that this piece completes; empty ones are left out. */
  push(piece: string): Line[];
  /** The line being received has grown past every sensible length. */
  get overlong(): boolean;
}
