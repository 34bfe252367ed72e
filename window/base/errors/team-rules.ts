import { type ErrorRule, says } from "./rule.ts";

/** The endings that the team's tools write in English. */
export const teamRules: readonly ErrorRule[] = [
  [/^Cancelled by the user\.$/, says("Dibatalkan oleh Anda.")],
  [/^Cancelled by the AI \((.+)\)\.$/, (_, source) => `Dibatalkan oleh AI (${source}).`],
];
