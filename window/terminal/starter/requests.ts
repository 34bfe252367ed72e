import { z } from "zod";
import type { AiCli } from "../../../shared/ai-clients.ts";
import { failed } from "../../../shared/result.ts";
import { windowApi } from "../../base/api.ts";
import { store } from "../../base/state/store.ts";
import { stored } from "../../base/state/stored.ts";
import { pendingAsk } from "../ask.ts";
import { activeEmulator } from "../sessions.ts";
import { activeTab, patchTab, tabOf } from "../tabs.ts";
import { chosenAgent } from "./agents.ts";

const ASK_AGAIN_MS = 300;

/** None until the user's shell has been searched. */
export const installedAgents = store<Record<AiCli, boolean> | null>(null);
/** The AI program whose install card is open. */
export const missingAgent = store<AiCli | null>(null);

const hintsAtStart = stored("zuv.term.hints", z.boolean(), true);
/** Hiding the ready-made requests is remembered; showing them again lasts only as long as the page. */
export const hintsShown = store(hintsAtStart.get());

export function hideHints(): void {
  hintsAtStart.set(false);
  hintsShown.set(false);
  activeEmulator()?.focus();
}

export async function findAgents(fresh = false): Promise<void> {
  const answer = await windowApi.termAgents(fresh).catch(failed);
  const installed = answer.ok && answer.data;
  if (!installed) return;
  installedAgents.set(installed);
  missingAgent.update((agent) => (agent && installed[agent] ? null : agent));
}

/** Tabs with a request under way: a second click would type its command into the AI that the first one started. */
const busy = new Set<number>();

async function inActiveTab(work: (key: number, id: number) => Promise<void>): Promise<void> {
  const tab = activeTab();
  if (!tab?.id || busy.has(tab.key)) return;
  busy.add(tab.key);
  await work(tab.key, tab.id).finally(() => busy.delete(tab.key));
  sendPendingAsk();
}

async function start(key: number, id: number, request?: string): Promise<void> {
  const agent = chosenAgent.get();
  if (installedAgents.get()?.[agent] === false) return missingAgent.set(agent);
  const answer = await windowApi.termStart(id, agent, request).catch(failed);
  patchTab(key, answer.ok ? { agent, error: null } : { error: answer.error });
  if (answer.ok) hideHints();
  else activeEmulator()?.focus();
}

/** A tab learns late that its AI has ended, so the main process checks first: a shell would run the request. */
async function send(key: number, id: number, request: string): Promise<void> {
  if (!tabOf(key)?.agent) return start(key, id, request);
  const answer = await windowApi.termAsk(id, request).catch(failed);
  if (!answer.ok) return patchTab(key, { error: answer.error });
  if (answer.data === "typed") {
    patchTab(key, { error: null });
    return hideHints();
  }
  if (answer.data === "gone") patchTab(key, { agent: null });
  else await new Promise((resume) => setTimeout(resume, ASK_AGAIN_MS));
  if (tabOf(key)?.id === id) await send(key, id, request);
}

export const startTerminalAgent = (): Promise<void> => inActiveTab(start);

/** To the AI that runs in the active tab; where none does, the chosen one is started with it. */
export const sendTerminalRequest = (request: string): Promise<void> => inActiveTab((key, id) => send(key, id, request));

/** Called whenever something that it waits for may have come. */
export function sendPendingAsk(): void {
  const request = pendingAsk.get();
  const tab = activeTab();
  if (request === undefined || !tab?.id || busy.has(tab.key) || !installedAgents.get()) return;
  pendingAsk.set(undefined);
  void sendTerminalRequest(request);
}
