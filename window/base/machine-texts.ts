import { type Phrase, t, tText } from "../../shared/i18n/t.ts";
import { fieldName } from "./field-names.ts";

/* What a schema or the operating system says is written for programmers, so readers of English get other words too. */

const NO_RIGHT = "tidak ada izin untuk berkas atau folder itu";
const FILE_FAULTS: Record<string, Phrase | undefined> = {
  EACCES: NO_RIGHT,
  EPERM: NO_RIGHT,
  EROFS: "disk hanya bisa dibaca",
  ENOSPC: "disk penuh",
  EDQUOT: "disk penuh",
  EBUSY: "berkas sedang dipakai program lain",
  ENOENT: "berkas atau folder itu tidak ada",
  ENOTDIR: "berkas atau folder itu tidak ada",
  EISDIR: "yang ada di sana folder, bukan berkas",
};

/** Of a rename the second path is named: the first is only the draft that was to take its place. */
function fileFault(text: string): string | undefined {
  // The database's own words.
  if (text === "database or disk is full") return t("Gagal mengakses berkas: {reason}.", { reason: t("disk penuh") });
  const [, code = "", from, to] = /^(E[A-Z]+): [^,]+, \w+(?: '(.*?)'(?: -> '(.*)')?)?$/.exec(text) ?? [];
  const phrase = FILE_FAULTS[code];
  if (!phrase) return undefined;
  const path = to ?? from;
  return t("Gagal mengakses berkas: {reason}.", { reason: path ? `${t(phrase)} (${path})` : t(phrase) });
}

const VALUE_FAULTS: readonly [RegExp, Phrase][] = [
  [/^Too big: expected string to have <=(?<n>\d+)/, "{field}: paling banyak {n} karakter."],
  [/^Too small: expected \w+ to have >=1 /, "{field}: harus diisi."],
  [/^Too small: expected string to have >=(?<n>\d+)/, "{field}: paling sedikit {n} karakter."],
  [/^Too big: expected array to have <=(?<n>\d+)/, "{field}: paling banyak {n} isian."],
  [/^Too big: expected \w+ to be <=(?<n>\S+)/, "{field}: paling besar {n}."],
  [/^Too big: expected \w+ to be <(?<n>\S+)/, "{field}: harus kurang dari {n}."],
  [/^Too small: expected \w+ to be >=(?<n>\S+)/, "{field}: paling kecil {n}."],
  [/^Too small: expected \w+ to be >(?<n>\S+)/, "{field}: harus lebih dari {n}."],
  [/^Invalid input: .*received undefined$/, "{field}: harus diisi."],
  [/^Invalid input: expected int\b/, "{field}: harus bilangan bulat."],
  [/^Invalid input: expected number\b/, "{field}: harus berupa angka."],
  [/^(?:Too big|Too small|Invalid (?:input|option|string))(?::|$)/, "{field}: nilainya tidak bisa dipakai."],
];

function labelOf(field: string): string {
  const name = fieldName(field);
  return name ? tText(name) : field;
}

function valueFault(field: string, message: string): string | undefined {
  const name = labelOf(field);
  for (const [pattern, phrase] of VALUE_FAULTS) {
    const match = pattern.exec(message);
    if (match) return t(phrase, { ...match.groups, field: name });
  }
  return undefined;
}

/** A tool's refusal: a line "message at field" for each value. A message that a schema words itself stays as it is. */
function toolRefusal(text: string): string | undefined {
  const lines = /^(?:MCP error -32602: )?Input validation error: Invalid arguments for tool \w+: (.*)$/s.exec(
    text,
  )?.[1];
  return lines
    ?.replace(/^Unrecognized keys?: (.*?)(?: at \S+)?$/gm, (_, names) => t("Isian tidak dikenal: {names}.", { names }))
    .replace(/^(.*) at (\S+)$/gm, (_, message, field) => valueFault(field, message) ?? `${labelOf(field)}: ${message}`);
}

/** A refusal of settings: "field: message", joined with "; ". */
function settingsRefusal(text: string): string | undefined {
  const faults = text.split("; ").map((issue) => {
    const [, field, message] = /^([\w.]+): (.*)$/.exec(issue) ?? [];
    return field && valueFault(field, message);
  });
  return faults.every(Boolean) ? faults.join("\n") : undefined;
}

/** In the reader's language; nothing for a text that is neither a schema's nor the system's. */
export const machineText = (text: string): string | undefined =>
  fileFault(text) ?? toolRefusal(text) ?? settingsRefusal(text);
