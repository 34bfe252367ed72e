import { t } from "../../shared/i18n/t.ts";
import { useTool } from "../base/data/use-tool.ts";
import { type CalendarEvent, highImpactSoon, relativeMinutesText, useCountedDown } from "../news/news.ts";

/** The releases that move the price of an order's symbol now, on the account that the order is for. */
function useSlipNews(symbol: string | undefined, account?: string): CalendarEvent[] {
  const args = { symbol, hours_ahead: 3, hours_back: 1, min_importance: "high", account } as const;
  const { data, stale } = useCountedDown(useTool("get_economic_calendar", args, 0, Boolean(symbol)));
  return stale ? [] : highImpactSoon(data?.events);
}

/** The nearest release that moves the symbol's price, if there is one about now. */
export function SlipNews({ symbol, account }: { symbol: string | undefined; account: string | undefined }) {
  const [next, ...others] = useSlipNews(symbol, account);
  if (!next) return null;
  const { currency, event, minutes_from_now } = next;
  return (
    <p className="slip-caution" role="status">
      {t("Berita besar {currency} {when}: {event}. Spread bisa melebar dan harga bergerak cepat.", {
        currency,
        when: relativeMinutesText(minutes_from_now),
        event,
      })}
      {others.length > 0 && ` ${t("(+{n} berita besar lain)", { n: others.length })}`}
    </p>
  );
}
