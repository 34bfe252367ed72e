import { execFileSync, spawn } from "node:child_process";
import { existsSync, mkdirSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { build } from "./build.mjs";
import { runChild } from "./child.mjs";

/** Away from the port that a real terminal's expert looks for. */
const DEMO_PORT = 9190;
/** The first of the simulated terminals. */
const DEMO_ACCOUNT = "Zuvara-Demo:50012345";

/** The exit code with which the program asks to be started again. */
const RESTART_CODE = 75;

/** Ends with the program's own exit code; a signal to this process ends the program, and nothing stays behind. */
async function runProgram(args, env) {
  // The program quits by itself when this channel closes, also when this process is killed outright.
  const options = { stdio: ["inherit", "inherit", "inherit", "ipc"], env: { ...process.env, ...env } };
  let code;
  do code = await runChild(process.execPath, args, options);
  while (code === RESTART_CODE);
  return code;
}

const program = () => ["--enable-source-maps", "dist/main.js", ...process.argv.slice(3)];

export async function start() {
  await build();
  return runProgram(program(), {});
}

/** The program with a simulated terminal and a data folder of its own: no MT5 and no money needed. */
export async function demo() {
  await build();
  const dataDir = process.env.ZUV_USER_DATA_DIR ?? join(process.cwd(), ".demo");
  const settings = join(dataDir, "settings.json");
  mkdirSync(dataDir, { recursive: true });
  // The first steps lead to a connected MT5, and the demo brings its own.
  const first = { bridgePort: DEMO_PORT, onboardingDone: true };
  if (!existsSync(settings)) writeFileSync(settings, `${JSON.stringify(first, null, 2)}\n`);
  const store = join(dataDir, "data", "store.sqlite");
  if (!existsSync(store)) execFileSync(process.execPath, ["dist/demo-notes.js", store, DEMO_ACCOUNT]);

  const terminal = spawn(process.execPath, ["dist/sim.js", "--port", String(DEMO_PORT)], {
    stdio: ["ignore", "inherit", "inherit", "ipc"],
  });
  try {
    return await runProgram(program(), { ZUV_USER_DATA_DIR: dataDir });
  } finally {
    terminal.kill();
  }
}
