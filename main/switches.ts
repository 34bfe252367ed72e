import { isPackaged } from "../desktop/application.ts";
import type { Language } from "../shared/settings.ts";

const oneOf = <T extends string>(value: string | undefined, ...choices: T[]): T | undefined =>
  choices.find((choice) => choice === value);

function slowLoad(value: string | undefined): { conv: number; ms: number } | undefined {
  const [conv, ms] = (value ?? "").split(":").map(Number);
  return conv && ms ? { conv, ms } : undefined;
}

function slowToolOf(value: string | undefined): { tool: string; ms: number; text: string } | undefined {
  const [, tool, ms, text] = /^(\w+):(\d+):(.+)$/s.exec(value ?? "") ?? [];
  return tool ? { tool, ms: Number(ms), text } : undefined;
}

/** Environment variables that steer the program in development. An installed program heeds the smoke run alone. */
export function readSwitches(env: NodeJS.ProcessEnv = process.env, packaged = isPackaged()) {
  const own = (name: string) => (packaged ? undefined : env[name] || undefined);
  const smoke = env.ZUV_SMOKE === "1";
  const capture = own("ZUV_CAPTURE");
  const uiScript = own("ZUV_UI_SCRIPT");
  const scripted = smoke || capture !== undefined || uiScript !== undefined;
  return {
    packaged,
    /** The window stays unseen, and the account is logged when an expert connects. */
    smoke,
    /** The file for a picture of the window. */
    capture,
    captureDelay: Number(own("ZUV_CAPTURE_DELAY")) || 12_000,
    /** Nobody sees the window of this run. */
    hidden: smoke || (capture !== undefined && own("ZUV_CAPTURE_SHOW") !== "1"),
    /** A script that is run in the window. */
    uiScript,
    /** A tool that takes its time when its arguments hold a text, as "tool:ms:text". */
    slowTool: slowToolOf(own("ZUV_SLOW_TOOL")),
    /** The script may write into the log of the AIs' work. */
    activityTest: own("ZUV_ACTIVITY_TEST") === "1",
    /** Takes the pictures of the script. */
    framesDir: own("ZUV_FRAMES_DIR"),
    frameWidth: Number(own("ZUV_FRAME_WIDTH")) || 1280,
    /** Nobody is there to be asked. */
    scripted,
    lang: oneOf<Language>(own("ZUV_LANG"), "en", "id") ?? (scripted && !packaged ? "id" : undefined),
    theme: oneOf(own("ZUV_THEME"), "light", "dark"),
    route: own("ZUV_ROUTE"),
    /** Takes pictures without asking where to save them. */
    snapDir: own("ZUV_SNAP_DIR"),
    taskMs: own("ZUV_TASK_MS"),
    /** A script that steers the window never touches the developer's own MT5. */
    mt5Rehearsal: uiScript === undefined ? undefined : { configFile: own("ZUV_MT5_CONFIG") },
    termWorkspace: own("ZUV_TERM_WORKSPACE"),
    /** AI programs that count as installed, with commas between them. */
    termAgents: own("ZUV_TERM_AGENTS"),
    termShell: own("ZUV_TERM_SHELL"),
    /** Scripts that run in place of the desks' AI program. */
    deskCli: { team: own("ZUV_TEAM_CLI"), watch: own("ZUV_WATCH_CLI") },
    fakeCrypt: own("ZUV_FAKE_CRYPT") === "1",
    telegram: own("ZUV_TELEGRAM_ON") === "1",
    telegramApi: own("ZUV_TELEGRAM_BASE_URL"),
    analysesApi: own("ZUV_ANALYSIS_API"),
    /** Names every account to the service of shared analyses. */
    analysesToken: own("ZUV_ANALYSIS_TOKEN"),
    anthropicApi: own("ZUV_ANTHROPIC_BASE_URL"),
    /** A conversation that takes its time to load, as "id:ms". */
    chatSlowLoad: slowLoad(own("ZUV_CHAT_SLOW_LOAD")),
  };
}

export type Switches = ReturnType<typeof readSwitches>;
