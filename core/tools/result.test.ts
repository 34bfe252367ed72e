/*
 * Pins the exact shape of tool answers and of shortened row lists, since clients and models read
 * both as they stand.
 */
import type { CallToolResult } from "@modelcontextprotocol/sdk/types.js";
import { describe, expect, it } from "vitest";
import { capRows, errorResult, jsonResult, Pictured } from "./result.ts";

describe("tool answers", () => {
  it("are one text that MCP clients take", () => {
    // The annotation is a check of its own: the type checker fails here if ToolResult stops
    // fitting the SDK's type. Running the test alone wouldn't show that.
    const answers: CallToolResult[] = [
      jsonResult({ a: [1] }),
      jsonResult(undefined),
      jsonResult(new Pictured({ width: 1 }, "AAAA")),
      errorResult(new Error("no EA")),
      errorResult("plain"),
    ];
    expect(answers).toEqual([
      { content: [{ type: "text", text: '{"a":[1]}' }] },
      { content: [{ type: "text", text: "null" }] },
      {
        content: [
          { type: "text", text: '{\n  "width": 1\n}' },
          { type: "image", data: "AAAA", mimeType: "image/png" },
        ],
      },
      { content: [{ type: "text", text: "no EA" }], isError: true },
      { content: [{ type: "text", text: "plain" }], isError: true },
    ]);
  });

  it("keep the newest rows and say what is missing", () => {
    const rows = Array.from({ length: 250 }, (_, i) => i + 1);
    // 250 - 200 = 50 rows are dropped from the front, so the first one kept is 51.
    const { rows: kept, cut } = capRows(rows, 200, "ask for fewer days");
    expect([kept[0], kept.at(-1), kept.length]).toEqual([51, 250, 200]);
    expect(cut).toEqual({ truncated: true, total: 250, note: "ask for fewer days" });
    expect(capRows(rows, 250, "")).toEqual({ rows, cut: {} });
    // Guards the slice from `rows.length - limit`: a plain slice(-limit) would be slice(0) here
    // and return all 250.
    expect(capRows(rows, 0, "").rows).toEqual([]);
  });
});
