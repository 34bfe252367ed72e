/*
 * Draws one AI job from top to bottom: a header that can switch to another job, the marks of its
 * phases, its steps, and a footer that depends on whether the job still runs. The job, the clock
 * and the list come in as props, and picking or closing goes back out through callbacks, so the
 * owner decides what is shown. `Steps` runs through the job's steps and gives each to `Step`,
 * which takes its symbol from `markOf`. `Running` offers ways to answer or pause, `Ended` tells
 * the result and where to look next.
 */
import { useLayoutEffect, useRef } from "react";
import type { AiRun, AiRunStep } from "../../shared/ai-activity.ts";
import { t } from "../../shared/i18n/t.ts";
import { localClock } from "../base/format.ts";
import { Button, IconButton } from "../base/widgets/button.tsx";
import { Icon } from "../base/widgets/icons.tsx";
import { useLayer } from "../base/widgets/layers.ts";
import { showTerminal } from "../panels/open-terminal.ts";
import { usePinState } from "../pin/state.ts";
import { PauseAis } from "../slip/pause-ais.tsx";
import { longPhase, PHASES, phaseMark, runTitle, shortPhase, sourceName } from "./runs.ts";
import "./panel.css";

interface AiPanelProps {
  /** Newest first. */
  runs: readonly AiRun[];
  run: AiRun;
  /**
   * The clock time beside the open line that ends a running job's steps.
   */
  now: number;
  /**
   * Gets a number, although a select's value is a string: the owner looks the job up with `===`,
   * which "3" would never pass for 3.
   */
  onPick(id: number): void;
  onClose(): void;
}

/** One AI job step by step; the window stays usable beside it. */
export function AiPanel({ runs, run, now, onPick, onClose }: AiPanelProps) {
  const panel = useRef<HTMLElement>(null);
  useLayer("beside", panel, onClose);
  return (
    <aside ref={panel} className="ai-panel" aria-label={t("Aktivitas AI")}>
      <header>
        <h2>{t("Aktivitas AI")}</h2>
        {runs.length > 1 && (
          <select
            aria-label={t("Pekerjaan lain")}
            value={run.id}
            onChange={(event) => onPick(Number(event.target.value))}
          >
            {runs.map((one) => (
              <option key={one.id} value={one.id}>
                {localClock(one.started)} {runTitle(one).slice(0, 40)}
              </option>
            ))}
          </select>
        )}
        <IconButton small label={t("Tutup panel")} onClick={onClose}>
          <Icon name="t-no" size={16} />
        </IconButton>
      </header>
      <div className="ai-panel-job" data-ai-echo>
        <h3>{runTitle(run)}</h3>
        <p className="muted">
          {sourceName(run.source)}, {t("mulai {time}", { time: localClock(run.started) })}
        </p>
        <ol className="ai-panel-phases" aria-label={t("Fase: {name}", { name: longPhase(run.phase) })}>
          {PHASES.map((phase) => (
            <li key={phase} data-mark={phaseMark(run, phase)}>
              {shortPhase(phase)}
            </li>
          ))}
        </ol>
      </div>
      <Steps run={run} now={now} />
      <footer data-state={run.state}>
        {run.state === "running" ? <Running run={run} onClose={onClose} /> : <Ended run={run} />}
      </footer>
    </aside>
  );
}

/**
 * A heading stands wherever the phase differs from the step before, so phases 1, 1, 2, 1 get
 * headings at the first, third and fourth step. The first step has none before it and so gets one
 * too.
 */
