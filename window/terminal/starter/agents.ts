import { z } from "zod";
import { AI_CLIS, type AiCli } from "../../../shared/ai-clients.ts";
import { type Phrase, t } from "../../../shared/i18n/t.ts";
import { stored } from "../../base/state/stored.ts";

interface AiCliAgent {
  /** For the tab and the buttons. */
  name: string;
  full: string;
  maker: string;
  /** The command that installs it. */
  install: string;
  /** What the user signs in with. */
  login: Phrase;
}

/** By the command that starts each. */
export const aiCliAgents: Record<AiCli, AiCliAgent> = {
  claude: {
    name: "Claude",
    full: "Claude Code",
    maker: "Anthropic",
    install: "npm install -g @anthropic-ai/claude-code",
    login: "akun Claude (Pro, Max, atau API key)",
  },
  codex: {
    name: "Codex",
    full: "Codex CLI",
    maker: "OpenAI",
    install: "npm install -g @openai/codex",
    login: "akun ChatGPT atau API key OpenAI",
  },
  gemini: {
    name: "Gemini",
    full: "Gemini CLI",
    maker: "Google",
    install: "npm install -g @google/gemini-cli",
    login: "akun Google atau API key Gemini",
  },
  qwen: {
    name: "Qwen",
    full: "Qwen Code",
    maker: "Alibaba",
    install: "npm install -g @qwen-code/qwen-code",
    login: "akun Qwen atau API key Model Studio",
  },
};

export const chosenAgent = stored("zuv.term.ai", z.enum(AI_CLIS), "claude");

/** By the AI program that runs in it, or by its place. */
export const tabName = (agent: AiCli | null, place: number): string =>
  agent ? aiCliAgents[agent].name : t("Terminal {n}", { n: place + 1 });
