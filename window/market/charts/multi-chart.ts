import { z } from "zod";
import { layoutChartCount, layoutForCount } from "../../../shared/chart-layouts.ts";
import { t } from "../../../shared/i18n/t.ts";
import { actorNow } from "../../base/data/actor.ts";
import { currentAccountKey, useAccountKey } from "../../base/state/account-key.ts";
import { holdPresses } from "../../base/state/held-presses.ts";
import { store } from "../../base/state/store.ts";
import { stored, storedBy } from "../../base/state/stored.ts";
import { isOperated } from "../../base/state/untaken-presses.ts";
import { aiAllow } from "../../base/widgets/ai-marks.ts";
import { offerTakeBack } from "../../base/widgets/take-back.tsx";
import { chosenSymbol, chosenTimeframe, gotoRequest, setSymbol, setTimeframe } from "../state.ts";
import {
  applyChartLayout,
  type ChartSync,
  type ChartWorkspace,
  closeChartSlot,
  hasWorkspace,
  MAX_WORKSPACES,
  type MultiChartState,
  multiChartRecord,
  newChartId,
  ONE_CHART,
  type READY_TIMEFRAME_SETS,
  roomForWorkspace,
  type Slot,
  slotTimeframe,
  withMainChart,
  workspaceList,
} from "./arrangement.ts";
import { placeOf } from "./places.ts";

/**
 * The charts of the active account. The active one is the screen's main chart: its symbol and timeframe are those that
 * the toolbar, the order buttons and the panels follow.
 */

const arrangementOf = storedBy((account?: string) => `zuv.multi.${account ?? "-"}`, multiChartRecord, ONE_CHART);
const workspacesOf = storedBy((account?: string) => `zuv.ws.${account ?? "-"}`, workspaceList, []);

export const useMultiChart = (): MultiChartState => arrangementOf(useAccountKey()).use();
export const readMultiChartState = (account: string | undefined): MultiChartState => arrangementOf(account).get();
export const useWorkspaces = (): ChartWorkspace[] => workspacesOf(useAccountKey()).use();
export const savedWorkspaces = (account = currentAccountKey()): ChartWorkspace[] => workspacesOf(account).get();

/** If there isn't room for all, they stay as they are: none that the user has saved may fall off the end. */
export function setWorkspaces(list: ChartWorkspace[], account = currentAccountKey()): void {
  if (list.length <= MAX_WORKSPACES) workspacesOf(account).set(list);
}

/** The chart that is shown alone. It outlives the screen: whoever comes back from another one finds it as it was. */
export const maxedChart = store<number | null>(null);

/** The symbol that the user last knew the active chart by, while others have given it another and nobody has told them. */
const known = stored("zuv.symbol-known", z.string(), "");
/** In its place once the user was asked about another one: they may mean either, so neither is traded without a question. */
const EITHER = "?";
const stillMeans = (symbol: string) => known.set(symbol === chosenSymbol.get() ? "" : symbol);

// If an AI changes the symbol, hold the next press on the order buttons: the user may still mean the symbol before.
let lastSymbol = chosenSymbol.get();
chosenSymbol.subscribe(() => {
  const symbol = chosenSymbol.get();
  if (symbol !== lastSymbol && actorNow()) {
    holdPresses("chart");
    stillMeans(known.get() || lastSymbol);
  } else if (symbol !== lastSymbol) known.clear();
  lastSymbol = symbol;
});

/** Changes the charts for an AI, a routine or an undo: no press of the user's has chosen the symbol that comes. */
export function changeUnchosen<T>(change: () => T): T {
  const before = known.get() || chosenSymbol.get();
  const answer = change();
  stillMeans(before);
  return answer;
}

/**
 * For a press: whether its user must be asked first, since others have given the active chart its symbol and they haven't met
 * it yet, however long ago that was. Once asked, they may mean the one that the question names.
 */
export function asksAboutSymbol(): boolean {
  if (actorNow() || isOperated() || known.get() === "" || known.get() === chosenSymbol.get()) return false;
  known.set(EITHER);
  return true;
}

/** The user has chosen the symbol, or was told of it and went on. That they have touched the chart doesn't show as much. */
export function meetSymbolOfOthers(): void {
  if (!actorNow()) known.clear();
}

