import type { UnseenAlert } from "../../../shared/status.ts";
import type { AlertLogEntry, PriceAlert } from "../../alerts/records.ts";

/**
 * The firings that the user hasn't seen, the window's and the experts', each once: an alert may have a copy at the expert,
 * which tells of the same.
 */
export function alertNews(
  ofExperts: readonly UnseenAlert[],
  log: readonly Pick<AlertLogEntry, "alert" | "name" | "at" | "read">[],
  alerts: readonly Pick<PriceAlert, "id" | "price" | "account">[],
): Pick<UnseenAlert, "text" | "at">[] {
  const ofWindow = log.filter(({ read }) => !read);
  const told = alerts.filter(({ id }) => ofWindow.some(({ alert }) => alert === id));
  const isTold = ({ price: of }: UnseenAlert) =>
    told.some(({ price, account }) => price === of?.level && account === of.account);
  return [...ofExperts.filter((one) => !isTold(one)), ...ofWindow.map(({ name, at }) => ({ text: name, at }))];
}
