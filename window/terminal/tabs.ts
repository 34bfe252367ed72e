import type { AiCli, WaitingTerminal } from "../../shared/ai-clients.ts";
import { store } from "../base/state/store.ts";

export interface TerminalTab {
  /** Never given twice. */
  key: number;
  /** Its session; none before it is open, and after its shell has ended. */
  id: number | null;
  /** The AI program that was started in it and still runs. */
  agent: AiCli | null;
  /** Its shell has ended, and Enter opens a new one. */
  exited: boolean;
  error: string | null;
  opening: boolean;
  /** The waiting session that it is to take over. */
  adopt?: WaitingTerminal;
  /** It took over an AI at work, which needs no ready-made requests. */
  task: boolean;
}

/** Tabs belong to the window, not to the panel: one ends only when the user closes it. */
export const terminalTabs = store<{ tabs: TerminalTab[]; active: number }>({ tabs: [], active: 0 });

let lastKey = 0;

export const findTab = (fits: (tab: TerminalTab) => boolean) => terminalTabs.get().tabs.find(fits);
export const tabOf = (key: number) => findTab((tab) => tab.key === key);
export const activeTab = () => tabOf(terminalTabs.get().active);
export const activateTab = (key: number): void => terminalTabs.patch({ active: key });

/** Its session opens when the panel gives it a screen. One `beside` the active tab leaves that in front. */
export function newTerminalTab(adopt?: WaitingTerminal, beside = false): void {
  const key = ++lastKey;
  const tab = { key, id: null, agent: null, exited: false, error: null, opening: false, adopt, task: false };
  terminalTabs.update(({ tabs, active }) => ({
    tabs: [...tabs, tab],
    active: beside && tabs.length > 0 ? active : key,
  }));
}

export function patchTab(key: number, fields: Partial<TerminalTab>): void {
  terminalTabs.patch({ tabs: terminalTabs.get().tabs.map((tab) => (tab.key === key ? { ...tab, ...fields } : tab)) });
}

/** Removes a tab. The panel is never left without one. */
export function removeTab(key: number): void {
  terminalTabs.update(({ tabs, active }) => {
    const left = tabs.filter((tab) => tab.key !== key);
    return { tabs: left, active: active === key ? (left.at(-1)?.key ?? 0) : active };
  });
  if (terminalTabs.get().tabs.length === 0) newTerminalTab();
}
