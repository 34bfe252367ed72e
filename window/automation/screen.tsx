/*
 * Shows what acts by itself, in a table of running AI jobs, tasks, conditional orders, alerts and
 * trade plans, with further tabs filled by other features. `Automations` reads the records, turns
 * each into a `Listed` and lets the chosen tab pick the rows. A row's button goes through `act`,
 * which puts a refusal above the table, or opens a question or dialog held in state here. The
 * figures per account feed the notes on what acts without having a row, so that an empty table
 * isn't taken for an account at rest.
 */
import { Fragment, type ReactNode, useEffect, useState } from "react";
import { type Phrase, t } from "../../shared/i18n/t.ts";
import { isFor } from "../../shared/refusals/refusals.ts";
import { failed } from "../../shared/result.ts";
import { type Armed, armedText, type KeptByExpert, type WhileAway } from "../account/armed.ts";
import { Elsewhere } from "../account/elsewhere.tsx";
import { TerminalBlock } from "../account/terminal-block.tsx";
import { UnkeptPause } from "../account/unkept-pause.tsx";
import { useAiRuns } from "../ai/use-ai-runs.ts";
import { opensTeamCase } from "../alerts/records.ts";
import { priceAlerts } from "../alerts/store.ts";
import { useApp } from "../base/app-context.ts";
import { callTool } from "../base/data/call-tool.ts";
import { useTool } from "../base/data/use-tool.ts";
import { askedTab } from "../base/routes.ts";
import { unlessHeld } from "../base/state/held-presses.ts";
import { aiConfirm } from "../base/widgets/ai-marks.ts";
import { Button } from "../base/widgets/button.tsx";
import { EmptyLine, EmptyState } from "../base/widgets/empty-state.tsx";
import { ErrorText } from "../base/widgets/error-text.tsx";
import { Page, PageHead } from "../base/widgets/page.tsx";
import { SegmentedChoice } from "../base/widgets/segmented-choice.tsx";
import { EaMissingState } from "../connection/wait.tsx";
import { overviewTab } from "../orders/overview-tab.ts";
import { openTerminalOnMarket } from "../panels/open-terminal.ts";
import { UnreachedOrders } from "../settings/unreached-orders.tsx";
import { selectedCase } from "../team/selection.ts";
import { useWaitingFindings, useWatchCount } from "../watches/use-watch-board.ts";
import { useKeptByExperts } from "./kept-by-expert.ts";
import { AutomationNotes } from "./notes.tsx";
import { type Early, type GoesOn, GoesOnQuestion, RunNowQuestion } from "./questions.tsx";
import { type Act, AlertRow, ConditionalRow, JobRow, PlanRow, TaskRow } from "./rows.tsx";
import { TaskScheduleDialog } from "./schedule-dialog.tsx";
import { HOSTED_TABS, type HostedTab } from "./tabs.ts";
import { canCancel, conditionalBlock, isOpenPlan, type Task } from "./texts.ts";
import "./screen.css";

/**
 * Apart from "all", each id is also a key of `kinds` in `Automations`, which is how a tab finds
 * its rows. Alerts have no tab of their own and are listed under "all".
 */
const TABLE_TABS = [
  { id: "all", name: "Semua" },
  { id: "run", name: "Sedang berjalan" },
  { id: "plan", name: "Rencana trade" },
  { id: "cond", name: "Order bersyarat" },
  { id: "task", name: "Tugas terjadwal" },
] as const satisfies { id: string; name: Phrase }[];

type TableTab = (typeof TABLE_TABS)[number]["id"];
type Tab = TableTab | HostedTab["id"];

/**
 * Matches the hosted tabs alone. Anything else that `askedTab` may hold, such as the "grid" set
 * further down for another screen, gives undefined.
 */
const tabAskedFor = () => HOSTED_TABS.find(({ id }) => id === askedTab.get())?.id;

/** Opens on "all", or on the tab that was asked for. A tab can also be asked for while the screen is open. */
function useTab(): [Tab, (tab: Tab) => void] {
  // Reads the request without clearing it, since a state initializer should have no side effects;
  // the effect below clears it.
  const [tab, setTab] = useState<Tab>(() => tabAskedFor() ?? "all");
  useEffect(() => {
    const follow = () => {
      const asked = tabAskedFor();
      // Another screen's may be asked for from this one.
      if (!asked) return;
      // Cleared once it is followed, or the screen would open on the same tab again the next time.
      setTab(asked);
      askedTab.clear();
    };
    // Called once by hand, because a request made before the subscription wouldn't be reported to
    // it.
    follow();
    return askedTab.subscribe(follow);
  }, []);
  return [tab, setTab];
}

