import { type AiPhase, type AiRun, ORDERING } from "../../shared/ai-activity.ts";
import { type Phrase, t } from "../../shared/i18n/t.ts";
import { outsideAi } from "../../shared/outside-ai.ts";
import { localClock } from "../base/format.ts";
import { teamRoleName } from "../team/roles.ts";

export const PHASES: readonly AiPhase[] = [1, 2, 3, 4, 5];

const SHORT = {
  1: "Baca",
  2: "Analisa",
  3: "Rencana",
  4: "Order",
  5: "Jaga",
} as const satisfies Record<AiPhase, Phrase | "Order">;
const LONG = { ...SHORT, 1: "Baca pasar", 5: "Jaga posisi" } as const satisfies Record<AiPhase, Phrase | "Order">;

const phrase = (text: Phrase | "Order") => (text === "Order" ? text : t(text));
export const shortPhase = (phase: AiPhase): string => phrase(SHORT[phase]);
export const longPhase = (phase: AiPhase): string => phrase(LONG[phase]);

/** How long a finished job stays on the pill. */
const KEEP_MS = { ok: 60_000, done: 20_000 };

/**
 * The job that the pill shows: one that waits for the user, else one whose order's fate is unknown, else of the running
 * ones that with the latest order, else the newest while it is news.
 * Failed jobs and unknown fates are news until the user has seen them.
 */
export function runToShow(runs: readonly AiRun[], now: number, seenFailure: number): AiRun | undefined {
  const orderedAt = ({ steps }: AiRun) => steps.findLast(({ phase }) => phase === ORDERING)?.at ?? 0;
  const [running] = runs
    .filter((run) => run.state === "running")
    .sort((a, b) => Number(b.waiting ?? 0) - Number(a.waiting ?? 0) || orderedAt(b) - orderedAt(a));
  if (running?.waiting) return running;
  const unknown = runs.find((run) => run.state === "unknown" && run.id > seenFailure);
  if (unknown ?? running) return unknown ?? running;
  const [newest] = runs;
  if (!newest?.ended || newest.state === "running" || newest.state === "unknown") return undefined;
  const shown = newest.state === "failed" ? newest.id > seenFailure : now - newest.ended < KEEP_MS[newest.state];
  return shown ? newest : undefined;
}

export const newestFailure = (runs: readonly AiRun[]): number =>
  runs.find(({ state }) => state === "failed" || state === "unknown")?.id ?? 0;

/** Beside it stand the user's own orders: "No order was sent" would be read of these. */
const sayOfAi = (result: string, whose: string | undefined): string =>
  result.startsWith("AI") ? result : `AI${whose ? ` (${whose})` : ""}: ${result}`;

/** The pill's text, and a shorter one for a narrow bar. `whose` names the account of its order, if that isn't on the screen. */
export function pillText(run: AiRun | undefined, whose?: string): [text: string, short: string] {
  const ofAi = (result: string) => sayOfAi(result, whose);
  if (!run) return [t("AI siap"), t("AI siap")];
  if (run.waiting) return [t("AI menunggu jawaban Anda"), t("AI bertanya")];
  if (run.state === "running")
    return [
      run.result ? ofAi(run.result) : (run.steps.at(-1)?.what ?? t("AI bekerja")),
      `AI: ${shortPhase(run.phase)}`,
    ];
  if (run.state === "unknown") return [ofAi(run.result), t("Periksa posisi Anda")];
  return [ofAi(run.result), run.state === "failed" ? t("AI: ditolak") : t("AI: selesai")];
}

type PhaseMark = "failed" | "now" | "seen" | undefined;

export function phaseMark(run: AiRun, phase: AiPhase): PhaseMark {
  if (phase === run.phase && run.state === "failed") return "failed";
  if (phase === run.phase && run.state === "running") return "now";
  return run.seen[phase - 1] ? "seen" : undefined;
}

export function runTitle(run: AiRun): string {
  const team = /^team:([a-z]+):(\d+)$/.exec(run.source);
  if (team) return t("{role}, peluang #{id}", { role: teamRoleName(team[1]), id: team[2] });
  const title = run.title || t("Pekerjaan AI pukul {time}", { time: localClock(run.started) });
  return run.client ? `${outsideAi(run.client)}: ${title}` : title;
}

export function sourceName(source: string): string {
  if (source.startsWith("team:")) return t("Tim Trading AI");
  if (source.startsWith("watch:")) return t("Pantau");
  if (source === "terminal") return t("AI di Terminal");
  return source === "chat" ? "AI Chat" : t("AI dari aplikasi lain");
}
