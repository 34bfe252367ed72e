/*
 * Records what the chart shows and how it is set, and later undoes one change to it. A snapshot is
 * taken before the change and may be taken again after it; `restore` compares both with the
 * present, part by part, by the rules of take-back.ts. Charts, kind, lot and studies belong to an
 * account, a symbol or a pair, and go back only if both snapshots name the same owner. That owner
 * may have left the screen since: its values are then written to where they are kept.
 */
import type { ChartKindId } from "../../base/chart/kinds/chart-kinds.ts";
import { type ChartSettings, chartSettings } from "../../base/chart-settings.ts";
import { currentAccountKey } from "../../base/state/account-key.ts";
import { hideDraw, lockAll } from "../../drawings/prefs.ts";
import type { StudyInstance } from "../../studies/instance.ts";
import { loadPairStudies, storedStudies } from "../../studies/store/stored-lists.ts";
import type { ChartWorkspace, MultiChartState } from "../charts/arrangement.ts";
import {
  changeUnchosen,
  readMultiChartState,
  rearrange,
  rearrangeElsewhere,
  savedWorkspaces,
  setWorkspaces,
  shownCharts,
} from "../charts/multi-chart.ts";
import { chosenSymbol } from "../state.ts";
import { marketStudies } from "../studies/context.tsx";
import { shownPair } from "../studies/shown-studies.ts";
import { chartKindOf } from "../symbol-prefs.ts";
import { quickLotField } from "../trading/quick-lot.ts";
import { same, takeBack, takeBackCharts, takeBackFields, takeBackList } from "./take-back.ts";

/** All that an AI can change on the chart. */
export interface MarketSnapshot {
  /** Whose charts `multi` holds, and whose `workspaces` these are. */
  account: string | undefined;
  multi: MultiChartState;
  workspaces: readonly ChartWorkspace[];
  /** Whose kind `kind` is. */
  symbol: string;
  kind: ChartKindId;
  /** Of the Sell and Buy buttons, for `account` and `symbol`. */
  lot: string;
  settings: ChartSettings;
  /** All drawings at once. */
  drawings: { hidden: boolean; locked: boolean };
  /** Whose list `studies` is. */
  pair: string;
  studies: readonly StudyInstance[];
}

export const snapshot = (): MarketSnapshot => presentOf({ symbol: chosenSymbol.get(), pair: shownPair() });

/**
 * Symbol and pair come from the caller, so one that is no longer shown can be read too. The
 * account is the current one whatever the caller wants.
 */
function presentOf({ symbol, pair }: Pick<MarketSnapshot, "symbol" | "pair">): MarketSnapshot {
  const account = currentAccountKey();
  return {
    account,
    multi: shownCharts(),
    workspaces: savedWorkspaces(),
    symbol,
    kind: chartKindOf(symbol).get(),
    lot: quickLotField(account, symbol).text,
    settings: chartSettings.get(),
    drawings: { hidden: hideDraw.get(), locked: lockAll.get() },
    pair,
    studies: loadPairStudies(pair),
  };
}

/** A saved arrangement goes back as a whole or not at all. */
const named = (list: readonly ChartWorkspace[]) => list.map((saved) => ({ uid: saved.name, saved }));

/**
 * Puts back what differs between `before` and `asLeft` and hasn't changed since. Without `asLeft` that is all that is
 * shown, and what the user has saved stays. Answers whether anything went back.
 */
export function restore(before: MarketSnapshot, asLeft?: MarketSnapshot): boolean {
  // Without `asLeft` the present stands for what was left, so no value counts as changed since and
  // `before` wins. If another account has become the current one, charts and lot are skipped.
  const left = asLeft ?? presentOf(before);
  const now = snapshot();
  let restored = false;
  function put<T>(back: T, held: T, set: (value: T) => unknown): void {
    // What already has its old value isn't written again, and doesn't count as restored.
    if (same(back, held)) return;
    set(back);
    restored = true;
  }

  const { account } = before;
  if (account === left.account) {
    const isShown = account === now.account;
    const charts = isShown ? now.multi : readMultiChartState(account);
    put(takeBackCharts(before.multi, left.multi, charts), charts, (back) =>
      isShown ? changeUnchosen(() => rearrange(back)) : rearrangeElsewhere(account, back),
    );
    if (asLeft) {
      const saved = savedWorkspaces(account);
      // Each workspace is compared as one value under its name. With A before, and A and B both
      // left and now, B goes; had B been saved anew with other charts, it would stay.
      const back = takeBackList(named(before.workspaces), named(left.workspaces), named(saved));
      put(
        back.map(({ saved }) => saved),
        saved,
        (list) => setWorkspaces(list, account),
      );
    }
  }
  if (before.symbol === left.symbol) {
    const kind = chartKindOf(before.symbol);
    put(takeBack(before.kind, left.kind, kind.get()), kind.get(), kind.set);
    if (before.account === left.account) {
      // With 0.01 before and 0.10 left, a field that still reads 0.10 returns to 0.01, while 0.50
      // typed since stays.
      const lot = quickLotField(before.account, before.symbol);
      put(takeBack(before.lot, left.lot, lot.text), lot.text, lot.putBack);
    }
  }
  const { palette, bg } = before.settings;
  const settings = asLeft
    ? takeBackFields(before.settings, left.settings, now.settings)
    : { ...now.settings, palette, bg };
  put(settings, now.settings, chartSettings.set);
  if (asLeft) {
    put(takeBack(before.drawings.hidden, left.drawings.hidden, now.drawings.hidden), now.drawings.hidden, hideDraw.set);
    put(takeBack(before.drawings.locked, left.drawings.locked, now.drawings.locked), now.drawings.locked, lockAll.set);
  }
  if (before.pair === left.pair) {
    const held = loadPairStudies(before.pair);
    // The shown pair's list is replaced through the mounted screen; for another pair, or with no
    // screen mounted, the stored list is set.
    const replace = (before.pair === now.pair && marketStudies()?.replace) || storedStudies(before.pair).set;
    put(takeBackList(before.studies, left.studies, held), [...held], replace);
  }
  return restored;
}
