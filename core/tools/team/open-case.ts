import { z } from "zod";
import { noOrderWords, wantsNoOrder } from "../../../shared/no-order.ts";
import { because, Refusal, refuse, toAi, toUser, unfit } from "../../../shared/refusals/refusals.ts";
import { MAX_TEAM_REQUEST, teamMode } from "../../../shared/team.ts";
import { keepFigures } from "../../accounts/recording.ts";
import { TASK_REPEATS, type TeamRequest } from "../../automation/records.ts";
import { askedSchedule, HHMM, SCHEDULE_HELP, scheduleInput } from "../../automation/schedule.ts";
import type { Broker } from "../../broker/broker.ts";
import { type Persist, persistence } from "../../broker/line.ts";
import { isOffered, resolveSymbol } from "../../broker/symbol-names.ts";
import { byAi, chatTalk, lastingName, sourceOf, theCall } from "../../call/call.ts";
import { flat } from "../../desks/flat.ts";
import { leftByAi, writtenOf } from "../../desks/own-words.ts";
import { sentences } from "../../report/page/format.ts";
import { notAllowed, symbolAllowed } from "../../risk/checks.ts";
import { givenUp } from "../../risk/halt.ts";
import type { Runtime } from "../../runtime.ts";
import { tidyRequest } from "../../team/plan.ts";
import { today } from "../../team/report.ts";
import { checkRequest, MAX_CASES } from "../../team/store.ts";
import { ct } from "../../text/ct.ts";
import { noteCase } from "../agent/started.ts";
import { addTask, besideTask, type TaskTime } from "../agent/tasks.ts";
import { FROM_WINDOW } from "../listing.ts";
import { symbolText } from "../symbol-text.ts";
import { defineTool } from "../tool.ts";
import { withUsersWords } from "../users-words.ts";
import { caseLeft } from "../work-left.ts";
import { caseView } from "./case-view.ts";

const later = {
  in_minutes: z.int().min(1).max(10_080).optional().describe("Open the case this many minutes from now"),
  at_wib: z.string().regex(HHMM).optional().describe("Open the case at this WIB clock time (HH:MM) instead of now"),
  repeat: z.enum(TASK_REPEATS).default("once").describe("With at_wib: once (default), daily or weekdays"),
  schedule: scheduleInput.optional().describe(`Open the case on a schedule instead. ${SCHEDULE_HELP}`),
};

/**
 * An AI may leave a case's order to the user, but not take from the user what the setting leaves to them. Whatever mode was
 * chosen, a request that wants no order never ends in one that the program sends.
 */
export function askedMode(
  { mode, request }: Pick<TeamRequest, "mode" | "request">,
  byAi: boolean,
): TeamRequest["mode"] {
  if (wantsNoOrder(request)) return "advisor";
  return byAi && mode === "auto" ? undefined : mode;
}

function asWritten({
  symbol,
  mode,
  request: told,
}: Pick<TeamRequest, "symbol" | "mode" | "request">): Pick<TeamRequest, "mode" | "request"> & { against?: string } {
  const { text: request, against } = withUsersWords([symbol], told);
  return { mode: against === undefined ? mode : "advisor", request, against };
}

/** For whoever has asked for it: in its user's own words, why a case leaves its order to them. */
const ordersWait = (against: string) =>
  `By the words "${against}" no order is wanted without the user's yes, so its mode is advisor: its order waits for them. Tell them now. If the team is to send it, let them write that it need not ask them; then cancel this case and open it anew.`;

/** The same for its user, who reads it in the case. */
const waitsFor = (said: string) =>
  ct('Order peluang ini menunggu Eksekusi Anda, karena permintaannya berbunyi "{said}".', { said });

/** For a case whose mode isn't that of the settings, which the team's screen shows. */
const asAdvisor = () => ct("Peluang ini berjalan sebagai Penasihat, jadi ordernya menunggu Eksekusi Anda.");

/** Where the price stood when an alert fired, and the levels that the alert watches. */
const reached = z.object({ price: z.number(), levels: z.array(z.number()).min(1) });

/** A case that comes late goes by what the price does now, as the alert itself does after a broken line. */
async function requireStillThere(broker: Broker, symbol: string, { price, levels }: z.output<typeof reached>) {
  const { bid } = await broker.getSymbolInfo(symbol);
  if (levels.some((level) => (bid - level) * (price - level) < 0)) throw refuse("team_alert_price_left", { bid });
}

