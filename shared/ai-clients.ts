/** How the program's entry stands in the desktop AI client's configuration file. */
export type ClaudeLinkState = "no-claude" | "broken" | "not-connected" | "connected" | "needs-repair";

/** What a user needs to connect one other AI client by hand. */
export interface AiClientLink {
  id: string;
  name: string;
  command: string | null;
  file: string | null;
  snippet: string;
}

export interface ClaudeLinkView {
  desktop: ClaudeLinkState;
  configFile: string;
  codeCommand: string;
  manualJson: string;
  /** AI clients connected right now. */
  clients: number;
  others: AiClientLink[];
  /** Set after the desktop AI client was disconnected, when one of the clients still connected may be that one. */
  mayBeConnected?: boolean;
}

export interface CliModel {
  /** Passed to the command-line program as its model. */
  value: string;
  name: string;
  resolved: string;
}

/** What the CLI takes as its model. */
export const MODEL_OK = /^[A-Za-z0-9][A-Za-z0-9._[\]-]{0,63}$/;

/** When the CLI can't be asked: names that every version knows. */
export const MODEL_ALIASES: CliModel[] = [
  { value: "haiku", name: "Haiku", resolved: "" },
  { value: "sonnet", name: "Sonnet", resolved: "" },
  { value: "opus", name: "Opus", resolved: "" },
];

export interface CliModelList {
  models: CliModel[];
  /** False for the fallback list. */
  live: boolean;
}

/** The AI command-line programs that the terminal panel can start. */
export const AI_CLIS = ["claude", "codex", "gemini", "qwen"] as const;
export type AiCli = (typeof AI_CLIS)[number];

export const CLI_NAMES: Record<AiCli, string> = { claude: "Claude", codex: "Codex", gemini: "Gemini", qwen: "Qwen" };

/** What became of a request for a session's AI program. "wait": ask again in a moment. "gone": none runs there. */
export type TerminalAsked = "typed" | "wait" | "gone";

/** A terminal session that no tab shows: opened for a scheduled task, or left by a page that was loaded anew. */
export interface WaitingTerminal {
  id: number;
  /** The AI program that works in it; null in a plain shell. */
  agent: AiCli | null;
}
