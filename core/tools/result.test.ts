import type { CallToolResult } from "@modelcontextprotocol/sdk/types.js";
import { describe, expect, it } from "vitest";
import { capRows, errorResult, isoFromUnix, jsonResult, round } from "./result.ts";

describe("tool answers", () => {
  it("are one text that MCP clients take", () => {
    const answers: CallToolResult[] = [
      jsonResult({ a: [1] }),
      jsonResult(undefined),
      errorResult(new Error("no EA")),
      errorResult("plain"),
    ];
    expect(answers).toEqual([
      { content: [{ type: "text", text: '{"a":[1]}' }] },
      { content: [{ type: "text", text: "null" }] },
      { content: [{ type: "text", text: "no EA" }], isError: true },
      { content: [{ type: "text", text: "plain" }], isError: true },
    ]);
  });

  it("keep the newest rows and say what is missing", () => {
    const rows = Array.from({ length: 250 }, (_, i) => i + 1);
    const { rows: kept, cut } = capRows(rows, 200, "ask for fewer days");
    expect([kept[0], kept.at(-1), kept.length]).toEqual([51, 250, 200]);
    expect(cut).toEqual({ truncated: true, total: 250, note: "ask for fewer days" });
    expect(capRows(rows, 250, "")).toEqual({ rows, cut: {} });
    expect(capRows(rows, 0, "").rows).toEqual([]);
  });
});

it.each([
  [1.005, 2, 1.01],
  [-1.005, 2, -1],
  [1.0049999, 2, 1],
  [8.345, 2, 8.35],
  [0.1 + 0.2, 2, 0.3],
  [2.5, 0, 3],
  [-2.5, 0, -2],
  [1.5e-7, 7, 2e-7],
  [1234567890.125, 2, 1234567890.13],
  [-0.001, 2, 0],
])("%d with %d decimals is %d", (value, decimals, rounded) => expect(round(value, decimals)).toBe(rounded));

it.each([
  [1714558830, "2024-05-01T10:20:30Z"],
  [1714558830.5, "2024-05-01T10:20:30.500Z"],
])("%d s is %s", (seconds, text) => expect(isoFromUnix(seconds)).toBe(text));
