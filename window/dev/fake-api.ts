import { API_TABLE, type WindowApi } from "../../shared/api.ts";
import { failed, type IpcResult } from "../../shared/result.ts";
import type { ToolAnswer, ToolArgs, ToolName } from "../base/data/tools.ts";

/**
 * The window without its main process, for looking at screens while they are written. Each file in answers/ gives some
 * of the api's functions and tools; none of this is part of the program.
 */
export interface Answers {
  api?: Partial<WindowApi>;
  tools?: ToolAnswers;
}

/** What tools answer; a thrown error is a refusal. */
export type ToolAnswers = {
  [Name in ToolName]?: (args: ToolArgs<Name>) => ToolAnswer<Name> | Promise<ToolAnswer<Name>>;
};

type Listener = (...values: unknown[]) => void;

const page = new URLSearchParams(location.search);
const scenario = new Set((page.get("scenario") ?? "").split(",").filter(Boolean));
const listeners = new Map<string, Set<Listener>>();

/** Whether the page was opened with this word in its scenario. */
export const scene = (word: string): boolean => scenario.has(word);

export const language = page.get("lang") === "en" ? "en" : "id";

/** Sends what the main process would push: `push("onStatus", status)`. */
export function push(name: keyof WindowApi, ...values: unknown[]): void {
  for (const listener of listeners.get(name) ?? []) listener(...values);
}

/** Called by answers.ts, before the window's own script runs. */
export function installApi(all: Answers[]): void {
  const functions: Record<string, unknown> = Object.assign({}, ...all.map((answers) => answers.api));
  const own = { "ui:undo-offers": () => [] };
  const tools: Record<string, (args: object) => unknown> = Object.assign(own, ...all.map((answers) => answers.tools));
  const tool = async (name: string, args: Record<string, unknown> = {}): Promise<IpcResult> => {
    if (!tools[name]) return { ok: false, error: `dev/answers has no tool ${name}` };
    try {
      return { ok: true, data: structuredClone(await tools[name](args)) };
    } catch (error) {
      return failed(error);
    }
  };

  const api: Record<string, unknown> = { lang: language };
  for (const [name, [kind]] of Object.entries(API_TABLE)) {
    if (kind === "push") {
      const known = new Set<Listener>();
      listeners.set(name, known);
      api[name] = (listener: Listener) => {
        known.add(listener);
        return () => known.delete(listener);
      };
    } else {
      api[name] = functions[name] ?? (kind === "message" ? () => {} : () => missing(name));
    }
  }
  Object.assign(globalThis, { zuv: { ...api, tool }, push });
}

function missing(name: string): Promise<never> {
  return Promise.reject(new Error(`dev/answers has no ${name}`));
}
