/** What every tool answers. A picture is one more part beside the text. */
type ToolContent =
  | {
      type: "text";
      text: string;
    }
  | {
      type: "image";
      data: string;
      mimeType: string;
    };
export type ToolResult = {
  content: ToolContent[];
  isError?: true;
};
/** What a tool answers that has a picture to show beside its data. */
export declare class Pictured<Answer> {
  readonly answer: Answer;
  /** The PNG in base64. */
  readonly png: string;
  constructor(answer: Answer, png: string);
}
export declare function jsonResult(value: unknown): ToolResult;
export declare function errorResult(error: unknown): ToolResult;
export declare function resultText({ content }: ToolResult): string;
/** What the answer's text holds as JSON; the text itself when it is none. */
export declare function resultData(result: ToolResult): unknown;
/** Spread into an answer beside its rows: empty when nothing was left out. */
type Cut =
  | {
      truncated: true;
      total: number;
      note: string;
    }
  | Record<never, never>;
/** The newest `limit` rows of a list that runs from oldest to newest, and a word about the rest. */
export declare function capRows<Row>(
  rows: Row[],
  limit: number,
  hint: string,
): {
  rows: Row[];
  cut: Cut;
};
