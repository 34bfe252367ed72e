/*
 * Offers the market screen to AI callers as one object: its style, layout, workspaces, studies and
 * snapshots. Reads go to the stores at each call, so an answer fits the moment. Most changes are
 * checked first and answer with a text if refused; opening a workspace throws instead. Chart
 * changes then go through the shared chart functions.
 */
import { refuse } from "../../../shared/refusals/refusals.ts";
import { knownAccounts } from "../../account/hidden-numbers.ts";
import { CHART_KINDS, isChartKind } from "../../base/chart/kinds/chart-kinds.ts";
import { CANDLE_PALETTES, CHART_BACKGROUNDS } from "../../base/chart-colors.ts";
import { chartSettings } from "../../base/chart-settings.ts";
import { keyOf } from "../../base/state/schemas.ts";
import { MAX_WORKSPACES } from "../charts/arrangement.ts";
import {
  changeUnchosen,
  openWorkspace,
  rearrange,
  savedWorkspaces,
  saveWorkspace,
  shownCharts,
} from "../charts/multi-chart.ts";
import { chosenSymbol, type PanelTabId } from "../state.ts";
import { chartKindOf } from "../symbol-prefs.ts";
import { type LayoutRequest, requestedLayout } from "./layout-request.ts";
import { restore, snapshot } from "./snapshot.ts";
import { studiesHandle } from "./studies.ts";

const NAME_LENGTH = 40;

/** What only the shown screen knows. Each is asked at the moment of its use. */
interface ScreenFacts {
  baseName(name: string): string;
  /** Those that the side panel offers. */
  tabs: readonly PanelTabId[];
  /** The name of the one in the user's hand. */
  drawingTool(): string | null;
}

/** Nothing, or why nothing was changed. */
type Refusal = string | undefined;

/**
 * The kind belongs to the chosen symbol, while palette and background are shared chart settings.
 */
function style() {
  const { palette, bg } = chartSettings.get();
  return { kind: chartKindOf(chosenSymbol.get()).get(), palette, background: bg };
}

const unknown = (what: string, given: string, all: string, ids: readonly string[]) =>
  `unknown ${what} "${given}"; the ${all} are ${ids.join(", ")}`;

function setStyle(request: { kind?: string; palette?: string; background?: string }): Refusal {
  if (!request.kind && !request.palette && !request.background) {
    return "nothing to change: give kind, palette or background";
  }
  // What wasn't asked for is filled in from the present style, so the checks and writes below
  // handle a full set.
  const now = style();
  const { kind = now.kind, palette: askedPalette = now.palette, background = now.background } = request;
  // An unknown name gives undefined here instead of an exception, and is refused further down with
  // the valid ones listed.
  const palette = keyOf(CANDLE_PALETTES).safeParse(askedPalette).data;
  const bg = keyOf(CHART_BACKGROUNDS).safeParse(background).data;
  if (!isChartKind(kind))
    return unknown(
      "chart kind",
      kind,
      "kinds",
      CHART_KINDS.map(({ id }) => id),
    );
  if (!palette) return unknown("palette", askedPalette, "palettes", Object.keys(CANDLE_PALETTES));
  if (!bg) return unknown("background", background, "backgrounds", Object.keys(CHART_BACKGROUNDS));
  // Written after the three checks, so a good kind with a bad palette changes nothing.
  chartKindOf(chosenSymbol.get()).set(kind);
  chartSettings.patch({ palette, bg });
}

const workspaceNames = () =>
  savedWorkspaces()
    .map(({ name }) => name)
    .join(", ");

/**
 * An exact name comes first, so of two that differ in case alone the right one is found. Without
 * an account it searches those of the current one.
 */
function workspaceNamed(name: string, account?: string) {
  const saved = savedWorkspaces(account);
  return saved.find((one) => one.name === name) ?? saved.find((one) => one.name.toLowerCase() === name.toLowerCase());
}

/** The market screen as an AI may read and arrange it. A change is in force when its function returns. */
export const marketScreenHandle = ({ baseName, tabs, drawingTool }: ScreenFacts) => ({
  ...studiesHandle,
  tabs,
  drawingTool,
  style,
  setStyle,
  snapshot,
  restore,

  layout: shownCharts,
  setLayout(request: LayoutRequest): Refusal {
    const asked = requestedLayout(shownCharts(), request, baseName);
    // A text is the refusal itself, a state is what to apply.
    if (typeof asked === "string") return asked;
    changeUnchosen(() => rearrange(asked));
  },

  workspaces: () =>
    savedWorkspaces().map(({ name, slots }) => ({
      name,
      charts: slots.length,
      slots: slots.map(({ symbol, tf }) => ({ symbol, tf })),
    })),
  saveWorkspace(name: string): Refusal {
    if (!name || name.length > NAME_LENGTH) return `give a name of 1 to ${NAME_LENGTH} characters`;
    // This calls the imported function: a method's own name isn't in scope inside it. A false
    // answer is told as the limit being reached, with the names that could be saved over.
    if (saveWorkspace(name)) return undefined;
    return `there are already ${MAX_WORKSPACES} workspaces; save over one of them (${workspaceNames()})`;
  },
  openWorkspace(name: string): void {
    const workspace = workspaceNamed(name);
    // A routine is there on every account, but a workspace belongs to one.
    const on = knownAccounts().find(({ key }) => workspaceNamed(name, key))?.label;
    // Thrown, since a caller that went on would work on the wrong charts. The label of an account
    // that has the name, if there is one, goes along to tell where it can be found.
    if (!workspace) throw refuse("workspace_gone", { name, names: workspaceNames(), on });
    changeUnchosen(() => openWorkspace(workspace));
  },
});

/**
 * Derived from the object above, so a function added there is part of the type at once.
 */
export type MarketScreenHandle = ReturnType<typeof marketScreenHandle>;
