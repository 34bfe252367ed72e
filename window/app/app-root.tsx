import { useCallback, useEffect, useMemo, useState } from "react";
import { t } from "../../shared/i18n/t.ts";
import type { AppStatus } from "../../shared/status.ts";
import { accountColourClass } from "../account/account.ts";
import { noteVisit } from "../account/choice.ts";
import { AccountQuestion } from "../account/choice-note.tsx";
import { mayTakeElsewhere, watchUser } from "../ai-control/guide/user-idle.ts";
import { noteActiveAccount } from "../ai-control/map/refs.ts";
import { AiOverlay } from "../ai-control/overlay/overlay.tsx";
import { AlertMonitor } from "../alerts/monitor/alert-monitor.tsx";
import { AlertToasts } from "../alerts/monitor/alert-toasts.tsx";
import { windowApi } from "../base/api.ts";
import { AccountSummaryContext, AppContext, type AppContextValue, useApp } from "../base/app-context.ts";
import { keepAnswers } from "../base/data/questions.ts";
import { useTool } from "../base/data/use-tool.ts";
import { ErrorBoundary } from "../base/error-boundary.tsx";
import type { OrderDraft } from "../base/order-draft.ts";
import { askedTab, routeFromHash, SCREENS, type ScreenRoute } from "../base/routes.ts";
import { currentAccountKey, nextAccountKey } from "../base/state/account-key.ts";
import { useWindowEvent } from "../base/state/events.ts";
import { holdUntilHere } from "../base/state/held-presses.ts";
import { useSetting } from "../base/state/settings.ts";
import { holdWhatMoves } from "../base/state/stray-presses.ts";
import { AI_ALLOW } from "../base/widgets/ai-marks.ts";
import { TakeBack } from "../base/widgets/take-back.tsx";
import { WorkBars } from "../base/widgets/work-bars.tsx";
import { CloseReceipts } from "../closing/close-receipts.tsx";
import { useListedOrders, useListedPositions } from "../closing/use-listed-positions.ts";
import { FirstRunDialog } from "../connection/first-run.tsx";
import { OrderNotes } from "../market/trading/order-notes.tsx";
import { overviewTab } from "../orders/overview-tab.ts";
import { PinGate } from "../pin/gate.tsx";
import { RoutinePlayQuestion } from "../routines/play-question.tsx";
import { RoutinePlayerBar } from "../routines/player-bar.tsx";
import { RecorderBar } from "../routines/recorder-bar.tsx";
import { SlipsHeldBack } from "../slip/held-back.tsx";
import { SlipProvider } from "../slip/provider.tsx";
import { selectedCase } from "../team/selection.ts";
import { useAllShown } from "./all-shown.ts";
import { RefusedTerminalBanner, StorageBanner, UnsavedStopBanner, UpdateBanner } from "./frame/banners.tsx";
import { chatWanted } from "./frame/chat-open.ts";
import { NewLanguage } from "./frame/new-language.tsx";
import { MainRail, RightRail } from "./frame/rails.tsx";
import { ServerOffsetFeeder } from "./frame/server-offset-feeder.ts";
import { TopBar } from "./frame/top-bar.tsx";
import { answerRequests } from "./requests.ts";
import { useStatus } from "./use-status.ts";
import { View } from "./view.tsx";
import "./screens.ts";
import "./app-root.css";

const NO_ACCOUNTS: AppStatus["accounts"] = [];

const loadChat = async () => (await import("../chat/panel.tsx")).ChatPanel;

const go = (route: string) => {
  location.hash = `/${route}`;
};
const toggleChat = () => void chatWanted.update((open) => !open);
const setActive = (key: string, why?: "to look") => {
  noteVisit(key, why);
  const change = windowApi.accountSetActive(key);
  if (key !== currentAccountKey()) void holdUntilHere("account", change);
  return change;
};

function useRoute() {
  const [route, setRoute] = useState(routeFromHash);
  useEffect(() => {
    const follow = () => setRoute(routeFromHash());
    addEventListener("hashchange", follow);
    return () => removeEventListener("hashchange", follow);
  }, []);
  return route;
}

/**
 * The main process asks for a screen, "otomasi:pt" or "ringkasan:posisi" for a tab of it, "tim:12" for a case of the team.
 * That of another account opens once that one is here: on the one before, it would show what waits there instead. One that
 * was removed has no screen any more.
 */
async function openAsked(asked: string, unasked?: "unasked", account?: string): Promise<void> {
  if (unasked && !mayTakeElsewhere()) return;
  if (account && account !== currentAccountKey()) {
    const next = nextAccountKey();
    if (!(await setActive(account, "to look")).ok || (await next) !== account) return;
  }
  const [route, part] = asked.split(":");
  if (route === "tim") selectedCase.set(Number(part) || undefined);
  else if (part === "posisi") overviewTab.set(part);
  else if (part) askedTab.set(part);
  if (unasked) void holdWhatMoves(() => go(route));
  else go(route);
}

