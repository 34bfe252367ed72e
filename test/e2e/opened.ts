import type { ConsoleMessage, Page } from "playwright-core";
import { expect, onTestFinished } from "vitest";
import type { WindowApi } from "../../shared/api.ts";
import { type SimulatedTerminal, startTerminal, type TerminalOptions } from "../../sim/terminal/terminal.ts";
import { type Program, startProgram, until } from "../harness.ts";
import { freshData } from "./data.ts";

declare const zuv: WindowApi;

/** A terminal that ends with the test. Its calendar is empty: on some days, a release would soon stand above the charts. */
export async function openTerminal(options: Partial<TerminalOptions> & { port: number }): Promise<SimulatedTerminal> {
  const terminal = await startTerminal(options);
  terminal.setCalendar([]);
  onTestFinished(() => terminal.stop());
  return terminal;
}

/** The program and its page; it ends with the test. */
export async function openProgram(dataDir: string, env?: NodeJS.ProcessEnv): Promise<{ program: Program; page: Page }> {
  const program = startProgram({ dataDir, env });
  onTestFinished(async () => {
    await program.stop();
    expect(program.output(), "work of nobody's").not.toContain("begun outside of any call");
  });
  const page = await program.page();
  page.setDefaultTimeout(20_000);
  return { program, page };
}

/** The test fails at its end if the page has thrown or logged an error, also before this call. */
export async function expectNoErrors(page: Page): Promise<void> {
  const errors = new Set<string>();
  const thrown = ({ message }: Error) => errors.add(message);
  const logged = (message: ConsoleMessage) =>
    message.type() === "error" && errors.add(`${message.text()} ${message.location().url}`);
  page.on("pageerror", thrown).on("console", logged);
  onTestFinished(() => expect([...errors]).toEqual([]));
  for (const error of await page.pageErrors()) thrown(error);
  for (const message of await page.consoleMessages()) logged(message);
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
