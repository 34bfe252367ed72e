import { t } from "../../shared/i18n/t.ts";
import { closedSince } from "../account/closed-profit.ts";
import { useServerClockOffset } from "../account/server-clock.ts";
import { useTradeProfit } from "../account/use-trade-profit.ts";
import { useAccountKey } from "../base/state/account-key.ts";
import { result, type SlipUnits } from "./figures.ts";
import type { SlipPreview } from "./preview.ts";
import { closedTickets } from "./preview-now.ts";
import { SlipRows } from "./rows.tsx";

/** Deals are told to the second, and the broker's clock is known a little less exactly. */
const CLOCK_ERROR_MS = 2000;

interface SlipClosedResultProps {
  preview: SlipPreview;
  since: number;
  units: SlipUnits;
  account: string | undefined;
}

/** What the closing came to, as soon as the history tells; only the active account's is at hand. */
export function SlipClosedResult({ preview, since, units, account }: SlipClosedResultProps) {
  const tickets = closedTickets(preview);
  const isActive = useAccountKey() === account;
  const deals = useTradeProfit(isActive && tickets.length > 0)?.deals;
  const offset = useServerClockOffset();
  if (!isActive || !deals || offset === undefined) return null;
  const closed = closedSince(deals, tickets, since + offset - CLOCK_ERROR_MS);
  return closed === undefined ? null : <SlipRows rows={[result(t("Hasil ditutup"), closed, units)]} />;
}