/** At the first start, and whenever a part of the window asks for it. */
function useFirstRun(): [boolean, () => void] {
  const done = useSetting("onboardingDone", true);
  const [wanted, setWanted] = useState<boolean>();
  useWindowEvent("zuv:onboarding", () => setWanted(true));
  // Once shown, only the dialog's own buttons end it, even if the setting changes.
  if (wanted === undefined && !done) setWanted(true);
  return [wanted === true, useCallback(() => setWanted(false), [])];
}

/**
 * Reads the lists as often as the summary, whichever screen is shown: once the terminal is away, they are kept as they
 * were last. The market screen reads them itself, and pauses while it closes many.
 */
function KnownLists({ route }: { route: ScreenRoute }) {
  const reads = useApp().connected && route !== "pasar";
  const { positions } = useListedPositions(reads);
  useListedOrders(positions, 4000, reads);
  return null;
}

export function AppRoot() {
  const status = useStatus();
  const route = useRoute();
  const chatOpen = chatWanted.use();
  const [firstRun, endFirstRun] = useFirstRun();
  const [orderDraft, setOrderDraft] = useState<OrderDraft>();

  const connected = status?.bridge.connected ?? false;
  const accounts = status?.accounts ?? NO_ACCOUNTS;
  const active = accounts.find((account) => account.key === status?.activeAccount);
  const summary = useTool("get_account_summary", undefined, 2000, connected);
  const currency = summary.data?.currency ?? "";
  const allShown = route === "semua-akun";
  const screen = SCREENS[route];

  useEffect(() => windowApi.onNavigate((...asked) => void openAsked(...asked)), []);
  // After the one above: it tells the main process that the page hears.
  useEffect(answerRequests, []);
  useEffect(watchUser, []);
  useEffect(() => noteActiveAccount(active?.key), [active?.key]);
  useAllShown(allShown);
  const away = connected ? undefined : active?.key;
  useEffect(() => (away ? keepAnswers(away) : undefined), [away]);
  useEffect(() => {
    if (route === "semua-akun" && status && accounts.length < 2) go("ringkasan");
  }, [route, status, accounts.length]);

  const app = useMemo<AppContextValue>(
    () => ({
      status,
      connected,
      hasPrices: connected && status?.bridge.brokerUp !== false,
      accounts,
      active,
      allShown,
      setActive,
      currency,
      mode: status?.startFailed ? undefined : (status?.mode ?? "DRY_RUN"),
      go,
      draftOrder: (draft) => {
        setOrderDraft(draft);
        go("order");
      },
      orderDraft,
      clearDraft: () => setOrderDraft(undefined),
      chatOpen,
      toggleChat,
    }),
    [status, connected, accounts, active, allShown, currency, orderDraft, chatOpen],
  );

  return (
    <AppContext value={app}>
      <AccountSummaryContext value={summary}>
        {/* Beside all that can fail: alerts are watched and told whatever the screens do. */}
        <AlertMonitor />
        <AlertToasts />
        <ErrorBoundary scope="app">
          <SlipProvider>
            <ServerOffsetFeeder />
            <KnownLists route={route} />
            <TakeBack />
            <NewLanguage />
            <div className={chatOpen ? "shell shell-chat" : "shell"}>
              <button
                type="button"
                className="skip-link"
                onClick={() => document.getElementById("content")?.focus()}
                {...AI_ALLOW}
              >
                {t("Langsung ke isi layar")}
              </button>
              <MainRail route={route} />
              <div className={`shell-main ${allShown ? "" : accountColourClass(active)}`}>
                <TopBar compact={route === "ringkasan"} all={allShown} />
                <WorkBars>
                  <AiOverlay />
                  <RoutinePlayerBar />
                  <RecorderBar />
                  <SlipsHeldBack />
                </WorkBars>
                {/* The market screen has them above its charts, where they move no button under the hand. */}
                {route !== "pasar" && <OrderNotes />}
                <div className="shell-row">
                  <main
                    id="content"
                    data-screen={route}
                    tabIndex={-1}
                    className={screen.fills ? "screen screen-fill" : "screen"}
                    {...screen.ai}
                  >
                    <UnsavedStopBanner />
                    <StorageBanner />
                    <RefusedTerminalBanner />
                    <UpdateBanner />
                    <ErrorBoundary key={route} scope="screen">
                      <View key={screen.aboveAccounts ? route : (active?.key ?? "-")} load={screen.load} />
                    </ErrorBoundary>
                  </main>
                  {!screen.ownRightRail && <RightRail route={route} />}
                </div>
                {/* After the screen: they stand above what it has at its foot. */}
                <CloseReceipts />
              </div>
              {chatOpen && (
                <ErrorBoundary scope="screen">
                  <View load={loadChat} />
                </ErrorBoundary>
              )}
            </div>
            {/* After the screens: a press in one of their dialogs may have asked these, and they stand over that. */}
            <AccountQuestion />
            <RoutinePlayQuestion />
            {firstRun && <FirstRunDialog onClose={endFirstRun} />}
            <PinGate />
          </SlipProvider>
        </ErrorBoundary>
      </AccountSummaryContext>
    </AppContext>
  );
}