function Steps({ run, now }: { run: AiRun; now: number }) {
  const list = useRef<HTMLOListElement>(null);
  const { id, steps, dropped } = run;
  // biome-ignore lint/correctness/useExhaustiveDependencies: it follows the job and its number of steps
  useLayoutEffect(() => {
    // Brings the newest step into view before the browser paints. A mere tick of the clock doesn't
    // run this, so someone who has scrolled up to read keeps their place until a step is added or
    // another job is picked.
    list.current?.scrollTo({ top: list.current.scrollHeight });
  }, [id, steps.length]);
  return (
    <ol ref={list} className="ai-panel-steps">
      {dropped && (
        <li className="muted">{t("{n} langkah lama tidak tercantum lagi. Order tetap tercantum.", { n: dropped })}</li>
      )}
      {steps.map((step, i) => (
        <li key={`${step.at} ${step.tool} ${step.what}`}>
          {step.phase !== steps[i - 1]?.phase && <h4>{longPhase(step.phase)}</h4>}
          <Step step={step} />
        </li>
      ))}
      {run.state === "running" && (
        <li className="ai-panel-step muted">
          <time>{localClock(now)}</time>
          <span aria-hidden="true">{run.waiting && "?"}</span>
          <p>{run.waiting ? t("Menunggu jawaban Anda di Terminal") : t("AI sedang berpikir")}</p>
        </li>
      )}
    </ol>
  );
}

/**
 * `unsure` is asked first, so it wins over `ok` whichever value that has. The symbol is hidden
 * from screen readers, and `said` gives them the same in words; a step that went well needs none.
 */
function markOf({ ok, unsure }: AiRunStep): { mark: string; look?: string; said?: string } {
  if (unsure) return { mark: "?", look: "ai-panel-unsure", said: t("belum pasti") };
  return ok ? { mark: "✓" } : { mark: "×", look: "ai-panel-failed", said: t("gagal") };
}

function Step({ step }: { step: AiRunStep }) {
  // Without the default, a step that went well would get the word "undefined" as a class.
  const { mark, look = "", said } = markOf(step);
  return (
    <div className={`ai-panel-step ${look}`}>
      <time>{localClock(step.at)}</time>
      <span aria-hidden="true">{mark}</span>
      <p>
        {step.what}
        {said && <span className="unseen">, {said}</span>}
        {step.more && <span className="ai-panel-more">{step.more}</span>}
      </p>
    </div>
  );
}

function Running({ run, onClose }: { run: AiRun; onClose(): void }) {
  const pin = usePinState();
  // Then the pause control stands here in place of the link to the settings. While the PIN's state
  // isn't known yet, this is falsy and the link shows.
  const asksPin = pin?.set && pin.cfg.ask.ai && !pin.granted;
  // Shared by two buttons of which at most one shows: the first needs a waiting job, the second
  // one that isn't waiting.
  const openTerminal = () => {
    onClose();
    showTerminal();
  };
  return (
    <>
      <p>
        {run.waiting
          ? t("AI bertanya dan menunggu jawaban Anda di Terminal.")
          : t("Sedang berjalan. Batas risiko Anda tetap berlaku.")}
      </p>
      <div className="ai-panel-actions">
        {run.waiting && (
          <Button kind="main" onClick={openTerminal}>
            {t("Jawab di Terminal")}
          </Button>
        )}
        {run.source === "terminal" && !run.waiting && <Button onClick={openTerminal}>{t("Buka Terminal")}</Button>}
        {asksPin ? (
          <PauseAis />
        ) : (
          // biome-ignore lint/a11y/useValidAnchor: the link does lead somewhere; its click only closes the panel, which would cover the target
          <a href="#/pengaturan/ai/jeda" onClick={onClose}>
            {t("Ke jeda order AI")}
          </a>
        )}
      </div>
    </>
  );
}

/**
 * A state without an entry gives no class, and its result stands in the normal colour.
 */
const TONES: Partial<Record<AiRun["state"], string>> = { failed: "loss", unknown: "warn" };

/**
 * Counts the dropped steps too: 40 listed and 12 dropped make 52. A job without an end time shows
 * when it was last updated.
 */
function Ended({ run }: { run: AiRun }) {
  return (
    <>
      <p className={TONES[run.state]}>
        <b>{run.result}</b>
      </p>
      {run.reason && <p>{run.reason}</p>}
      <p className="muted">
        {t("{n} langkah, selesai {time}", {
          n: run.steps.length + (run.dropped ?? 0),
          time: localClock(run.ended ?? run.updated),
        })}
      </p>
      {run.state === "failed" && <a href="#/pengaturan/order/risk-limits">{t("Atur batas risiko")}</a>}
      {run.state === "unknown" && <a href="#/ringkasan">{t("Lihat posisi")}</a>}
    </>
  );
}
