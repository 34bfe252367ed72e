/*
 * Tells what the user has before them and opens another screen on request. The state is gathered
 * afresh for each call, partly from stores and partly from the page itself, such as dialogs and
 * the selected tab. Opening checks that control is allowed, then either goes through the market's
 * handles or sets the hash, waits for the screen, and answers with that same state.
 */
import { z } from "zod";
import { APP_SCREENS, MARKET_TABS } from "../../../shared/app-screens.ts";
import { unfit } from "../../../shared/refusals/refusals.ts";
import { fieldsOf, type Ops, type WindowRequest } from "../../ai-control/op.ts";
import { redrawn, until, wait } from "../../ai-control/waits.ts";
import { refreshTool } from "../../base/data/questions.ts";
import { routeFromHash } from "../../base/routes.ts";
import { chartView, marketFor, marketScreen, requireControl } from "../../market/handles/reach.ts";
import { chartOnly, showPanelTab } from "../../market/state.ts";
import { terminalOpen } from "../../panels/open-terminal.ts";
import { categoryFromHash } from "../../settings/categories.ts";
import { lastCategory } from "../../settings/last-category.ts";
import { chatWanted } from "../frame/chat-open.ts";
import { chartViewAnswer } from "./view-answer.ts";

const SCREEN_OPENS_MS = 350;
const FIGURES_COME_MS = 10_000;
const LABEL_LENGTH = 120;

/**
 * Line breaks and runs of blanks become one blank before the text is cut, so they don't use up its
 * length. Text with nothing left becomes null, which lets callers fall back with `??`.
 */
const tidy = (text: string | null | undefined) => text?.replace(/\s+/g, " ").trim().slice(0, LABEL_LENGTH) || null;
const labelOf = (element: Element | null) => tidy(element?.getAttribute("aria-label") ?? element?.textContent);

function openDialog(): string | true | null {
  const dialog = document.querySelector("[role=dialog], [role=alertdialog]");
  // Null means that no dialog is open. One with neither a label nor a heading gives `true`, so it
  // is still noticed.
  return dialog && (tidy(dialog.getAttribute("aria-label")) ?? labelOf(dialog.querySelector("h1, h2, h3")) ?? true);
}

function marketState() {
  const [view, screen] = [chartView(), marketScreen()];
  // Both handles are needed below. While either is missing, the answer has no market part.
  if (!view || !screen) return undefined;
  const tab = document.querySelector("[id^=mk-tab-]:is([aria-selected=true], [aria-pressed=true])");
  return {
    ...chartViewAnswer(view.get()),
    side_panel: {
      open: document.getElementById("mk-pane") !== null,
      tab: labelOf(tab),
      tab_id: MARKET_TABS.find((id) => tab?.id === `mk-tab-${id}`) ?? null,
    },
    terminal_open: terminalOpen.get(),
    chart_only: chartOnly.get(),
    drawing_tool: screen.drawingTool(),
  };
}

/** What the user has before them. */
export function screenState() {
  const screen = routeFromHash();
  return {
    screen,
    ...(screen === "pengaturan" && { settings_category: categoryFromHash(location.hash) ?? lastCategory.get() }),
    ai_chat_open: chatWanted.get(),
    dialog_open: openDialog(),
    dark: matchMedia("(prefers-color-scheme: dark)").matches,
    window: { width: innerWidth, height: innerHeight },
    market: screen === "pasar" ? marketState() : undefined,
  };
}

function oneOf<Id extends string>(offered: readonly Id[], asked: string, what: string, all: string): Id {
  // The find returns the listed id itself, which gives the result its narrow type without a cast.
  const found = offered.find((id) => id === asked);
  if (!found) throw unfit(`unknown ${what} "${asked}"; the ${all} are ${offered.join(", ")}`);
  return found;
}

async function openMarket(request: WindowRequest, tab: string | undefined): Promise<void> {
  // Checked against all tabs before `marketFor` is awaited, so a misspelt tab is refused before
  // the market is touched.
  const id = tab === undefined ? undefined : oneOf(MARKET_TABS, tab, "Market tab", "tabs");
  const { screen } = await marketFor(request);
  if (id) {
    // A second check, now against the tabs that this screen really has: a valid tab may not be
    // offered here, and the refusal then lists only those that are.
    const offered = MARKET_TABS.filter((one) => screen.tabs.includes(one));
    showPanelTab(oneOf(offered, id, "Market tab", "tabs"));
    // Asking for a tab means wanting the panel, so the chart-only view is ended. Without a tab it
    // stays as the user had it.
    chartOnly.set(false);
  }
  await redrawn();
}

async function openScreen(request: WindowRequest) {
  requireControl(request);
  const { screen: asked, tab } = fieldsOf(request, { screen: z.string(), tab: z.string().optional() });
  const screen = oneOf(APP_SCREENS, asked, "screen", "screens");
  if (screen === "pasar") await openMarket(request, tab);
  else {
    // The tab counts for the settings alone: "pengaturan" with "akun" gives `/pengaturan/akun`,
    // while "order" with any tab gives `/order`.
    location.hash = screen === "pengaturan" && tab ? `/pengaturan/${tab}` : `/${screen}`;
    // What has changed the balance makes those figures outdated.
    refreshTool("get_account_summary");
    // The hash change is handled later, not in this step. Asked at once, the check below could
    // find no loading mark on the old screen and end too early.
    await wait(SCREEN_OPENS_MS);
    // The AI may print the screen next, and figures over a long history take their time.
    await until(() => !document.querySelector("#content [data-loading]"), FIGURES_COME_MS);
  }
  // Reached also when the figures are still loading after ten seconds: a slow screen is answered
  // with its state, not with an error.
  return screenState();
}

export const SCREEN_OPS: Ops = { ui: screenState, open_screen: openScreen };
