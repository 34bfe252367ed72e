import { t } from "../../shared/i18n/t.ts";
import { relativeMinutesText } from "../frame/news.ts";
import { useSlipNews } from "./slip-support.ts";

/** The next release that moves the symbol's price, if there is one about now. */
export function SlipNews({ symbol, account }: { symbol: string | undefined; account: string | undefined }) {
  const [next] = useSlipNews(symbol, account);
  if (!next) return null;
  const { currency, event, minutes_from_now } = next;
  return (
    <p className="slip-caution" role="status">
      {t("Berita besar {currency} {when}: {event}. Spread bisa melebar dan harga bergerak cepat.", {
        currency,
        when: relativeMinutesText(minutes_from_now),
        event,
      })}
    </p>
  );
}
