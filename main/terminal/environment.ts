/** What AI programs tell the processes that they start; an AI program in our terminal is nobody's child. */
const SESSION_ENV: ReadonlySet<string> = new Set([
  "CLAUDECODE",
  "CLAUDE_PID",
  "CLAUDE_EFFORT",
  "CLAUDE_CODE_ENTRYPOINT",
  "CLAUDE_CODE_EXECPATH",
  "CLAUDE_CODE_SESSION_ID",
  "CLAUDE_CODE_SESSION_ATTENDED",
  "CLAUDE_CODE_CHILD_SESSION",
  "CLAUDE_CODE_CHILD_NOTES_DIR",
  "CLAUDE_CODE_MESSAGING_SOCKET",
  "CLAUDE_CODE_MESSAGING_TOKEN",
  "CLAUDE_CODE_SSE_PORT",
  "CODEX_SANDBOX",
  "CODEX_SANDBOX_NETWORK_DISABLED",
  "CODEX_THREAD_ID",
  "GEMINI_CLI",
  "QWEN_CODE",
]);

/** This program's own variables, and those of npm, which starts it: with npm's, version managers refuse to work. */
const OURS = /^(ZUV_|npm_)/;

/** The environment of the user's shell. No key of ours is in it: every program that runs there could read it. */
export function shellEnvironment(
  workspace: string,
  env: NodeJS.ProcessEnv = process.env,
  platform: NodeJS.Platform = process.platform,
): Record<string, string> {
  const kept = Object.entries(env).filter(
    (entry): entry is [string, string] => entry[1] !== undefined && !SESSION_ENV.has(entry[0]) && !OURS.test(entry[0]),
  );
  const spoken = env.LC_ALL || env.LC_CTYPE || env.LANG;
  return {
    ...Object.fromEntries(kept),
    ...(platform !== "win32" && !spoken && { LANG: "en_US.UTF-8" }),
    TERM: "xterm-256color",
    COLORTERM: "truecolor",
    ZUV_WORKSPACE: workspace,
    // An AI program may also know this one from its user's own settings: it is the terminal's AI all the same.
    ZUV_MCP_SOURCE: "terminal",
  };
}
