import { sum } from "../../core/analysis/sum.ts";
import { t } from "../../shared/i18n/t.ts";
import type { ConfirmResult } from "../../shared/orders.ts";
import { because, isFor, toUser } from "../../shared/refusals/refusals.ts";
import type { Reason } from "../../shared/refusals/wording.ts";
import type { IpcResult } from "../../shared/result.ts";
import type { ExecutionMode } from "../../shared/status.ts";
import { closedBetween } from "../account/closed-profit.ts";
import { lastClockOffset } from "../account/server-clock.ts";
import { problemLine } from "../base/errors.ts";
import { outcomeLine } from "../slip/outcome.tsx";
import { turnedRound } from "../slip/preview.ts";
import { ask } from "../slip/without-slip.ts";
import { PROFIT_FILTERS } from "./close-ask.ts";
import {
  type CloseOutcome,
  type CloseOutside,
  closeOneForReceipt,
  confirmOrGone,
  correctOnceKnown,
  hasChanged,
  openPositions,
  PAGE,
  partText,
  refusalsIn,
  type Sent,
} from "./close-one.ts";
import { gridRestNotes } from "./grid-rest.ts";
import { type FactsOf, type ListedPosition, receiptRowOf } from "./position-rules.ts";
import { CLOCK_ERROR_MS } from "./receipts.ts";

const LOOK_MS = 400;
const QUIET_MS = 6000;
const LONGEST_MS = 30_000;
/** As many as one preview takes. */
const MOST_TOGETHER = 500;

export interface CloseProgress {
  done: number;
  total: number;
  /** What the closed ones brought. */
  sum: number;
  /** All were sent at once: there is nothing left to stop. */
  together: boolean;
}

/** One close action on the positions of one account. */
export interface CloseRun {
  /** As their user has seen them. One that was turned round since stays open. */
  seen: readonly ListedPosition[];
  /** Named in every call: whichever account its user looks at meanwhile, a run goes on here until it is done. */
  account: string;
  /** As its user pressed. */
  mode?: ExecutionMode;
  factsOf: FactsOf;
  /** All that is open was to close: what is still being sent, or has opened since, isn't wanted either. */
  ofAll?: boolean;
  onClosed?(ticket: number): void;
  onProgress?(progress: CloseProgress): void;
  /** Asked before each position that is closed on its own. */
  stopped?(): boolean;
}

/** Those that are meant, as they are when they close. */
type Only = keyof typeof PROFIT_FILTERS;

const countNote = (n: number, text: () => string) => (n > 0 ? [text()] : []);
const profitOf = (rows: readonly { profit: number }[]) => rows.reduce((sum, { profit }) => sum + profit, 0);

interface Skipped {
  ticket: number;
  /** "open": the broker was asked, and hasn't closed it in time. */
  reason: string;
}

