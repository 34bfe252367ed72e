import { spawn } from "node:child_process";
import { endTree } from "../../desktop/processes.ts";
import { windowsProgram } from "../../desktop/system-program.ts";
import { AI_CLIS, type AiCli } from "../../shared/ai-clients.ts";
import { loginShell } from "../ai-clients/login-shell.ts";

export type Installed = Record<AiCli, boolean>;

const LIMIT_MS = 8000;

export const installedOf = (names: readonly string[]): Installed =>
  Object.fromEntries(AI_CLIS.map((name) => [name, names.includes(name)])) as Installed;

/** Which of the AI programs the user's own shell finds. What a failed search didn't find counts as not there. */
export async function findInstalled(env: Record<string, string>): Promise<Installed> {
  if (process.platform === "win32") {
    const found = await Promise.all(AI_CLIS.map((name) => run(windowsProgram("where.exe"), [name], env)));
    return installedOf(AI_CLIS.filter((_, index) => found[index].code === 0));
  }
  const looks = AI_CLIS.map((name) => `command -v ${name} >/dev/null 2>&1 && echo ${name}`);
  const { output } = await run(loginShell(), ["-ilc", `${looks.join("; ")}; true`], env);
  return installedOf(output.split("\n").map((line) => line.trim()));
}

function run(program: string, args: string[], env: Record<string, string>): Promise<{ code: number; output: string }> {
  return new Promise((resolve) => {
    // In a session of its own, so that an interactive shell doesn't take the terminal that this program runs in.
    const detached = process.platform !== "win32";
    const child = spawn(program, args, { stdio: ["ignore", "pipe", "ignore"], windowsHide: true, detached, env });
    let output = "";
    const done = (code: number | null) => {
      clearTimeout(timer);
      child.stdout.destroy();
      resolve({ code: code ?? -1, output });
    };
    // What the start files leave running may keep the output open for good.
    const timer = setTimeout(() => {
      void endTree(child);
      done(null);
    }, LIMIT_MS);
    child.stdout.setEncoding("utf8").on("data", (chunk: string) => (output += chunk));
    child.on("error", () => done(null)).on("close", done);
  });
}