const mainSlot = (): Slot => ({ symbol: chosenSymbol.get(), tf: chosenTimeframe.get() });

/** With a slot for every chart that is shown, also for a single one. */
export const shownCharts = (): MultiChartState => withMainChart(arrangementOf(currentAccountKey()).get(), mainSlot());

function keep(state: MultiChartState): void {
  const kept = arrangementOf(currentAccountKey());
  if (JSON.stringify(state) !== JSON.stringify(kept.get())) kept.set(state);
}

/** Shows these charts, and moves the main chart to the active one. */
function showCharts(state: MultiChartState): void {
  const before = shownCharts();
  const { symbol, tf } = state.slots[state.active];
  const main = { symbol, tf: slotTimeframe(tf).id };
  if (state.active !== before.active || symbol !== chosenSymbol.get()) holdPresses("chart");
  // When the plot moves to another frame it begins anew, and would carry out the last move a second time.
  if (state.active !== before.active || state.lay !== before.lay) gotoRequest.set(null);
  setSymbol(main.symbol);
  setTimeframe(main.tf);
  keep(withMainChart(state, main));
}

/** Shows another arrangement, with all of its charts in sight. */
export function rearrange(state: MultiChartState): void {
  maxedChart.set(null);
  showCharts(state);
}

let followed: string | undefined;

/** Of an account that isn't on the screen: it is shown so once it is. */
export function rearrangeElsewhere(account: string | undefined, state: MultiChartState): void {
  if (followed === account) followed = undefined;
  arrangementOf(account).set(state);
}

/** While nobody followed the main chart, another screen has chosen its symbol, and leads here. */
let ledHere = false;
/**
 * The symbol that the user may mean while the active chart has another: the one shown before an account brought its own, or
 * that of a chart beside it which was changed or moved last. Until they have met the active chart's, or chosen one.
 */
let meant: string | undefined;
chosenSymbol.subscribe(() => {
  ledHere = true;
  meant = undefined;
});

/** The user has done something in the active chart, and so has seen its symbol. */
export function meetActiveChart(): void {
  if (!actorNow()) meant = undefined;
}

/** Whether the active chart's symbol may not be the one that the user means, however long ago it came. */
export const isOtherSymbol = (): boolean => meant !== undefined && meant !== chosenSymbol.get();

/**
 * Keeps the stored charts in step with the main one; answers how to stop. An account that is met anew first gives the
 * main chart its own active one, so that nothing of the account before is written over it.
 */
export function followMainChart(account: string | undefined): () => void {
  const { slots, active } = arrangementOf(account).get();
  if (followed !== account) maxedChart.set(null);
  // Who is led to a symbol wants to see it now.
  if (ledHere) placeOf(account, slots[active]?.id).left = undefined;
  else if (followed !== account && slots[active]) {
    const [shown, earlier, knownBefore] = [chosenSymbol.get(), meant, known.get()];
    setSymbol(slots[active].symbol);
    known.set(knownBefore);
    meant = shown === chosenSymbol.get() ? earlier : shown;
    setTimeframe(slotTimeframe(slots[active].tf).id);
  }
  followed = account;

  const follow = () => {
    ledHere = false;
    if (account === currentAccountKey()) keep(shownCharts());
  };
  follow();
  const stops = [chosenSymbol.subscribe(follow), chosenTimeframe.subscribe(follow)];
  return () => {
    for (const stop of stops) stop();
  };
}

export const chartCount = (): number => layoutChartCount(shownCharts().lay);

export function activateChart(index: number): void {
  const state = shownCharts();
  if (index === state.active || !state.slots[index]) return;
  if (maxedChart.get() !== null) maxedChart.set(index);
  showCharts({ ...state, active: index });
}

/** Goes to the chart that shows this symbol; where none does, the active one takes it. */
export function openSymbol(symbol: string): void {
  const { slots, active } = shownCharts();
  const index = slots[active].symbol === symbol ? active : slots.findIndex((slot) => slot.symbol === symbol);
  if (index < 0) setSymbol(symbol);
  else activateChart(index);
  meetSymbolOfOthers();
}

