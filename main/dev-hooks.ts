/*
 * Carries out the development switches: a smoke report, a script run in the page, and a picture of
 * the window. The report and the script wait for the bridge to connect, while a picture without a
 * script waits for the shell to be ready. With both a script and a picture, the picture comes
 * after the script. Failures go to the log and do not reach the caller.
 */
import { once } from "node:events";
import { readFile, writeFile } from "node:fs/promises";
import type { Window } from "../desktop/window.ts";
import type { Shell } from "./shell.ts";
import { accountSummary } from "./status.ts";

/**
 * Bounds the runs of a script that loads the page anew each time.
 */
const PASSES = 4;
const SETTLE_MS = 2500;

const wait = (ms: number) => new Promise((resolve) => setTimeout(resolve, ms));

/** Starts what the development switches ask for. */
export function followSwitches(shell: Shell): void {
  const { smoke, capture, captureDelay, uiScript } = shell.switches;
  const bridge = shell.services.runtime?.bridge;
  // The report is repeated at each connection, whereas the script below starts at the first one
  // only.
  if (smoke) bridge?.on("connected", () => void setTimeout(() => smokeReport(shell), 500));
  if (uiScript) {
    const run = async () => {
      // runUiScript catches its own errors, so the picture is taken after a failed script too.
      await runUiScript(shell, uiScript);
      if (capture) await takePicture(shell, capture);
    };
    bridge?.once("connected", () => void setTimeout(run, SETTLE_MS));
  } else if (capture) shell.once("ready", () => void setTimeout(() => takePicture(shell, capture), captureDelay));
}

async function smokeReport({ services, log }: Shell): Promise<void> {
  const answer = await accountSummary(services.runtime!).then(
    (data) => ({ ok: true, data }),
    ({ message: error }: Error) => ({ ok: false, error }),
  );
  log("smoke account:", JSON.stringify(answer));
}

async function takePicture({ window, log }: Shell, file: string): Promise<void> {
  const open = window.current;
  if (!open) return;
  await wait(400);
  try {
    // A first failure gets one more try after 1.2 seconds. A second one ends in the log.
    const { data } = await open.picture().catch(async () => {
      await wait(1200);
      return open.picture();
    });
    await writeFile(file, data);
    log("captured", file);
  } catch (error) {
    log("not captured:", (error as Error).message);
  }
}

const RELOADED = Symbol("reloaded");

/** A script may load the page anew, and then runs once more in it. */
async function runUiScript({ window, log }: Shell, file: string): Promise<void> {
  try {
    const script = await readFile(file, "utf8");
    // Wait until the page has loaded for the first time, which would otherwise pass for a reload.
    if (window.current?.loading) await once(window.current, "loaded");
    for (let pass = 0; pass < PASSES && window.current; pass++) {
      const result = await runOnce(window.current, script);
      if (result !== RELOADED) return log("ui-script:", JSON.stringify(result));
      await wait(SETTLE_MS);
    }
  } catch (error) {
    log("ui-script error:", (error as Error).message);
  }
}

/**
 * Settles with the script's result, or with RELOADED when the page loads anew first.
 */
async function runOnce(window: Window, script: string): Promise<unknown> {
  let loaded = () => {};
  const reload = new Promise<typeof RELOADED>((resolve) => {
    loaded = () => resolve(RELOADED);
  });
  window.once("loaded", loaded);
  // A reload may break off the script with an error before the new page has loaded. The error is
  // therefore held back for up to five seconds: a "loaded" in that time makes it a reload,
  // otherwise it is thrown.
  const late = (error: Error) => Promise.race([reload, wait(5000).then(() => Promise.reject(error))]);
  try {
    return await Promise.race([window.run(script, 600_000).catch(late), reload]);
  } finally {
    // Without this, a listener from each pass that ended without a reload would stay on the
    // window.
    window.off("loaded", loaded);
  }
}