/** Closes several positions together. None when they have to be closed one by one. */
export async function closeManyTogether(
  positions: readonly ListedPosition[],
  onlyProfit: boolean,
  run: CloseRun,
  outside = PAGE,
): Promise<CloseOutcome | undefined> {
  if (positions.length < (run.ofAll ? 1 : 2)) return undefined;
  const batches = Array.from({ length: Math.ceil(positions.length / MOST_TOGETHER) }, (_, i) =>
    positions.slice(i * MOST_TOGETHER, (i + 1) * MOST_TOGETHER),
  );
  const answers = await Promise.all(batches.map((batch) => sendTogether(batch, positions, onlyProfit, run, outside)));
  if (!answers.every((answer) => answer !== undefined)) return undefined;

  const lots = new Map(answers.flatMap(({ held }) => held.map(({ ticket, volume }) => [ticket, volume])));
  const closing = positions.map((position) => withLots(position, lots.get(position.ticket)));
  const [told, sent]: Sent[][] = [[], []];
  for (const one of answers.flatMap((answer) => answer.sent)) {
    (one.filled_volume || one.filled_again ? told : sent).push(one);
  }
  const inPart = told.filter((one) => one.filled_volume);
  const rest = answers.flatMap((answer) => answer.rest);
  const refused = answers.flatMap((answer) => answer.refused);
  const unsure = answers.flatMap((answer) => answer.unsure);
  const watched = sent.length > 0 ? await untilClosed(closing, sent, run, outside) : { rows: [], left: [] };
  const unclosed = answers.flatMap((answer) => answer.skipped);
  const skipped = unclosed.filter(({ reason }) => reason !== "open");
  const left = [...watched.left, ...unclosed.filter(({ reason }) => reason === "open").map(({ ticket }) => ticket)];
  skipped.push(...(await leftOut(rest, onlyProfit, run, outside)));
  const known = closing.flatMap((position) => {
    const one = told.find(({ ticket }) => ticket === position.ticket);
    return one ? { position, one } : [];
  });
  const notes = [
    ...skippedNotes(skipped),
    ...new Set(answers.flatMap((answer) => answer.notes)),
    ...known.map(({ position, one: { ticket, filled_volume: lots, filled_again: volume = 0 } }) =>
      lots ? partText(position, lots) : toUser(because("filled_again", { ticket, volume })),
    ),
    ...countNote(left.length, () =>
      t("{n} belum tertutup: broker belum menjawab atau menolak. Lihat tab Posisi.", { n: left.length }),
    ),
  ];
  const open = [...refused, ...unsure, ...inPart.map(({ ticket }) => ticket), ...left];
  const gone = answers.flatMap((answer) => answer.gone);
  const rows = [
    ...known.map(({ position, one }) => rowOf(position, one, run)),
    ...closing
      .filter(({ ticket }) => gone.includes(ticket))
      .map((position) => rowOf(position, { ticket: position.ticket }, run)),
    ...watched.rows,
  ];
  return { rows, validated: sum(answers, ({ validated }) => validated), notes, open, refused };
}

interface Together {
  sent: Sent[];
  skipped: Skipped[];
  /** Of which the answer tells nothing. */
  rest: readonly ListedPosition[];
  refused: readonly number[];
  unsure: readonly number[];
  /** Closed while the answer was lost: by this, or by their stops. */
  gone: readonly number[];
  validated: number;
  notes: readonly string[];
  /** What they held right before. */
  held: readonly Pick<ListedPosition, "ticket" | "volume">[];
}

const NONE: Together = {
  sent: [],
  skipped: [],
  rest: [],
  refused: [],
  unsure: [],
  gone: [],
  validated: 0,
  notes: [],
  held: [],
};