/** `count`: undefined while it isn't known. */
const Counted = ({ name, count }: { name: Phrase; count: number | undefined }) => (
  <>
    {t(name)} <span className="automation-count">{count ?? "…"}</span>
  </>
);

/**
 * A component for each tab, so that its `useCount` hook has a fixed place instead of being called
 * in a loop of the screen.
 */
const HostedLabel = ({ name, useCount }: HostedTab) => <Counted name={name} count={useCount()} />;

/** Not all that acts has rows in the table: while there is some of it, this must not say that nothing acts. */
function NothingYet({ besides, onWatches }: { besides: boolean; onWatches(): void }) {
  // A count that isn't known yet is taken as 0, so the wording and the link are those for no
  // watches until it arrives.
  const watches = useWatchCount() ?? 0;
  const nothing = watches > 0 ? t("Belum ada otomasi selain pantauan.") : t("Belum ada otomasi.");
  return (
    <EmptyState
      title={besides ? t("Belum ada otomasi lain.") : nothing}
      action={
        <>
          <Button onClick={openTerminalOnMarket}>{t("Buka Pasar dan Terminal")}</Button>
          <button type="button" className="link" onClick={onWatches}>
            {watches > 0 ? t("Lihat pantauan") : t("Atau buat pantauan")}
          </button>
        </>
      }
    >
      {t(
        'Minta AI di Terminal, misalnya: "setiap hari kerja pukul 08.30 beri saya briefing XAUUSD" atau "BUY 0,04 XAUUSD bila H1 menutup di atas 3.260". Hasilnya muncul di sini.',
      )}
    </EmptyState>
  );
}

/**
 * The `Armed` figures are partial because an account may have no entry in the list that was read.
 */
interface BesidesTableProps extends Partial<Armed>, KeptByExpert, WhileAway {
  onWatches?(): void;
}

/**
 * Sets to 0 what the table has rows for. An account with two tasks and one watch is thus described
 * by its watch alone, and the text is empty if nothing else is left.
 */
const besidesTable = (here: Omit<BesidesTableProps, "onWatches">): string =>
  armedText({ ...here, conditional_orders: 0, orders_out: 0, scheduled_tasks: 0, alerts_out: 0 });

/** What acts on this account without a row in the table: who cancels every row must not think that nothing acts. */
function BesidesTable({ onWatches, ...here }: BesidesTableProps) {
  // The figures decide which links are shown; the sentence itself comes from `besidesTable`.
  const { watches = 0, team_cases = 0 } = here;
  const stops = here.auto_stops + here.stops_out + here.stops_unseen;
  const targets = here.grid_targets + here.targets_out + here.targets_unseen;
  const { active, go } = useApp();
  const what = besidesTable(here);
  if (!active || !what) return null;
  // In this and the next two handlers the target's state is set before `go`, so that the other
  // screen finds it when it opens.
  const toPositions = () => {
    overviewTab.set("posisi");
    go("ringkasan");
  };
  const toCases = () => {
    selectedCase.clear();
    go("tim");
  };
  // "grid" is no hosted tab, so `useTab` of this screen leaves the request in place for the other
  // one.
  const toGrids = () => {
    askedTab.set("grid");
    go("pasar");
  };
  return (
    <div className="automation-notes">
      <p className="automation-warning">
        {t("Di akun {label}: {what}.", { label: active.label, what })}{" "}
        {watches > 0 && onWatches && (
          <button type="button" className="link" onClick={onWatches}>
            {t("Lihat pantauan")}
          </button>
        )}{" "}
        {team_cases > 0 && (
          <button type="button" className="link" onClick={toCases}>
            {t("Lihat di Tim")}
          </button>
        )}{" "}
        {stops > 0 && (
          <button type="button" className="link" onClick={toPositions}>
            {t("Lihat posisi")}
          </button>
        )}{" "}
        {targets > 0 && (
          <button type="button" className="link" onClick={toGrids}>
            {t("Buka panel Grid")}
          </button>
        )}
      </p>
    </div>
  );
}

function Table({ rows, loading }: { rows: readonly ReactNode[]; loading: boolean }) {
  // Loading matters only while there are no rows: a table that has some keeps showing them.
  if (rows.length === 0) return <EmptyLine>{loading ? t("Memuat…") : t("Tidak ada di jenis ini.")}</EmptyLine>;
  return (
    <div className="automation-list">
      <table className="automation-table">
        <thead>
          <tr>
            <th>{t("Jenis")}</th>
            <th>{t("Isi")}</th>
            <th>{t("Kapan")}</th>
            <th>Status</th>
            <th>
              <span className="unseen">{t("Tindakan")}</span>
            </th>
          </tr>
        </thead>
        <tbody {...aiConfirm("position")}>{rows}</tbody>
      </table>
    </div>
  );
}

