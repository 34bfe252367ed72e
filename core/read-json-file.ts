import { readFileSync } from "node:fs";
import { onceFree } from "./replace-file.ts";

/**
 * The value in a JSON file that a person may have edited. On Windows, editors put a byte order mark before the first
 * character, and PowerShell writes UTF-16.
 */
export function readJsonFile(path: string): unknown {
  const bytes = onceFree(path, () => readFileSync(path));
  const encoding = bytes[0] === 0xff && bytes[1] === 0xfe ? "utf-16le" : "utf-8";
  // The decoder leaves the mark out.
  return JSON.parse(new TextDecoder(encoding).decode(bytes));
}