/** Closes as many of them all as go with one request, without those that were turned round since their user has seen them. */
async function sendTogether(
  positions: readonly ListedPosition[],
  all: readonly ListedPosition[],
  onlyProfit: boolean,
  run: CloseRun,
  outside: CloseOutside,
): Promise<Together | undefined> {
  const tickets = positions.map(({ ticket }) => ticket);
  const asked = {
    tickets,
    only_profit: onlyProfit,
    account: run.account,
    ...(run.ofAll !== undefined && { of_all: run.ofAll }),
  };
  const preview = await ask(outside.call("preview_close_positions", asked));
  if (!preview.ok && isFor(preview.why, "closing_many_needs_ea")) return undefined;
  const held = preview.ok ? preview.data.held : [];
  const sides = new Map(held.map(({ ticket, side }) => [ticket, side]));
  const turned = new Map(
    positions.flatMap(({ ticket, type }) => {
      const why = turnedRound(ticket, type, sides.get(ticket) ?? type);
      return why ? [[ticket, toUser(why)]] : [];
    }),
  );
  if (turned.size > 0) {
    const others = positions.filter(({ ticket }) => !turned.has(ticket));
    const answer = others.length > 0 ? await sendTogether(others, all, onlyProfit, run, outside) : NONE;
    const { refused, notes } = answer ?? NONE;
    return { ...NONE, ...answer, refused: [...turned.keys(), ...refused], notes: [...turned.values(), ...notes] };
  }
  const begun = outside.now();
  let gone: readonly number[] = [];
  // The answer to the close doesn't wait for a slow history.
  let reads = false;
  const progress = async (open: ReadonlyMap<number, unknown>) => {
    gone = tickets.filter((ticket) => !open.has(ticket));
    const closed = all.filter(({ ticket }) => !open.has(ticket));
    const [done, total] = [closed.length, all.length];
    if (done === 0 || !run.onProgress || reads) return;
    reads = true;
    const sum = await broughtBy(closed, begun, run, outside);
    if (!reads) return;
    run.onProgress({ done, total, sum, together: true });
    reads = false;
  };
  const answer = preview.ok
    ? await confirmOrGone<{ sent?: unknown; would_close?: unknown; skipped: unknown; why?: readonly Reason[] }>(
        preview.data,
        tickets.map((ticket) => ({ ticket, volume: held.find((one) => one.ticket === ticket)?.volume })),
        run,
        outside,
        (open) => void progress(open),
      )
    : preview;
  reads = false;
  if (!answer.ok && hasChanged(answer)) return sendTogether(positions, all, onlyProfit, run, outside);
  if (!answer.ok) {
    const { reason, why, unsure } = answer;
    const isOver = isFor(why, "positions_gone", "positions_without_profit");
    if (unsure && preview.ok) {
      const closed = `${t("{n} posisi ditutup", { n: tickets.length })}.`;
      const told = (known: IpcResult): [string, number[]?] => {
        const line = outcomeLine(known as IpcResult<ConfirmResult>, "close", true);
        return line ? [line] : [closed, tickets];
      };
      correctOnceKnown(preview.data, reason, told, outside);
    }
    if (!unsure) return { ...NONE, refused: isOver ? [] : tickets, notes: [reason] };
    return { ...NONE, held, gone, unsure: tickets.filter((ticket) => !gone.includes(ticket)), notes: [reason] };
  }

  const { executed, result, audit_error, why } = answer.data;
  const skipped: Skipped[] = Array.isArray(result.skipped) ? result.skipped : [];
  const refused = skipped.flatMap(({ ticket, reason }) => (reason === "refused" ? ticket : []));
  // If the reply has no list, positions may still have been sent: all of them are watched.
  const listed = executed ? result.sent : result.would_close;
  const sent: Sent[] = Array.isArray(listed) ? listed : tickets.map((ticket) => ({ ticket }));
  const told = new Set([...sent, ...skipped].map(({ ticket }) => ticket));
  // The preview of one batch of several doesn't know what else closes.
  const alsoCloses = preview.ok && executed && positions.length === all.length ? gridRestNotes(preview.data) : [];
  return {
    sent: executed ? sent : [],
    skipped: skipped.filter(({ ticket }) => !refused.includes(ticket)),
    rest: positions.filter(({ ticket }) => !told.has(ticket)),
    refused,
    unsure: [],
    gone: [],
    held,
    validated: executed ? 0 : sent.length,
    notes: [...refusalsIn(result), ...alsoCloses, ...(audit_error ? [problemLine({ error: audit_error, why })] : [])],
  };
}

/** What has closed before the answer came may have met its stop by then: the history tells what that brought. */
async function broughtBy(
  closed: readonly ListedPosition[],
  begun: number,
  { account }: CloseRun,
  outside: CloseOutside,
): Promise<number> {
  const offset = lastClockOffset(account);
  const history = await ask(outside.call("get_trade_history", { days: 1, limit: 5000, account }));
  if (!history.ok || offset === undefined) return profitOf(closed);
  const tickets = closed.map(({ ticket }) => ticket);
  const since = begun + offset - CLOCK_ERROR_MS;
  return closedBetween(history.data.deals, tickets, [since, Number.POSITIVE_INFINITY]) ?? profitOf(closed);
}

