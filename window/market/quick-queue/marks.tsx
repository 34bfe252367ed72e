import type { Side } from "../../../core/bridge/records.ts";
import { sideName } from "../../base/type-name.ts";
import { Icon, type IconName } from "../../base/widgets/icons.tsx";
import type { QuickMode } from "../../slip/quick-settings.ts";
import { type BeastJob, isLive, latestProblem } from "./job.ts";
import type { BeastQueue } from "./queue.ts";
import "./marks.css";

function badgeText(all: readonly BeastJob[], symbol: string, side: Side): string {
  const isHere = (job: BeastJob) => job.symbol === symbol && job.side === side;
  const problem = latestProblem(all);
  return String(all.filter(isHere).filter(isLive).length || (problem && isHere(problem) ? "!" : ""));
}

/** On a button: how many of its clicks are under way, or that the last one went wrong. */
export function BeastBadge({ queue, symbol, side }: { queue: BeastQueue; symbol: string; side: Side }) {
  const text = queue.state.usePart(({ jobs }) => badgeText(jobs, symbol, side));
  if (!text) return null;
  return (
    <span className="beast-badge" data-bad={text === "!" || undefined}>
      {text}
    </span>
  );
}

const MODE_ICONS: Record<QuickMode, IconName> = { slip: "receipt", one: "r-executor", beast: "bolts" };

/** On a button: its direction, and what a click on it does. */
export function TradeModeCaption({ side, mode }: { side: Side; mode: QuickMode }) {
  return (
    <span className="trade-mode-caption" data-mode={mode === "one" ? "oneclick" : mode} aria-hidden="true">
      <Icon name={side === "BUY" ? "up" : "down"} size={12} />
      {sideName(side)}
      <Icon name={MODE_ICONS[mode]} size={12} />
    </span>
  );
}
