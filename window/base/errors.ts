import { getLang } from "../../shared/i18n/t.ts";
import { guardRules } from "./errors/guard-rules.ts";
import { machineText } from "./errors/machine-texts.ts";
import type { ErrorRule } from "./errors/rule.ts";
import { teamRules } from "./errors/team-rules.ts";
import { terminalRules } from "./errors/terminal-rules.ts";
import { watchRules } from "./errors/watch-rules.ts";

/*
 * What the main process refuses or fails at reaches the window in English, as the AI clients read it. A reader of
 * Indonesian gets it in Indonesian here. The patterns are tied word for word to the messages of the core and of the
 * expert: a message that changes there has to change here.
 */

/** Messages that hold others. */
const framingRules: readonly ErrorRule[] = [
  [/^order (\d+) of the grid: (.*)$/, (_, n, reasons) => `Order ke-${n} grid: ${reasonList(reasons)}`],
  [
    /^(order|position|positions) ([\d, ]+): (.*)$/,
    (_, what, tickets, reasons) =>
      `${what === "order" ? "Order" : "Posisi"} #${tickets.replaceAll(", ", ", #")}: ${reasonList(reasons)}`,
  ],
  [
    /^(\d+) left out by the risk limits: (.*?)( \| …)?$/,
    (_, n, lines, more = "") =>
      `${n} dilewati karena batas risiko: ${lines.split(" | ").map(humaniseErrorLine).join(" | ")}${more}`,
  ],
  [
    /^the profit target was not set: (.*)$/,
    (_, reason) => `Target total tidak terpasang: ${humaniseErrorLine(reason)}`,
  ],
];

/** The system's opener of files and addresses. */
const openerRules: readonly ErrorRule[] = [
  [/^The system could not open (.*)$/, (_, target) => `Sistem tidak bisa membuka ${target}`],
  [/^The system could not show (.*)$/, (_, path) => `Sistem tidak bisa menampilkan ${path}`],
  [/^((?:[A-Za-z]:)?[\\/].*) does not exist$/, (_, path) => `${path} tidak ada`],
];

/** The first that matches the whole line is taken. */
const errorTextRules: readonly ErrorRule[] = [
  ...guardRules,
  ...framingRules,
  ...terminalRules,
  ...teamRules,
  ...watchRules,
  ...openerRules,
];

function ruleText(line: string): string | undefined {
  for (const [pattern, text] of errorTextRules) {
    const match = pattern.exec(line);
    if (match) return text(...(match as unknown as [string, ...string[]]));
  }
  return undefined;
}

/** Reasons that were joined with "; ". Some hold that sign themselves, so each takes as many pieces as it needs. */
function reasonList(text: string): string {
  const pieces = text.split("; ");
  const reasons: string[] = [];
  while (pieces.length > 0) {
    const end = pieces.findIndex((_, last) => ruleText(pieces.slice(0, last + 1).join("; ")) !== undefined);
    reasons.push(humaniseErrorLine(pieces.splice(0, end + 1 || 1).join("; ")));
  }
  return reasons.join("; ");
}

/** One message for the reader, or as it came when no rule knows it. */
export function humaniseErrorLine(line: string): string {
  const trimmed = line.trim();
  return ruleText(trimmed) ?? trimmed;
}

const REASONS = "Not allowed:\n- ";

/** An error text of the main process for the reader of the window's language. */
export function humaniseError(text: string | null | undefined): string {
  if (!text) return "";
  const trimmed = text.trim();
  const reworded = machineText(trimmed);
  if (reworded) return reworded;
  if (getLang() === "en") return text;
  if (!trimmed.startsWith(REASONS)) return humaniseErrorLine(trimmed);
  const reasons = trimmed.slice(REASONS.length).split("\n- ");
  return ["Tidak bisa diproses:", ...reasons.map((reason) => `• ${humaniseErrorLine(reason)}`)].join("\n");
}