/** The positions that the preview left out: closed meanwhile, no longer in profit, or somebody else's. */
async function leftOut(
  rest: readonly ListedPosition[],
  onlyProfit: boolean,
  run: CloseRun,
  outside: CloseOutside,
): Promise<Skipped[]> {
  const open = rest.length > 0 ? await openPositions(run.account, outside) : undefined;
  return rest.map(({ ticket }) => {
    const now = open?.get(ticket);
    if (open && !now) return { ticket, reason: "gone" };
    return { ticket, reason: onlyProfit && now && now.profit <= 0 ? "not_profit" : "foreign" };
  });
}

function skippedNotes(skipped: readonly Skipped[]): string[] {
  const count = (why: string) => skipped.filter(({ reason }) => reason === why).length;
  const [profitless, gone, foreign] = [count("not_profit"), count("gone"), count("foreign")];
  return [
    ...countNote(profitless, () => t("{n} dilewati: sudah tidak untung.", { n: profitless })),
    ...countNote(gone, () => t("{n} dilewati: sudah tertutup.", { n: gone })),
    ...countNote(foreign, () => t("{n} dilewati: bukan milik asisten.", { n: foreign })),
    ...skipped
      .filter(({ reason }) => !["not_profit", "gone", "foreign"].includes(reason))
      .map(({ ticket, reason }) => `${t("Posisi #{ticket} tidak ditutup.", { ticket })} ${reason}`),
  ];
}

/** Others may have closed a part of it since the list was read: that is none of this closing's result. */
function withLots(position: ListedPosition, volume = position.volume): ListedPosition {
  if (volume === position.volume) return position;
  const { profit, countedSwap = 0 } = position;
  const share = volume / position.volume;
  return { ...position, volume, profit: profit * share, countedSwap: countedSwap * share };
}

function rowOf(position: ListedPosition, { profit, price, filled_volume, deal }: Sent, { factsOf }: CloseRun) {
  const { volume, countedSwap = 0 } = position;
  const lots = filled_volume ?? volume;
  const ofPart = (amount: number) => (amount * lots) / volume;
  const result = profit === undefined ? ofPart(position.profit) : profit + ofPart(countedSwap);
  const closed = { ...position, volume: lots, profit: result, countedSwap: ofPart(countedSwap) };
  return { ...receiptRowOf(closed, factsOf, price), deal };
}

/** Watches the sent positions go, for as long as any still does. `left`: those that are still there. */
async function untilClosed(
  positions: readonly ListedPosition[],
  sent: readonly Sent[],
  run: CloseRun,
  outside: CloseOutside,
) {
  const awaited = new Map(sent.map((one) => [one.ticket, one]));
  const rows: CloseOutcome["rows"] = [];
  const total = positions.length;
  const tell = () => run.onProgress?.({ done: total - awaited.size, total, sum: profitOf(rows), together: true });
  tell();

  const end = outside.now() + LONGEST_MS;
  let quietEnd = outside.now() + QUIET_MS;
  while (awaited.size > 0 && outside.now() < Math.min(end, quietEnd)) {
    const open = await openPositions(run.account, outside);
    const closed = open ? positions.filter(({ ticket }) => awaited.has(ticket) && !open.has(ticket)) : [];
    for (const position of closed) {
      rows.push(rowOf(position, awaited.get(position.ticket)!, run));
      awaited.delete(position.ticket);
      run.onClosed?.(position.ticket);
    }
    if (closed.length > 0) {
      quietEnd = outside.now() + QUIET_MS;
      tell();
    }
    if (awaited.size > 0) await outside.sleep(LOOK_MS);
  }
  return { rows, left: [...awaited.keys()] };
}

