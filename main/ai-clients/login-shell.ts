import { userInfo } from "node:os";

/** The user's own shell, whose start files say where their programs are. Not for Windows. */
export function loginShell(env: NodeJS.ProcessEnv = process.env): string {
  return env.SHELL || userInfo().shell || "/bin/zsh";
}
