import { useEffect, useLayoutEffect, useRef } from "react";
import { t } from "../../shared/i18n/t.ts";
import { windowApi } from "../base/api.ts";
import { chartSettings } from "../base/chart-settings.ts";
import { useTool } from "../base/data/use-tool.ts";
import { askedTab, routeFromHash } from "../base/routes.ts";
import { useAccountKey } from "../base/state/account-key.ts";
import { useSetting } from "../base/state/settings.ts";
import { highImpactSoon, useNewsCalendar } from "../news/news.ts";
import { followMainChart } from "./charts/multi-chart.ts";
import { useMarket, usePositions } from "./context.tsx";
import { useGridCount } from "./grids/use-grids.ts";
import { isPanelTab, panelTab, showPanelTab } from "./state.ts";

const ANNOUNCED_MINUTES = 30;

/** A notice of the system, once for each big release that is near. */
function useNewsNotices(): void {
  const events = useNewsCalendar(useMarket().symbol).data?.events;
  const wanted = chartSettings.usePart(({ newsNotify }) => newsNotify);
  const allowed = useSetting("notifications", false);
  const announced = useRef(new Set<string>());
  useEffect(() => {
    if (!wanted || !allowed) return;
    for (const { currency, event, time, minutes_from_now: minutes } of highImpactSoon(events)) {
      const key = `${time} ${currency} ${event}`;
      if (minutes < 0 || minutes > ANNOUNCED_MINUTES || announced.current.has(key)) continue;
      announced.current.add(key);
      const title = t("Berita besar {currency} {n} menit lagi", { currency, n: Math.round(minutes) });
      windowApi.desktopNote({ title, body: event, route: "kalender" });
    }
  }, [events, wanted, allowed]);
}

/**
 * Whoever is led to a tab of another account may be here before that account is, and the screen begins anew with it: the
 * tab stays until the screen is left.
 */
let wasAsked = false;

/**
 * The panel shows the tab that was asked for. If none was, and the user has positions on the symbol when the screen opens,
 * it shows the positions first.
 */
function useFirstTab(): void {
  const { brokerSymbol } = useMarket();
  const positions = usePositions();
  const decided = useRef(wasAsked);
  useEffect(() => {
    const follow = () => {
      const asked = askedTab.get();
      if (!isPanelTab(asked)) return;
      askedTab.clear();
      decided.current = true;
      wasAsked = true;
      showPanelTab(asked);
    };
    follow();
    const unfollow = askedTab.subscribe(follow);
    return () => {
      unfollow();
      if (routeFromHash() !== "pasar") wasAsked = false;
    };
  }, []);
  useEffect(() => {
    if (decided.current || !positions || !brokerSymbol) return;
    decided.current = true;
    if (positions.some(({ symbol }) => symbol === brokerSymbol)) panelTab.set("posisi");
  }, [positions, brokerSymbol]);
}

/** The Grid panel may first be opened while the terminal is away: it then shows the targets that were read before. */
function useGridTargets(): void {
  useTool("list_grids", undefined, 10_000, useGridCount() > 0);
}

/** What the screen does without showing anything. */
export function Errands(): null {
  useNewsNotices();
  useFirstTab();
  useGridTargets();
  const account = useAccountKey();
  useLayoutEffect(() => followMainChart(account), [account]);
  return null;
}
