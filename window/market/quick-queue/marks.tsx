import { useState } from "react";
import type { Side } from "../../../core/bridge/records.ts";
import { t } from "../../../shared/i18n/t.ts";
import { sideName } from "../../base/type-name.ts";
import { AI_ALLOW } from "../../base/widgets/ai-marks.ts";
import { Icon, type IconName } from "../../base/widgets/icons.tsx";
import type { QuickMode } from "../../slip/quick-settings.ts";
import { BeastDetails } from "./details.tsx";
import { type BeastJob, isLive, latestProblem } from "./job.ts";
import type { BeastQueue } from "./queue.ts";
import "./marks.css";

function badgeText(all: readonly BeastJob[], symbol: string, side: Side): string {
  const isHere = (job: BeastJob) => job.symbol === symbol && job.side === side;
  const problem = latestProblem(all);
  return String(all.filter(isHere).filter(isLive).length || (problem && isHere(problem) ? "!" : ""));
}

interface BadgeProps {
  queue: BeastQueue;
  symbol: string;
  side: Side;
}

function Badge({ queue, symbol, side }: BadgeProps) {
  const text = queue.state.usePart(({ jobs }) => badgeText(jobs, symbol, side));
  const [isOpen, setOpen] = useState(false);
  const close = () => {
    setOpen(false);
    queue.listClosed();
  };
  const name = t("Buka rincian order Beast");
  return (
    <>
      <button
        type="button"
        className="beast-badge"
        data-side={side}
        data-bad={text === "!" || undefined}
        aria-label={name}
        title={name}
        aria-haspopup="dialog"
        aria-expanded={isOpen}
        // The keyboard has the strip below the chart for this, and goes from Sell to Buy as ever.
        tabIndex={-1}
        onClick={() => setOpen(true)}
        {...AI_ALLOW}
      >
        {text}
      </button>
      {/* It hangs below Sell or Buy, never over them: a second press on its own buttons would send. */}
      {isOpen && <BeastDetails queue={queue} placement="bottom" onClose={close} />}
    </>
  );
}

/**
 * On the corner of Sell or Buy: how many of its clicks are under way, or that the last one went wrong. Never inside that
 * button: a press on it only shows the list, and must not send.
 */
export function BeastBadge(props: BadgeProps) {
  return props.queue.state.usePart(({ jobs }) => jobs.length > 0) && <Badge {...props} />;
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
