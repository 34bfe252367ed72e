import { refuse } from "../../../shared/refusals/refusals.ts";
import { knownAccounts } from "../../account/hidden-numbers.ts";
import { checkMayCome, userJustStopped } from "../../ai-control/guide/guide.ts";
import { userFillsForm } from "../../ai-control/guide/user-idle.ts";
import { asItsDoing } from "../../ai-control/map/told.ts";
import { type WindowRequest, whoAsks } from "../../ai-control/op.ts";
import { redrawn, until } from "../../ai-control/waits.ts";
import { chartSettings } from "../../base/chart-settings.ts";
import { currentAccountKey } from "../../base/state/account-key.ts";
import { slot } from "../../base/state/slot.ts";
import type { ChartViewHandle } from "./chart-view.ts";
import type { MarketScreenHandle } from "./market-screen.ts";
import { userWorksCharts } from "./user-touches.ts";

/** Through these the market screen is reached, for as long as it is shown. */

export const { get: marketScreen, register: registerMarketScreen } = slot<MarketScreenHandle>();
export const { get: chartView, register: registerChartView } = slot<ChartViewHandle>();

const OPENS_MS = 4000;
const LOADS_MS = 2000;

/** Opens the screen when another one is shown. */
export async function ensureMarketScreen(
  opensMs = OPENS_MS,
): Promise<{ screen: MarketScreenHandle; view: ChartViewHandle }> {
  if (!marketScreen()) {
    location.hash = "/pasar";
    const opened = await until(() => marketScreen() !== undefined, opensMs);
    // The broker's suffix for symbols is known only from its first answer.
    if (opened) await until(() => !chartView()?.get().loading, LOADS_MS);
  }
  const [screen, view] = [marketScreen(), chartView()];
  if (!screen || !view) throw new Error("the Market screen did not open; try again");
  return { screen, view };
}

/** A routine that the user plays acts for the user. */
export const mayControl = (request: WindowRequest): boolean =>
  request.by_user === true || (chartSettings.get().aiView && !userJustStopped(whoAsks(request)) && !userFillsForm());

export function requireControl(request: WindowRequest, advice = "Tell them what to change instead of doing it."): void {
  if (request.by_user !== true) {
    checkMayCome(request);
    if (userFillsForm()) throw refuse("user_busy");
  }
  if (!mayControl(request))
    throw new Error(`the user switched off chart control by AI (chart settings, Canvas). ${advice}`);
  if (request.by_user !== true && userWorksCharts())
    throw new Error(
      "the user is working the chart right now; wait a few seconds and try again, or tell them what to look at",
    );
}

/** The window hears a moment later than the main process that another account is the active one. */
const ACCOUNT_COMES_MS = 500;

/** As tools take it. */
const nameOf = (account = "") => knownAccounts().find(({ key }) => key === account)?.alias ?? account;

/** Throws while the window shows another account than the one that the request is for. */
async function requireItsAccount({ account }: WindowRequest): Promise<void> {
  if (typeof account !== "string") return;
  if (await until(() => account === currentAccountKey(), ACCOUNT_COMES_MS)) return;
  throw refuse("account_not_shown", { wanted: nameOf(account), shown: nameOf(currentAccountKey()) });
}

/**
 * The market screen for a request that changes it. What was begun for one account never changes the charts of another,
 * even if its user goes there while the screen opens.
 */
export async function marketFor(request: WindowRequest): ReturnType<typeof ensureMarketScreen> {
  await requireItsAccount(request);
  const market = await ensureMarketScreen();
  await requireItsAccount(request);
  return market;
}

/** A handle answers nothing, or why it did nothing. */
export function orThrow(refusal: string | undefined): void {
  if (refusal !== undefined) throw new Error(refusal);
}

/** An operation that only reads never takes the user to another screen. */
export const reading = (read: (screen: MarketScreenHandle) => unknown) => (): unknown => {
  const screen = marketScreen();
  if (!screen) throw new Error('the user is not on the Market screen; open_screen with screen "pasar" opens it');
  return read(screen);
};

/** One that changes the screen needs the user's leave, opens the screen, and answers when the change can be seen. */
export const changing =
  (change: (screen: MarketScreenHandle, request: WindowRequest) => unknown) =>
  async (request: WindowRequest): Promise<unknown> => {
    requireControl(request);
    const { screen } = await marketFor(request);
    return asItsDoing(request, async () => {
      const answer = await change(screen, request);
      await redrawn();
      return answer;
    });
  };