/** The last case of an alert that fires every time, and since when (ms) the alert's condition has gone on holding. */
const earlier = z.object({ case: z.int(), since: z.number() });

/** What has opened that case still holds: whoever has cancelled it or closed its position since would get the next one within a minute. */
function requireHeldAnew(rt: Runtime, { case: id, since }: z.output<typeof earlier>): void {
  const last = rt.team.get(id);
  // One that still runs has its symbol for itself.
  if (last?.status !== "done") return;
  const isCancelled = rt.team.notes(id).some(({ role, kind }) => role === "user" && kind === "cancelled");
  if (!last.execution && !isCancelled) return;
  const over = Date.parse(last.execution?.closed_at ?? last.updated_at);
  if (over >= since) throw refuse("team_alert_holds_on", { number: id });
}

const atOnce: Persist = (work) => work();

export const openCase = defineTool({
  name: "open_team_case",
  title: "Start a team case",
  description:
    'Tim Trading AI: start one piece of team work on a symbol, which the app then runs by itself. An analyst writes a plan, the risk manager approves, reduces or vetoes it, the app sends the approved order and guards it, and a reviewer writes it up. Answers at once with the case id; follow it with get_team_case. One case per symbol at a time. request is what the user wants, in their own words, e.g. "cari setup sesi London, eksekusi kalau layak". mode advisor needs no permission: it leaves the approved order to the user.',
  does: "writes",
  accounts: "one",
  permission: "none",
  undo: "tasks",
  unasked: "never",
  grave: true,
  leadsToOrders: true,
  input: {
    symbol: symbolText.min(1),
    request: z.string().min(1).max(MAX_TEAM_REQUEST),
    mode: teamMode.optional().describe("Default: the user's setting. Where that is advisor, an AI can't ask for auto"),
    challenger: z
      .boolean()
      .optional()
      .describe("Adds the challenger before the risk review. Default: the user's setting"),
    simulated: z.boolean().optional().describe("true: never sends an order, even with simulation off"),
    ...later,
    origin: z.enum(["alert", "task", "watch"]).optional().meta(FROM_WINDOW),
    task: z.int().optional().meta(FROM_WINDOW),
    reached: reached.optional().meta(FROM_WINDOW),
    earlier: earlier.optional().meta(FROM_WINDOW),
    /** As a watch's AI gives it with what it has found. */
    ask_first: z.string().optional().meta(FROM_WINDOW),
  },
  leaves: ({ mode, in_minutes, at_wib, repeat, schedule, ...asked }, rt) =>
    caseLeft(
      rt,
      { ...asked, mode: asWritten({ ...asked, mode }).mode },
      askedSchedule({ in_minutes, at_wib, repeat, schedule }),
    ),
  async run(
    {
      symbol: asked,
      request: told,
      mode: chosen,
      challenger,
      simulated,
      origin,
      task,
      reached,
      earlier,
      ask_first,
      ...when
    },
    rt,
  ) {
    const { mode: wanted, request, against: theirs } = asWritten({ symbol: asked, mode: chosen, request: told });
    const trigger = lastingName() ?? sourceOf() ?? origin ?? "user";
    const left = leftByAi(ask_first);
    const wish = { mode: left ? "advisor" : wanted, request: writtenOf({ trigger, request }) } as const;
    const mode = askedMode(wish, byAi());
    const { key, broker, guard } = rt.account();
    const { mode: before } = rt.hooks.teamSettings();
    const against = theirs ?? noOrderWords(wish.request);
    const isHeld = against !== undefined && before !== "advisor" && !simulated;
    const wait = isHeld && { orders_wait: ordersWait(against) };
    // An alert or a watch asks only once, so it waits for a line that breaks. A task stays due meanwhile, and asks again.
    const persist = origin === "alert" || origin === "watch" ? persistence(broker) : atOnce;
    let tries = 0;
    const { symbol, isNetting, isAllowed } = await persist(async () => {
      const isLate = tries++ > 0;
      const blocked = rt.hooks.teamBlocked();
      if (blocked) throw refuse("team_held", { why: blocked });
      const symbol = await resolveSymbol(broker, asked);
      if (!(await isOffered(broker, symbol))) {
        throw refuse("team_symbol_unknown", { symbol: asked });
      }
      if (isLate && reached) await requireStillThere(broker, symbol, reached);
      return { symbol, isNetting: await broker.isNetting(), isAllowed: await symbolAllowed(guard, symbol) };
    });
    if (when.in_minutes || when.at_wib || when.schedule) {
      const team = {
        symbol,
        request: tidyRequest(request),
        // A later switch to auto is not meant for what was scheduled before.
        mode: mode ?? before,
        challenger,
        simulated: simulated || undefined,
      };
      const off = simulated ? undefined : rt.hooks.teamSendOff(key);
      // Who promises an order would promise too much.
      const only = off !== undefined && { only_simulates: off };
      return { ...(await scheduleCase(rt, team, when)), ...wait, ...only };
    }

    // Just after its first connection an account's kind isn't noted yet, and a demo's case would only be simulated.
    if (!rt.book.get(key)?.kind) await keepFigures(rt, key);
    const settings = rt.hooks.teamSettings();
    checkDailyLimits(rt);
    const rehearsed = simulated || rt.mode === "DRY_RUN";
    const cantSend = isNetting ? toUser(because("netting_account")) : undefined;
    const whyOff = rehearsed ? undefined : (rt.hooks.teamSendOff(key) ?? cantSend);
    // Whoever has switched to advisor meanwhile means this case, too.
    const { mode: now } = rt.hooks.teamSettings();
    const revoked = theCall().revoked?.();
    if (revoked) throw new Refusal([revoked]);
    if (givenUp()) throw refuse("given_up");
    if (earlier) requireHeldAnew(rt, earlier);
    const opensAs = now === "advisor" && before !== now ? now : (mode ?? now);
    const isOther = opensAs === "advisor" && now === "auto" && !left && !isHeld;
    const opened = rt.team.open(
      {
        symbol,
        request,
        mode: opensAs,
        challenger: challenger ?? settings.challenger,
        simulated: rehearsed || whyOff !== undefined,
        trigger,
        talk: chatTalk(),
        notice: sentences(left, whyOff, isHeld && waitsFor(against), isOther && asAdvisor()),
      },
      settings.maxRunning,
    );
    if (task !== undefined && !byAi()) noteCase(rt, task, opened.id);
    const next = [
      "The team works on its own from here. Read get_team_case for where it stands; do not send an order for this case yourself.",
      !isAllowed && `Tell the user: the app will refuse its plan, since ${toAi(notAllowed(guard.limits, symbol))}.`,
    ];
    return { ...caseView(opened), ...wait, next: next.filter(Boolean).join(" ") };
  },
});

