import { isUtf8 } from "node:buffer";

/** Older files may hold single bytes of a Windows code page: read as Latin 1, they come back out as they were. */
type IniEncoding = "utf16le" | "utf8" | "latin1";

const UTF16 = Buffer.from([0xff, 0xfe]);

export function decodeIni(bytes: Buffer): { text: string; encoding: IniEncoding } {
  if (bytes.subarray(0, 2).equals(UTF16)) return { text: bytes.toString("utf16le", 2), encoding: "utf16le" };
  if (!isUtf8(bytes)) return { text: bytes.toString("latin1"), encoding: "latin1" };
  return { text: bytes.toString("utf8").replace(/^\uFEFF/, ""), encoding: "utf8" };
}

export function encodeIni(text: string, encoding: IniEncoding): Buffer {
  const bytes = Buffer.from(text, encoding);
  return encoding === "utf16le" ? Buffer.concat([UTF16, bytes]) : bytes;
}

const SECTION = /^\[(.+)\]\s*$/;

/** Keys and values of each section, as they stand; the last of several equal keys counts. */
export function parseIni(text: string): Map<string, Map<string, string>> {
  const sections = new Map<string, Map<string, string>>();
  let keys: Map<string, string> | undefined;
  for (const line of text.split(/\r?\n/)) {
    const section = SECTION.exec(line)?.[1];
    if (section !== undefined) {
      keys = sections.get(section) ?? new Map();
      sections.set(section, keys);
      continue;
    }
    const equals = line.indexOf("=");
    if (equals > 0) keys?.set(line.slice(0, equals), line.slice(equals + 1));
  }
  return sections;
}

/** Changes one value and leaves every other line where it is. */
export function setIniKey(text: string, section: string, key: string, value: string): string {
  const end = text.includes("\r\n") ? "\r\n" : "\n";
  const lines = text.split(/\r?\n/);
  const set = `${key}=${value}`;

  const from = lines.findIndex((line) => line.trim() === `[${section}]`) + 1;
  if (from === 0) {
    while (lines.at(-1) === "") lines.pop();
    return [...lines, `[${section}]`, set, ""].join(end);
  }
  const next = lines.findIndex((line, index) => index >= from && SECTION.test(line.trim()));
  const keys = lines.slice(from, next === -1 ? undefined : next);
  const present = keys.findIndex((line) => line.startsWith(`${key}=`));
  if (present !== -1) lines[from + present] = set;
  else lines.splice(from + keys.findLastIndex((line) => line.trim() !== "") + 1, 0, set);
  return lines.join(end);
}
