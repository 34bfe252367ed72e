import { flushSync } from "react-dom";
import { createRoot } from "react-dom/client";
import { AppContext, type AppContextValue } from "../../base/app-context.ts";
import { installApi, push } from "../fake-api.ts";
import { madeUpBoard } from "../watch-data.ts";
import { pageBox } from "./mount.ts";

const board = madeUpBoard(50, 40, 60);
export let reads = 0;

async function watchBoard() {
  reads += 1;
  return { ok: true as const, data: structuredClone(board) };
}
installApi([{ api: { watchBoard } }]);

// The window's api has to be there before its code is read.
const { WatchBoard } = await import("../../watches/board.tsx");
const root = createRoot(pageBox());
/** All that the board asks for. */
const app = { accounts: [], go() {} } as Partial<AppContextValue> as AppContextValue;
root.render(
  <AppContext value={app}>
    <WatchBoard />
  </AppContext>,
);

/** Changes that many cards and rows of each kind; ends when the page shows it. */
export function redraw(changed: number): Promise<void> {
  const mark = `Change ${reads}.`;
  for (const watch of board.watches.slice(0, changed)) watch.note = mark;
  for (const finding of board.findings.slice(0, changed)) finding.reason = mark;
  for (const round of board.rounds.slice(0, changed)) round.summary = mark;
  return new Promise((done) => {
    const observer = new MutationObserver(() => {
      observer.disconnect();
      done();
    });
    observer.observe(pageBox(), { subtree: true, childList: true, characterData: true });
    push("onWatchChanged");
  });
}

export function leave(): void {
  flushSync(() => root.render(null));
  reads = 0;
  push("onWatchChanged");
}
