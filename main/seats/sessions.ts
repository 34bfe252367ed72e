import { mkdirSync, readdirSync, rmSync, statSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { errorText } from "../../shared/error-text.ts";
import type { CliLaunch } from "../ai-clients/claude-cli.ts";
import type { ShimCommand } from "../ai-clients/shim-command.ts";
import type { SeatGrant } from "../mcp/client-session.ts";
import type { ProviderInUse } from "../providers/provider.ts";
import { providerArg, providerEnv } from "../providers/session-env.ts";
import { cliArgs, cliSettings, mcpConfig } from "./command-line.ts";
import { DeskSession, OWNER_ONLY, type SessionEnd } from "./session.ts";
import type { StartQueue } from "./start-queue.ts";
import type { SeatTokens } from "./tokens.ts";

interface DeskSessionsOptions {
  /** The desk's own folder. */
  dir: string;
  tokens: SeatTokens;
  shim: ShimCommand;
  launch: CliLaunch;
  starts?: StartQueue;
  /** The service that the user put in Claude's place. */
  provider?: () => ProviderInUse | undefined;
  now?: () => number;
  log: (...words: string[]) => void;
}

interface SessionOrder {
  /** Names its files; no two sessions that run together have the same. */
  name: string;
  /** Names its transcript, if that has a name of its own. */
  transcript?: string;
  seat: SeatGrant;
  model: string;
  systemPrompt: string;
  brief: string;
  minutes: number;
  /** Once, and never before `open` has answered. */
  onEnd: (end: SessionEnd, session: DeskSession) => void;
}

/** The AI sessions of one desk, and their files. What a session is for, and what its end means, is the desk's. */
export class DeskSessions {
  readonly #options: DeskSessionsOptions;
  readonly #open = new Map<DeskSession, Promise<void>>();

  constructor(options: DeskSessionsOptions) {
    this.#options = options;
  }

  get running(): number {
    return this.#open.size;
  }

  /** Makes the folders, and removes the seats that an earlier run left in them. */
  prepare(): void {
    rmSync(this.#path("run"), { recursive: true, force: true });
    for (const folder of ["run", "room", "sessions"]) mkdirSync(this.#path(folder), { recursive: true });
  }

  /** Never throws: a session that can't be started ends at once. */
  open({ name, transcript = name, seat, model, systemPrompt, brief, minutes, onEnd }: SessionOrder): DeskSession {
    const { tokens, shim, launch, starts, provider, now = Date.now, log } = this.#options;
    let token = "";
    const mcpFile = this.#path("run", `${name}.mcp.json`);
    const settingsFile = this.#path("run", `${name}.settings.json`);
    const session = new DeskSession({
      launch: () => {
        token = tokens.mint(seat, minutes + 1);
        writeSecret(mcpFile, mcpConfig(shim, token));
        writeSecret(settingsFile, cliSettings(seat.tools));
        const service = provider?.();
        const args = cliArgs({ model: service ? providerArg(model) : model, mcpFile, settingsFile, systemPrompt });
        const env = service ? providerEnv(service) : {};
        return { child: launch({ args, env, cwd: this.#path("room") }), service };
      },
      starts,
      brief,
      transcript: this.transcript(transcript),
      minutes,
      now,
      unseat: () => tokens.revoke(token),
    });
    const told = session.done.then((end) => {
      this.#open.delete(session);
      this.#remove(mcpFile, settingsFile);
      onEnd(end, session);
    });
    this.#open.set(
      session,
      told.catch((error) => log(`the end of session ${name} failed:`, errorText(error))),
    );
    return session;
  }

  /** Ends every session by force, and answers when the desk has heard of each. */
  async stop(why: string): Promise<void> {
    await Promise.all([...this.#open].flatMap(([session, told]) => [session.killNow(why), told]));
  }

  transcript(name: string): string {
    return this.#path("sessions", `${name}.jsonl`);
  }

  /** The names of all transcripts. */
  transcripts(): string[] {
    try {
      return readdirSync(this.#path("sessions")).flatMap((file) => /^(.+)\.jsonl$/.exec(file)?.[1] ?? []);
    } catch {
      // No session has run yet.
      return [];
    }
  }

  /** Removes the transcripts that are older than so many days, and all but so many of the newest. */
  prune({ days = Infinity, keep = Infinity }: { days?: number; keep?: number }): void {
    const oldest = Date.now() - days * 86_400_000;
    const stale = this.transcripts()
      .map((name) => this.transcript(name))
      .map((file) => ({ file, at: statSync(file, { throwIfNoEntry: false })?.mtimeMs ?? 0 }))
      .sort((a, b) => b.at - a.at)
      .filter(({ at }, rank) => rank >= keep || at < oldest);
    this.#remove(...stale.map(({ file }) => file));
  }

  #path(...parts: string[]): string {
    return join(this.#options.dir, ...parts);
  }

  #remove(...files: string[]): void {
    for (const file of files) {
      try {
        rmSync(file, { force: true });
      } catch (error) {
        this.#options.log("a session's file stays:", errorText(error));
      }
    }
  }
}

function writeSecret(file: string, value: object): void {
  writeFileSync(file, `${JSON.stringify(value)}\n`, { mode: OWNER_ONLY });
}
