import { openTerminalOnMarket } from "../panels/open-terminal.ts";

/** Opens the terminal on the market screen, with the tab in front in which an AI has last worked for this scheduled task. */
export async function openTerminalForTask(task: number): Promise<void> {
  openTerminalOnMarket();
  // The emulator is large, and many never open it.
  const { showTaskTab } = await import("./sessions.ts");
  await showTaskTab(task);
}
