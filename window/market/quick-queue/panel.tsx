/*
 * Draws the state of a BeastQueue as a strip with a meter, a headline and a status, beside buttons
 * that cancel the waiting clicks or act on the latest problem. The components read the queue's
 * store and call back into the queue, and the outcome returns as new state. Only the element that
 * opened the details is kept here.
 */
import { useState } from "react";
import { t } from "../../../shared/i18n/t.ts";
import { aiConfirm } from "../../base/widgets/ai-marks.ts";
import { Button } from "../../base/widgets/button.tsx";
import { Icon } from "../../base/widgets/icons.tsx";
import { useWaysOn } from "../../slip/ways-on.ts";
import { BeastDetails } from "./details.tsx";
import { latestProblem, marketOrder } from "./job.ts";
import type { BeastQueue } from "./queue.ts";
import { queueSummary, spokenSummary } from "./summary.ts";
import "./panel.css";

/**
 * The queue's rules can change while clicks wait, so the bar is capped: 7 waiting at a limit of 5
 * would be 140%, and is drawn as 100%.
 */
function Meter({ waiting, limit }: { waiting: number; limit: number }) {
  const label = t("Antrean {n} dari {max}", { n: waiting, max: limit });
  return (
    <span className="beast-meter" role="img" aria-label={label} data-full={waiting >= limit || undefined}>
      <span style={{ width: `${Math.min(100, (100 * waiting) / limit)}%` }} />
    </span>
  );
}

function Strip({ queue }: { queue: BeastQueue }) {
  const state = queue.state.use();
  // Serves as both the open flag and the anchor of the details.
  const [opener, setOpener] = useState<Element>();
  const waysOn = useWaysOn();
  const { rules } = queue;
  const problem = latestProblem(state.jobs);
  const { counts, headline, status, bad } = queueSummary(state, rules);
  const close = () => {
    setOpener(undefined);
    queue.listClosed();
  };
  return (
    <div className="beast-panel" {...aiConfirm("order")}>
      <Button
        kind="quiet"
        small
        className="beast-strip"
        title={t("Buka rincian order Beast")}
        aria-haspopup="dialog"
        aria-expanded={opener !== undefined}
        onClick={({ currentTarget }) => (opener ? close() : setOpener(currentTarget))}
      >
        {counts.waiting + counts.flying > 0 && <Meter waiting={counts.waiting} limit={rules.limit} />}
        <b className={counts.unsure > 0 ? "warn" : undefined}>{headline}</b>{" "}
        <span className="beast-status" data-bad={bad || undefined}>
          {status}
        </span>
        <Icon name="caret" size={16} />
      </Button>
      {counts.waiting > 0 && (
        <Button small onClick={queue.cancel}>
          {t("Batalkan")}
        </Button>
      )}
      {waysOn(problem?.reasons, problem?.account, problem && marketOrder(problem)).map(({ label, run }) => (
        <Button
          key={label}
          small
          className="beast-way"
          onClick={() => {
            // Also clears the finished jobs, even where the details were not open, unless an
            // order's fate is unknown.
            close();
            run();
          }}
        >
          {label}
        </Button>
      ))}
      {opener && <BeastDetails queue={queue} anchor={opener} placement="top-end" onClose={close} />}
    </div>
  );
}

/** What became of the clicks; nothing while there are none. */
export function BeastPanel({ queue }: { queue: BeastQueue }) {
  const isShown = queue.state.usePart(({ jobs }) => jobs.length > 0);
  // The status element stays mounted without jobs, since screen readers announce changes within a
  // live region that is already there.
  const spoken = queue.state.usePart((state) => spokenSummary(state, queue.rules));
  return (
    <>
      <span className="unseen" role="status">
        {spoken}
      </span>
      {isShown && <Strip queue={queue} />}
    </>
  );
}