interface Listed {
  /**
   * Begins with the kind, since ids of different lists can be equal: task 3 and plan 3 stand
   * together under "all" as `task3` and `plan3`.
   */
  key: string;
  /**
   * Whether it may still act. This decides its place in the table and whether the warnings about
   * blocks are worth showing.
   */
  waits: boolean;
  row: ReactNode;
}

/**
 * What waits stands above what has ended. What ends while the screen is shown stays where it is: the next row's buttons
 * would come under the hand.
 */
function useWaitingFirst(): (rows: readonly Listed[]) => ReactNode[] {
  // Held in state for its identity alone: it is filled while rendering, and adding a key must not
  // cause another render.
  const [first] = useState(() => new Set<string>());
  return (rows) => {
    // Keys are added and never removed. If A and C wait and B has ended, the order is A, C, B, and
    // it remains so when A ends. What had ended before it was first shown goes below.
    for (const { key, waits } of rows) if (waits) first.add(key);
    // Filtering keeps the given order within both groups.
    const [above, below] = [true, false].map((waited) => rows.filter(({ key }) => first.has(key) === waited));
    return [...above, ...below].map(({ key, row }) => <Fragment key={key}>{row}</Fragment>);
  };
}

/** Everything that acts by itself: its user can follow and stop it here without asking an AI. */
export function AutomationScreen() {
  // Decided outside `Automations`, so that none of its reads start while this state is shown.
  const { status } = useApp();
  return status?.startFailed ? <EaMissingState what={t("Otomasi")} /> : <Automations />;
}

