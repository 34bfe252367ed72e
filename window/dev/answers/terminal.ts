/*
 * Plays the terminal calls: opening gives out a number, and whatever is typed, started or asked
 * comes back as terminal data under that number.
 */
import { type Answers, push } from "../fake-api.ts";

/** A shell that only shows what is typed. */

const PROMPT = "\x1b[32m❯\x1b[0m ";
let lastId = 0;
/**
 * The delay lets `termOpen` answer with the id before the first text for it arrives.
 */
const print = (id: number, text: string) => void setTimeout(() => push("onTermData", id, text), 20);

export const api: Answers["api"] = {
  termWaiting: async () => ({ ok: true, data: [] }),
  termOfTask: async () => ({ ok: true, data: null }),
  termAgents: async () => ({ ok: true, data: { claude: true, codex: true, gemini: false, qwen: false } }),
  termOpen: async () => {
    print(++lastId, PROMPT);
    return { ok: true, data: { id: lastId, workspace: "workspace" } };
  },
  // Enter arrives as a carriage return, and each one starts a new line with a prompt.
  termWrite: (id, text) => print(id, text.replaceAll("\r", `\r\n${PROMPT}`)),
  termStart: async (id, agent, request = "") => {
    print(id, `${agent} ${request}\r\n`);
    return { ok: true, data: true };
  },
  termAsk: async (id, request) => {
    print(id, `${request}\r\n`);
    return { ok: true, data: "typed" };
  },
  termClose: async () => {},
};