/** The user gives the active chart this symbol, or says that they mean the one that it has. */
export function chooseSymbol(symbol: string): void {
  setSymbol(symbol);
  meetSymbolOfOthers();
}

export function toggleMaxed(index: number): void {
  const wasMaxed = maxedChart.get() === index;
  activateChart(index);
  maxedChart.set(wasMaxed ? null : index);
}

/** A chart that was just changed, moved or zoomed is easily taken for the active one. */
export function mayMean(symbol: string): void {
  if (symbol !== chosenSymbol.get()) meant = symbol;
}

/** What is synced goes to the active chart too, and from there to all. */
export function changeSlot(index: number, change: Partial<Slot>): void {
  const state = shownCharts();
  const slots = state.slots.map((slot, at) => ({
    ...slot,
    symbol: ((at === index || state.sync.symbol) && change.symbol) || slot.symbol,
    tf: ((at === index || state.sync.tf) && change.tf) || slot.tf,
  }));
  showCharts({ ...state, slots });
  mayMean(shownCharts().slots[index].symbol);
}

export const chooseLayout = (lay: string): void => rearrange(applyChartLayout(shownCharts(), lay));

/** Beside a single chart a second one opens, on the same timeframe. */
export function openSecondChart(symbol: string): void {
  if (chartCount() > 1) {
    maxedChart.set(null);
    changeSlot(1, { symbol });
    return;
  }
  const state = applyChartLayout(shownCharts(), layoutForCount(2));
  // While symbols are synced, the second chart could not show another one.
  const sync = { ...state.sync, symbol: false };
  const second = 1 - state.active;
  rearrange({ ...state, sync, slots: state.slots.with(second, { ...mainSlot(), symbol, id: newChartId() }) });
  mayMean(symbol);
}

export const closeChart = (index: number): void => rearrange(closeChartSlot(shownCharts(), index));

export function applyTfSet({ lay, tfs }: (typeof READY_TIMEFRAME_SETS)[number]): void {
  const state = shownCharts();
  const slots = tfs.map((tf) => ({ symbol: chosenSymbol.get(), tf, id: newChartId() }));
  rearrange({ ...state, lay, slots, active: 0, away: [], sync: { ...state.sync, tf: false } });
}

export function toggleSync(field: keyof ChartSync): void {
  const state = shownCharts();
  showCharts({ ...state, sync: { ...state.sync, [field]: !state.sync[field] } });
}

/** Without weights the split has its default ones again. */
export function resizeSplit(path: string, weights: number[] | undefined): void {
  const state = shownCharts();
  const { [path]: _, ...others } = state.sizes[state.lay] ?? {};
  keep({ ...state, sizes: { ...state.sizes, [state.lay]: weights ? { ...others, [path]: weights } : others } });
}

/** A known name keeps its place in the list. Answers whether there was room. */
export function saveWorkspace(name: string): boolean {
  const list = savedWorkspaces();
  if (!roomForWorkspace(list, name)) return false;
  const { lay, slots, active, sizes, sync } = shownCharts();
  const saved = { name, lay, slots, active, sizes: sizes[lay] ?? {}, sync };
  workspacesOf(currentAccountKey()).set(
    hasWorkspace(list, name) ? list.map((one) => (one.name === name ? saved : one)) : [...list, saved],
  );
  return true;
}

export function openWorkspace({ lay, slots, active, sizes, sync }: ChartWorkspace): void {
  rearrange({ lay, slots, active, away: [], sizes: { ...shownCharts().sizes, [lay]: sizes }, sync });
}

export function deleteWorkspace(name: string): void {
  const workspaces = workspacesOf(currentAccountKey());
  const deleted = workspaces.get().filter((one) => one.name === name);
  workspaces.update((list) => list.filter((one) => one.name !== name));
  const back = async () => {
    const present = workspaces.get();
    if (!roomForWorkspace(present, name)) {
      throw new Error(t("Paling banyak {n} workspace. Hapus satu dulu.", { n: MAX_WORKSPACES }));
    }
    if (!hasWorkspace(present, name)) workspaces.set([...present, ...deleted]);
  };
  offerTakeBack({ text: t("{name} dihapus.", { name }), back, ai: aiAllow("chart") });
}
