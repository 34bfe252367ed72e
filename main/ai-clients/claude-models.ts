import { mkdirSync } from "node:fs";
import { z } from "zod";
import { readJson } from "../../core/store/json.ts";
import { endTree } from "../../desktop/processes.ts";
import { type CliModel, type CliModelList, MODEL_ALIASES, MODEL_OK } from "../../shared/ai-clients.ts";
import { priceFor } from "../providers/prices.ts";
import { type CliLaunch, defaultLaunch } from "./claude-cli.ts";

const KEEP_MS = 10 * 60_000;
const LIMIT_MS = 20_000;
/** Longer output without an end of line is no answer. */
const MAX_LINE = 4_000_000;

/** Asks without a request to a model: it costs nothing. No server of the user's own is started for it. */
const ARGS = [
  "-p",
  "--input-format",
  "stream-json",
  "--output-format",
  "stream-json",
  "--verbose",
  "--no-session-persistence",
  "--strict-mcp-config",
];
const QUESTION = { type: "control_request", request_id: "zuv-models", request: { subtype: "initialize" } };

const text = z.string().catch("");
const answerSchema = z.object({
  type: z.literal("control_response"),
  response: z.object({
    response: z.object({
      models: z.array(z.object({ value: text, displayName: text, resolvedModel: text }).catch(noModel)),
    }),
  }),
});
function noModel() {
  return { value: "", displayName: "", resolvedModel: "" };
}

/** The models that a line of the CLI's output tells of; none in most lines. */
export function readModels(line: string): CliModel[] | undefined {
  const data = readJson(answerSchema.optional(), line, undefined);
  if (!data) return undefined;
  const models = new Map<string, CliModel>();
  for (const { value, displayName, resolvedModel: resolved } of data.response.response.models) {
    if (!MODEL_OK.test(value) || value === "default" || models.has(value)) continue;
    models.set(value, { value, name: displayName.trim().slice(0, 60) || value, resolved });
  }
  return models.size > 0 ? [...models.values()] : undefined;
}

export function cheapestFirst(models: readonly CliModel[]): CliModel[] {
  const cost = ({ value, resolved }: CliModel) => {
    const { price } = priceFor(resolved || `claude-${value}`);
    return price.output * 1000 + price.input;
  };
  const isFullName = ({ value }: CliModel) => Number(value.startsWith("claude-"));
  return [...models].sort((a, b) => cost(a) - cost(b) || isFullName(a) - isFullName(b));
}

/** With a service of the user's own, the CLI's family names stand for its two models. */
export function serviceModels({ model, fastModel }: { model: string; fastModel: string }): CliModelList {
  const named = (value: string, name: string): CliModel => ({ value, name, resolved: name });
  const models = [named("haiku", fastModel), named("sonnet", model)];
  return { models: model === fastModel ? models.slice(0, 1) : models, live: true };
}

interface ClaudeModelsOptions {
  /** The folder in which the CLI runs. */
  cwd: string;
  launch?: CliLaunch;
  timeoutMs?: number;
  now?: () => number;
}

/** The models that the user's Claude Code offers, asked for at most once in ten minutes. */
export class ClaudeModels {
  readonly #options: Required<ClaudeModelsOptions>;
  #kept: { models: CliModel[]; at: number } | undefined;
  #question: Promise<CliModelList> | undefined;

  constructor(options: ClaudeModelsOptions) {
    this.#options = { launch: defaultLaunch, timeoutMs: LIMIT_MS, now: Date.now, ...options };
  }

  /** Never fails: without an answer it is a short list of names that always work. */
  async list(refresh = false): Promise<CliModelList> {
    const { now } = this.#options;
    if (!refresh && this.#kept && now() - this.#kept.at < KEEP_MS) return { models: this.#kept.models, live: true };
    this.#question ??= this.#ask().finally(() => {
      this.#question = undefined;
    });
    return this.#question;
  }

  async #ask(): Promise<CliModelList> {
    const read = await ask(this.#options).catch(() => undefined);
    const models = cheapestFirst(read ?? MODEL_ALIASES);
    if (read) this.#kept = { models, at: this.#options.now() };
    return { models, live: read !== undefined };
  }
}

async function ask({ launch, cwd, timeoutMs }: Required<ClaudeModelsOptions>): Promise<CliModel[] | undefined> {
  mkdirSync(cwd, { recursive: true });
  const child = launch({ cwd, env: {}, args: ARGS });
  // If the program is missing or ends early, the end of its output tells it.
  child.on("error", () => {});
  child.stdin.on("error", () => {});
  child.stderr.resume();
  const timer = setTimeout(() => child.stdout.destroy(), timeoutMs);
  try {
    child.stdin.write(`${JSON.stringify(QUESTION)}\n`);
    let unread = "";
    for await (const chunk of child.stdout.setEncoding("utf8")) {
      const lines = (unread + chunk).split("\n");
      unread = lines.pop()!;
      if (unread.length > MAX_LINE) unread = "";
      for (const line of lines) {
        const models = readModels(line);
        if (models) return models;
      }
    }
    return undefined;
  } finally {
    clearTimeout(timer);
    // An interactive shell that is still reading its start files ignores any gentler signal.
    await endTree(child);
    child.stdin.end();
  }
}