function checkDailyLimits(rt: Runtime): void {
  const { dailyCases, dailyCalls } = rt.hooks.teamSettings();
  if (dailyCases === 0 && dailyCalls === 0) return;
  const { cases, calls } = today(rt.team.list({ limit: MAX_CASES }));
  if (dailyCases > 0 && cases >= dailyCases) throw refuse("team_daily_limit", { of: "cases", most: dailyCases });
  if (dailyCalls > 0 && calls >= dailyCalls) throw refuse("team_daily_limit", { of: "calls", most: dailyCalls });
}

/** The limits apply when the task opens the case. */
async function scheduleCase(rt: Runtime, team: TeamRequest, when: TaskTime) {
  const { in_minutes, at_wib } = when;
  if ([in_minutes, at_wib, when.schedule].filter(Boolean).length > 1) {
    throw unfit("give one of in_minutes, at_wib or schedule, not several");
  }
  if (when.repeat !== "once" && !at_wib) throw unfit("a repeating case needs at_wib");
  checkRequest(team.request);
  const prompt = flat(`Tim Trading AI, ${team.symbol}: ${team.request}`, 1000);
  const { id, runs, repeat } = await addTask(rt, { prompt, team }, when);
  const beside = besideTask(rt, id);
  return {
    scheduled: true as const,
    task_id: id,
    symbol: team.symbol,
    request: team.request,
    mode: team.mode,
    ...runs,
    repeat,
    ...(beside && { also_waiting: beside.also_waiting }),
    note: `${beside ? `${beside.note} ` : ""}The case opens by itself at that time, while the app is open and this account is connected. It is listed by list_automations and removed with cancel_automation.`,
  };
}
