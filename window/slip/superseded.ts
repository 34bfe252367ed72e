import { deedOf } from "../../shared/deed.ts";
import { closedPosition, levelsSet, type SlipPreview, stepTickets } from "./preview.ts";

/** What lies at the broker and is closed, changed or cancelled. */
export const ticketsOf = ({ about, held = [], steps }: SlipPreview): readonly number[] =>
  about.ticket ? [about.ticket] : [...held.map(({ ticket }) => ticket), ...stepTickets(steps)];

/** An automatic stop is set as a whole. */
const changesOf = (change: SlipPreview): readonly string[] =>
  change.about.action === "auto" ? ["auto"] : levelsSet(change);

const closesPart = ({ volume = Number.POSITIVE_INFINITY, ...preview }: SlipPreview): boolean =>
  volume < (closedPosition(preview)?.volume ?? 0);

/**
 * Whether nothing of what a change or cancel did holds any more once the `later` request has gone through. What a close has
 * brought stays so.
 */
export function isSuperseded(earlier: SlipPreview, later: SlipPreview): boolean {
  const [deed, next] = [deedOf(earlier), deedOf(later)];
  const [tickets, those] = [ticketsOf(earlier), ticketsOf(later)];
  if (!deed || !next || deed === "close" || tickets.length === 0) return false;
  if (!tickets.every((ticket) => those.includes(ticket))) return false;
  if (next !== "change") return !closesPart(later);
  const changes = changesOf(later);
  return deed === "change" && changesOf(earlier).every((change) => changes.includes(change));
}
