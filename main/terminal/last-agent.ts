import { readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { AI_CLIS, type AiCli } from "../../shared/ai-clients.ts";

const fileIn = (userData: string) => join(userData, "terminal-agent");

/** The AI program that was started last in the terminal, also in an earlier run. */
export function lastAgent(userData: string): AiCli | undefined {
  try {
    const name = readFileSync(fileIn(userData), "utf8").trim();
    return AI_CLIS.find((agent) => agent === name);
  } catch {
    return undefined;
  }
}

export const keepLastAgent = (userData: string, agent: AiCli): void => writeFileSync(fileIn(userData), agent);