/** Closes one position after the other, each as it is at its turn. */
async function closeInTurn(tickets: readonly number[], only: Only, run: CloseRun, outside: CloseOutside) {
  const outcome: CloseOutcome = { rows: [], validated: 0, notes: [], open: [] };
  const total = tickets.length;
  let done = 0;
  /** Those that have closed, or changed sides, since the list was shown. */
  let passed = 0;
  const press = { onlyProfit: only === "win", mode: run.mode };
  for (const ticket of tickets) {
    if (run.stopped?.()) break;
    const open = await openPositions(run.account, outside);
    const position = open?.get(ticket);
    if (!open) {
      outcome.notes.push(t("Posisi #{ticket} tidak ditutup: daftar posisi tidak terbaca.", { ticket }));
      outcome.open.push(ticket);
    } else if (!position || !PROFIT_FILTERS[only](position)) {
      passed += 1;
    } else {
      const seen = run.seen.find((each) => each.ticket === ticket);
      const one = await closeOneForReceipt(position, run.factsOf, run.account, outside, seen, press);
      outcome.rows.push(...one.rows);
      outcome.validated += one.validated;
      outcome.notes.push(...one.notes);
      outcome.open.push(...one.open);
      if (one.otherMode) {
        outcome.open.push(...tickets.slice(done + 1));
        break;
      }
      if (one.closed) run.onClosed?.(ticket);
    }
    done += 1;
    run.onProgress?.({ done, total, sum: profitOf(outcome.rows), together: false });
  }
  return { outcome, passed, left: total - done };
}

/** Together, but for each whose gain is all swap: the expert goes by the price alone, and would pass over it. */
export async function closeProfitable(positions: readonly ListedPosition[], run: CloseRun, outside = PAGE) {
  const [byPrice, bySwap]: ListedPosition[][] = [[], []];
  for (const one of positions) (one.profit > (one.countedSwap ?? 0) ? byPrice : bySwap).push(one);
  const together = await closeManyTogether(byPrice, true, run, outside);
  if (together && bySwap.length === 0) return together;
  const rest = together ? bySwap : positions;
  const { rows, validated, notes, open } = await closeOneByOne(
    rest.map(({ ticket }) => ticket),
    "win",
    run,
    outside,
  );
  return {
    rows: [...(together?.rows ?? []), ...rows],
    validated: (together?.validated ?? 0) + validated,
    notes: [...(together?.notes ?? []), ...notes],
    open: [...(together?.open ?? []), ...open],
    refused: together?.refused,
  };
}

/** Those that are in profit at the press stay. The expert can't be told so: one that turns after this look still closes. */
export async function closeLosing(positions: readonly ListedPosition[], run: CloseRun, outside = PAGE) {
  const open = await openPositions(run.account, outside);
  const still = positions.filter((one) => PROFIT_FILTERS.lose(open?.get(one.ticket) ?? one));
  const tickets = still.map(({ ticket }) => ticket);
  const outcome =
    (await closeManyTogether(still, false, run, outside)) ?? (await closeOneByOne(tickets, "lose", run, outside));
  const turned = positions.length - still.length;
  return {
    ...outcome,
    notes: [...countNote(turned, () => t("{n} dilewati: sudah tidak rugi.", { n: turned })), ...outcome.notes],
  };
}

export async function closeOneByOne(tickets: readonly number[], only: Only, run: CloseRun, outside = PAGE) {
  const { outcome, passed, left } = await closeInTurn(tickets, only, run, outside);
  const passedText = {
    all: () => t("{n} dilewati: sudah tertutup.", { n: passed }),
    win: () => t("{n} dilewati: sudah tidak untung.", { n: passed }),
    lose: () => t("{n} dilewati: sudah tidak rugi.", { n: passed }),
  };
  const notes = [
    ...countNote(left, () => t("{n} dibatalkan, masih terbuka.", { n: left })),
    ...countNote(passed, passedText[only]),
    ...outcome.notes,
  ];
  return { ...outcome, notes };
}
