/**
 * A long reply is nearly always one list: deals, candles, symbols. It is parsed while it arrives, a piece at a time, so
 * that the other terminals needn't wait while 15 MB are joined and parsed at once.
 */
export declare class ListReply {
  #private;
  /** Nothing when the line doesn't begin like such a reply. */
  static start(line: string): ListReply | undefined;
  private constructor();
  push(text: string): void;
  /** The whole reply; nothing when it can't be read. */
  end(): unknown;
}
