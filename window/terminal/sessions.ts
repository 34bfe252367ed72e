import type { WaitingTerminal } from "../../shared/ai-clients.ts";
import { t } from "../../shared/i18n/t.ts";
import { failed } from "../../shared/result.ts";
import { userRest } from "../ai-control/guide/user-idle.ts";
import { windowApi } from "../base/api.ts";
import { terminalOpen } from "../panels/open-terminal.ts";
import { styled } from "./banner.ts";
import { Emulator } from "./emulator.ts";
import { activateTab, activeTab, findTab, newTerminalTab, patchTab, removeTab, tabOf, terminalTabs } from "./tabs.ts";

/** Joins each tab's emulator to its session in the main process. No session is left without a tab. */

/** By the tab's key. */
const emulators = new Map<number, Emulator>();
/** By session: what happened in it while a tab was taking it over. The tab gets this after what was printed before. */
const held = new Map<number, (() => void)[]>();

export const activeEmulator = (): Emulator | undefined => emulators.get(terminalTabs.get().active);

const tabOfSession = (id: number) => findTab((tab) => tab.id === id);

function sendSize(key: number): void {
  const id = tabOf(key)?.id;
  const emulator = emulators.get(key);
  if (id && emulator) windowApi.termResize(id, ...emulator.size);
}

/** Answers false when the session is gone, or another page's tab has it. */
async function takeOver(key: number, { id, agent }: WaitingTerminal): Promise<boolean> {
  const meanwhile: (() => void)[] = [];
  held.set(id, meanwhile);
  const answer = await windowApi.termAdopt(id).catch(failed);
  held.delete(id);
  const emulator = emulators.get(key);
  if (!emulator) {
    await windowApi.termClose(id);
    return true;
  }
  patchTab(key, { adopt: undefined });
  if (!answer.ok || typeof answer.data !== "string") return false;
  emulator.write(answer.data);
  patchTab(key, { id, agent, opening: false, task: agent !== null });
  for (const happen of meanwhile) happen();
  sendSize(key);
  return true;
}

async function openTerminalSession(key: number): Promise<void> {
  const tab = tabOf(key);
  const emulator = emulators.get(key);
  if (!tab || !emulator || tab.opening || tab.id !== null) return;
  emulator.fit();
  patchTab(key, { opening: true });
  if (tab.adopt && (await takeOver(key, tab.adopt))) return;
  emulator.showBanner();
  const answer = await windowApi.termOpen(...emulator.size).catch(failed);
  if (!answer.ok) return patchTab(key, { error: answer.error, opening: false });
  const id = answer.data?.id;
  if (id && !emulators.has(key)) return windowApi.termClose(id);
  patchTab(key, { id, exited: false, error: null, opening: false, task: false });
  sendSize(key);
}

function onInput(key: number, text: string): void {
  const tab = tabOf(key);
  if (tab?.id) windowApi.termWrite(tab.id, text);
  else if (tab?.exited && !tab.opening && text === "\r") {
    emulators.get(key)?.reset();
    void openTerminalSession(key);
  }
}

/** Puts a tab's emulator into the panel's element for it; the first time, its session opens. */
export function mountTerminal(key: number, screen: HTMLElement): void {
  emulators.get(key)?.moveTo(screen);
  if (emulators.has(key)) return;
  emulators.set(key, new Emulator(screen, { onInput: (text) => onInput(key, text), onResize: () => sendSize(key) }));
  void openTerminalSession(key);
}

/** Unlike the user's Enter, this opens no new shell if the last one has ended. */
export function typeIntoActive(text: string): void {
  const id = activeTab()?.id;
  if (id) windowApi.termWrite(id, text);
}

/** Also the one that is still to take it over. */
const tabFor = (session: number) => findTab(({ id, adopt }) => (id ?? adopt?.id) === session);

export async function adoptWaitingSessions(beside = false): Promise<void> {
  const waiting = await windowApi.termWaiting().catch(failed);
  for (const session of (waiting.ok && waiting.data) || []) {
    if (!tabFor(session.id)) newTerminalTab(session, beside);
  }
}

/**
 * A scheduled task's AI is at work from now on, and its tab is where its user stops it. So that comes at once, and only to
 * the front once they rest.
 */
async function showLaunched(id: number): Promise<void> {
  const { active } = terminalTabs.get();
  await adoptWaitingSessions(terminalOpen.get());
  await userRest();
  const tab = tabFor(id);
  // Who has picked another tab since has seen this one, too.
  if (tab && terminalTabs.get().active === active) activateTab(tab.key);
}

/** Brings the tab to the front in which an AI has last worked for this scheduled task, unless it was closed. */
export async function showTaskTab(task: number): Promise<void> {
  const [session] = await Promise.all([windowApi.termOfTask(task).catch(failed), adoptWaitingSessions()]);
  const tab = session.ok && session.data ? tabFor(session.data) : undefined;
  if (tab) activateTab(tab.key);
}

export function closeTerminalTab(key: number): void {
  const tab = tabOf(key);
  // A session that is still being opened or taken over is closed when it arrives.
  const id = tab?.id ?? (tab?.opening ? undefined : tab?.adopt?.id);
  if (id) void windowApi.termClose(id);
  emulators.get(key)?.dispose();
  emulators.delete(key);
  removeTab(key);
}

export function closeOtherTabs(kept: number): void {
  activateTab(kept);
  for (const { key } of terminalTabs.get().tabs) if (key !== kept) closeTerminalTab(key);
}

export function closeAllTabs(): void {
  for (const { key } of terminalTabs.get().tabs) closeTerminalTab(key);
}

/** Hands what a session does to its tab, in the order in which it happened. */
function toItsTab<Rest extends unknown[]>(act: (key: number, id: number, ...rest: Rest) => void) {
  const hear = (id: number, ...rest: Rest) => {
    const tab = tabOfSession(id);
    if (tab) act(tab.key, id, ...rest);
    else held.get(id)?.push(() => hear(id, ...rest));
  };
  return hear;
}

// Listens for as long as the window lives: the sessions go on while the panel is closed.
windowApi.onTermLaunch((id) => void showLaunched(id));
windowApi.onTermData(
  toItsTab((key, id, text: string) => emulators.get(key)?.write(text, () => windowApi.termTaken(id, text.length))),
);
windowApi.onTermIdle(toItsTab((key) => patchTab(key, { agent: null })));
windowApi.onTermExit(
  toItsTab((key) => {
    emulators.get(key)?.write(`\r\n${styled("dim", t("[Sesi selesai. Tekan Enter untuk membuka shell baru.]"))}\r\n`);
    patchTab(key, { id: null, exited: true, agent: null });
  }),
);
