/*
 * Lists the jobs of a quick-order queue in a popover, under a summary and an optional note. It
 * subscribes to the queue's whole state, so each change renders it anew, while the memoised rows
 * limit what is redrawn.
 */
import { memo } from "react";
import { t } from "../../../shared/i18n/t.ts";
import { Button } from "../../base/widgets/button.tsx";
import type { Placement } from "../../base/widgets/floating.tsx";
import { Popover } from "../../base/widgets/popover.tsx";
import { type BeastJob, beastJobText, JOB_GROUPS, orderName } from "./job.ts";
import type { BeastQueue, QueueRules } from "./queue.ts";
import { queueSummary } from "./summary.ts";
import "./details.css";

/**
 * Redrawn only when the job object or one of the rules differs. A job must therefore be replaced
 * when its state changes: one altered in place would keep its old text here.
 */
const JobRow = memo(({ job, limit, ageSec }: QueueRules & { job: BeastJob }) => (
  <li data-group={JOB_GROUPS[job.st]}>
    <span className="beast-id">#{job.id}</span> <b>{orderName(job)}</b>{" "}
    <span>
      {job.symbol}: {beastJobText(job, limit, ageSec)}
    </span>
  </li>
));

interface BeastDetailsProps {
  queue: BeastQueue;
  /** Without one it hangs on the element that it stands in. */
  anchor?: Element;
  placement: Placement;
  /**
   * Called by the popover as well as by the button in the header.
   */
  onClose(): void;
}

/** What became of each click. */
export function BeastDetails({ queue, anchor, placement, onClose }: BeastDetailsProps) {
  const state = queue.state.use();
  const { rules } = queue;
  // The newest job stands first; toReversed makes a copy, so the queue's own order stays as it
  // was.
  return (
    <Popover label={t("Rincian order Beast")} className="beast-details" {...{ anchor, placement, onClose }}>
      <header>
        <b>{queueSummary(state, rules).detailHead}</b>
        <Button kind="quiet" small onClick={queue.clear}>
          {t("Bersihkan")}
        </Button>
        <Button kind="quiet" small onClick={onClose}>
          {t("Tutup")}
        </Button>
      </header>
      {state.note && <p role="alert">{state.note}</p>}
      <ol className="copyable">
        {state.jobs.toReversed().map((job) => (
          <JobRow key={job.id} job={job} {...rules} />
        ))}
      </ol>
    </Popover>
  );
}
