import { memo, useState } from "react";
import { t } from "../../../shared/i18n/t.ts";
import { aiConfirm } from "../../base/widgets/ai-marks.ts";
import { Button } from "../../base/widgets/button.tsx";
import { Icon } from "../../base/widgets/icons.tsx";
import { Popover } from "../../base/widgets/popover.tsx";
import { useWaysOn } from "../../slip/ways-on.ts";
import { type BeastJob, beastJobText, JOB_GROUPS, latestProblem, marketOrder, orderName } from "./job.ts";
import type { BeastQueue, QueueRules } from "./queue.ts";
import { queueSummary, spokenSummary } from "./summary.ts";
import "./panel.css";

const JobRow = memo(({ job, limit, ageSec }: QueueRules & { job: BeastJob }) => (
  <li data-group={JOB_GROUPS[job.st]}>
    <span className="beast-id">#{job.id}</span> <b>{orderName(job)}</b>{" "}
    <span>
      {job.symbol}: {beastJobText(job, limit, ageSec)}
    </span>
  </li>
));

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
  const [opener, setOpener] = useState<Element>();
  const waysOn = useWaysOn();
  const { rules } = queue;
  const problem = latestProblem(state.jobs);
  const { counts, headline, status, bad, detailHead } = queueSummary(state, rules);
  /** Closing the list also clears it, unless an order's fate is unknown. */
  const close = () => {
    setOpener(undefined);
    if (counts.unsure === 0) queue.clear();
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
            close();
            run();
          }}
        >
          {label}
        </Button>
      ))}
      {opener && (
        <Popover
          label={t("Rincian order Beast")}
          anchor={opener}
          placement="top-end"
          className="beast-details"
          onClose={close}
        >
          <header>
            <b>{detailHead}</b>
            <Button kind="quiet" small onClick={queue.clear}>
              {t("Bersihkan")}
            </Button>
            <Button kind="quiet" small onClick={close}>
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
      )}
    </div>
  );
}

/** What became of the clicks; nothing while there are none. */
export function BeastPanel({ queue }: { queue: BeastQueue }) {
  const isShown = queue.state.usePart(({ jobs }) => jobs.length > 0);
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