function Automations() {
  const { connected, accounts, active } = useApp();
  const [tab, setTab] = useTab();
  const [refusal, setRefusal] = useState<string>();
  const [edited, setEdited] = useState<Task>();
  const [early, setEarly] = useState<Early>();
  const [goesOn, setGoesOn] = useState<GoesOn>();
  // Once the terminal is back, it no longer stands in the way of what was refused.
  useEffect(() => {
    if (connected) setRefusal(undefined);
  }, [connected]);
  const list = useTool("list_automations", { kind: "all", only_waiting: false }, 4000);
  const planned = useTool("get_trade_plans", { status: "all", limit: 50 }, 6000, active !== undefined);
  const plans = planned.data?.plans ?? [];
  // Without an active account the plans' own flag is left out, so it can't hold the table at its
  // loading text.
  const loading = list.loading || (active !== undefined && planned.loading);
  const waitingFirst = useWaitingFirst();
  // A job that has ended drops out of the table, unlike a task or an order, which stays with its
  // last status.
  const jobs = useAiRuns().runs.filter(({ state }) => state === "running");
  const tasks = list.data?.scheduled_tasks ?? [];
  const orders = list.data?.conditional_orders ?? [];
  const armed = list.data?.armed ?? [];
  const keptBy = useKeptByExperts(accounts, armed);
  const findings = useWaitingFindings();
  // One entry for each account, also for one without armed figures. What an expert keeps is taken
  // off the conditional orders so that it isn't counted twice: three orders with one in
  // `orders_out` become 2 and 1. The corrected figure must come after the spreads, or the first
  // would win.
  const everywhere = accounts.map((one) => {
    const own = armed.find(({ account }) => account === one.key);
    const kept = keptBy(one);
    const conditional_orders = (own?.conditional_orders ?? 0) - kept.orders_out;
    return { ...own, ...kept, conditional_orders, findings: findings[one.key], account: one.key };
  });
  // Undefined while no account is active: the note beside the table is then left out, and
  // `anyWaits` rests on the rows.
  const here = everywhere.find(({ account }) => account === active?.key);
  /** The table has the tasks and the alerts of every account, and the conditional orders too while none is active. */
  const elsewhere = everywhere.map(({ scheduled_tasks: _, ...one }) => ({
    ...one,
    ...(!active && { conditional_orders: 0, orders_out: 0 }),
  }));
  // An alert that doesn't open a team case isn't listed here.
  const alerts = priceAlerts.use().filter(opensTeamCase);

  const act: Act = (call) => {
    // An earlier refusal would otherwise read as the answer to this press.
    setRefusal(undefined);
    // A call that throws ends up as a refusal too, so the user sees a text either way.
    void unlessHeld(call)
      .catch(failed)
      .then((answer) => answer.ok || setRefusal(answer.error));
  };
  // The first try goes without `twice`. If it is refused because the task has begun, the user is
  // asked, and a yes comes back here with `twice` set.
  const start = (task: Task, twice?: true) => {
    setEarly(undefined);
    act(async () => {
      const answer = await callTool("update_task", { id: task.id, run_now: true, twice });
      // It may have begun since the row was read, also by another's press.
      if (answer.ok || !isFor(answer.why, "task_begun")) return answer;
      // The refusal has become a question, so the answer counts as ok; otherwise `act` would show
      // the same text as an error as well.
      setEarly({ task, title: t("Jalankan dua kali?"), text: answer.error, twice: true });
      return { ok: true };
    });
  };
  // The order of the keys is the order of the kinds under "all", before waiting rows are moved up.
  // An order with `maybe_sent` counts as waiting whatever its status: a cancelled one may still be
  // sent.
  const kinds = {
    run: jobs.map((job) => ({ key: `run${job.id}`, waits: true, row: <JobRow job={job} /> })),
    task: tasks.map((task) => ({
      key: `task${task.id}`,
      waits: canCancel(task),
      row: <TaskRow task={task} act={act} onEdit={setEdited} onRunNow={setEarly} start={start} onGoesOn={setGoesOn} />,
    })),
    cond: orders.map((order) => ({
      key: `cond${order.id}`,
      waits: order.status === "pending" || order.maybe_sent !== undefined,
      row: <ConditionalRow order={order} act={act} />,
    })),
    alert: alerts.map((alert) => ({
      key: `alert${alert.id}`,
      waits: alert.state === "active" || alert.state === "paused",
      row: <AlertRow alert={alert} act={act} />,
    })),
    plan: plans.map((plan) => ({
      key: `plan${plan.id}`,
      waits: isOpenPlan(plan),
      row: <PlanRow plan={plan} act={act} />,
    })),
  };
  const rows: Record<TableTab, Listed[]> = { ...kinds, all: Object.values(kinds).flat() };
  // The ids of both lists differ, so a tab finds either a table or a hosted pane, and this decides
  // which is drawn.
  const table = TABLE_TABS.find(({ id }) => id === tab);
  const hosted = HOSTED_TABS.find(({ id }) => id === tab);
  // The refusal goes first, as it answers what the user has just pressed.
  const error = refusal ?? list.error;
  // An order that tells its own block makes the general notice a repetition. A hosted pane has no
  // such rows, so the notice stays there.
  const isToldInRows = !hosted && orders.some((order) => conditionalBlock(order));
  // Also true without a waiting row if the active account has something armed, such as a watch.
  const anyWaits = rows.all.some(({ waits }) => waits) || Boolean(here && armedText(here));

  // A tab's count shows "…" only while it has no rows and loading goes on; after that an empty one
  // shows 0. `NothingYet` gets the figures with `watches` at 0, because it speaks of the watches
  // itself. The dialog is given the task as last read, looked up by id, and falls back to the
  // row's copy if the task has left the list.
  return (
    <Page className="automation">
      <PageHead
        title={t("Otomasi")}
        views={
          <SegmentedChoice
            label={t("Jenis otomasi")}
            value={tab}
            options={[
              ...TABLE_TABS.map(({ id, name }) => ({
                value: id,
                label: <Counted name={name} count={rows[id].length || (loading ? undefined : 0)} />,
              })),
              ...HOSTED_TABS.map((one) => ({ value: one.id, label: <HostedLabel {...one} /> })),
            ]}
            onChange={setTab}
          />
        }
      />
      {error && <ErrorText>{error}</ErrorText>}
      <UnreachedOrders />
      {anyWaits && !isToldInRows && <TerminalBlock />}
      {/* The watches' own cards say so. */}
      {table && anyWaits && <UnkeptPause />}
      <Elsewhere armed={elsewhere} />
      {/* Where the table is empty, what stands in its place leads to the watches. */}
      {table && here && <BesidesTable {...here} onWatches={rows.all.length > 0 ? () => setTab("pt") : undefined} />}
      {hosted && <hosted.Pane />}
      {table &&
        (rows.all.length === 0 && !loading ? (
          <NothingYet
            besides={
              active ? Boolean(here && besidesTable({ ...here, watches: 0 })) : elsewhere.some((one) => armedText(one))
            }
            onWatches={() => setTab("pt")}
          />
        ) : (
          <Table rows={waitingFirst(rows[table.id])} loading={loading} />
        ))}
      <AutomationNotes {...{ tasks, orders, armed }} />
      {edited && (
        <TaskScheduleDialog
          task={tasks.find(({ id }) => id === edited.id) ?? edited}
          onClose={() => setEdited(undefined)}
        />
      )}
      {early && (
        <RunNowQuestion {...early} onNo={() => setEarly(undefined)} onYes={() => start(early.task, early.twice)} />
      )}
      {goesOn && <GoesOnQuestion going={goesOn} onClose={() => setGoesOn(undefined)} />}
    </Page>
  );
}
