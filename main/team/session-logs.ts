/*
 * Reads the transcripts of the team's sessions back as short logs for one case. The file names
 * tell which case and role a transcript belongs to; each file is then read line by line and cut
 * down to what was said, which tools were called and how it ended.
 */
import { createReadStream } from "node:fs";
import { createInterface } from "node:readline";
import type { TeamSessionLog } from "../../shared/desks.ts";
import { readCliLine } from "../seats/cli-lines.ts";
import type { DeskSessions } from "../seats/sessions.ts";

const MAX_LINES = 200;
const MAX_CHARS = 2000;

/** The team's transcripts, oldest first. */
export function transcripts(sessions: DeskSessions) {
  return sessions
    .transcripts()
    .flatMap((name) => {
      // "12-risk-7" gives case 12, role risk, session 7. Names of another form are dropped.
      const [, caseId, role, n] = /^(\d+)-([a-z]+)-(\d+)$/.exec(name) ?? [];
      return role ? { caseId: Number(caseId), role, n: Number(n), file: sessions.transcript(name) } : [];
    })
    .sort((a, b) => a.n - b.n);
}

/** What each session of a case said and called. */
export function sessionLogs(sessions: DeskSessions, caseId: number): Promise<TeamSessionLog[]> {
  const own = transcripts(sessions).filter((one) => one.caseId === caseId);
  return Promise.all(own.map(async ({ role, n, file }) => ({ role, n, ...(await readLog(file)) })));
}

async function readLog(file: string): Promise<Pick<TeamSessionLog, "model" | "lines">> {
  const input = createReadStream(file, "utf8");
  const lines: TeamSessionLog["lines"] = [];
  let model: string | null = null;
  try {
    for await (const text of createInterface({ input })) {
      const line = readCliLine(text);
      // A later system line without a model keeps the one already known.
      if (line.type === "system") model = line.model ?? model;
      lines.push(...shown(line));
      // One line can add several entries and overshoot the limit, hence the slice at the end.
      if (lines.length >= MAX_LINES) break;
    }
  } catch {
    // A transcript that can't be read shows no lines.
  }
  // Leaving the loop early closes the line reader but not the file under it.
  input.destroy();
  return { model, lines: lines.slice(0, MAX_LINES) };
}

function shown(line: ReturnType<typeof readCliLine>): TeamSessionLog["lines"] {
  if (line.type === "result") {
    const { subtype, num_turns: turns, total_cost_usd: cost } = line;
    const parts = [subtype, turns !== undefined && `${turns} turns`, cost !== undefined && `${cost.toFixed(4)} USD`];
    return [{ kind: "end", text: parts.filter(Boolean).join(", ") }];
  }
  if (line.type !== "assistant") return [];
  return line.message.content.flatMap(({ type, text = "", name }): TeamSessionLog["lines"] => {
    if (type === "text" && text.trim()) return [{ kind: "say", text: text.trim().slice(0, MAX_CHARS) }];
    // "mcp__desk__look" is shown as "look".
    return type === "tool_use" && name ? [{ kind: "call", text: name.replace(/^mcp__.+?__/, "") }] : [];
  });
}
