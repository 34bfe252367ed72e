import type { Page } from "playwright-core";
import { onTestFinished } from "vitest";
import type { WindowApi } from "../../shared/api.ts";
import { type SimulatedTerminal, startTerminal, type TerminalOptions } from "../../sim/terminal/terminal.ts";
import { type Program, startProgram, until } from "../harness.ts";
import { freshData } from "./data.ts";

declare const zuv: WindowApi;

/** A terminal that ends with the test. */
export async function openTerminal(options: Partial<TerminalOptions> & { port: number }): Promise<SimulatedTerminal> {
  const terminal = await startTerminal(options);
  onTestFinished(() => terminal.stop());
  return terminal;
}

/** The program and its page; it ends with the test. */
export async function openProgram(dataDir: string, env?: NodeJS.ProcessEnv): Promise<{ program: Program; page: Page }> {
  const program = startProgram({ dataDir, env });
  onTestFinished(async () => void (await program.stop()));
  const page = await program.page();
  page.setDefaultTimeout(8000);
  return { program, page };
}

export const terminalConnected = (page: Page) =>
  until("the terminal", () => page.evaluate(async () => (await zuv.getStatus()).bridge.connected));

export interface Opened {
  dataDir: string;
  terminal: SimulatedTerminal;
  program: Program;
  page: Page;
}

/** The program with a fresh data folder, and a terminal that is connected to it. */
export async function openConnected(settings?: object): Promise<Opened> {
  const { dataDir, port } = await freshData(settings);
  const terminal = await openTerminal({ port });
  const opened = await openProgram(dataDir);
  await terminalConnected(opened.page);
  return { dataDir, terminal, ...opened };
}
