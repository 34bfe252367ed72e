import { QueryClient, type QueryFilters, queryOptions } from "@tanstack/react-query";
import { recordOf } from "../../../shared/is-record.ts";
import { failed } from "../../../shared/result.ts";
import { windowApi } from "../api.ts";

/** What is asked, and for whom. All who ask the same share one call and its answer. */
export interface Question {
  name: string;
  /** The arguments as JSON text, so that equal ones are the same question. */
  args: string;
  account: string | undefined;
}

/** A failure is a value here: thrown, it would be forgotten whenever the next call begins. */
interface Reply {
  /** The last good answer. */
  data: unknown;
  error: string | undefined;
}

export const queries = new QueryClient({
  defaultOptions: {
    queries: {
      // The main process answers without a network.
      networkMode: "always",
      retry: false,
      // Figures that nobody looks at are dropped: a screen that opens never begins with old money.
      gcTime: 0,
    },
  },
});
queries.mount();

const keyOf = ({ name, args, account }: Question) => [name, args, account] as const;

async function ask(question: Question): Promise<Reply> {
  const args: Record<string, unknown> = JSON.parse(question.args);
  // Named outright, so that the main process cannot answer for an account that it has just switched to.
  if (question.account) args.account ||= question.account;
  const answer = await windowApi.tool(question.name, args).catch(failed);
  if (answer.ok) return { data: answer.data, error: undefined };
  return { data: queries.getQueryData<Reply>(keyOf(question))?.data, error: answer.error };
}

/** What wasn't answered is asked again by then at the latest: meanwhile, a loss may be missing in what is shown. */
const UNANSWERED_MS = 5000;
/** The same for an answer that lacks candles: the terminal may have to load them first. */
const UNREAD_MS = 10_000;

/** When to ask again for what an answer lacks; false for a whole one. */
export const untilRead = (answer: unknown): number | false =>
  recordOf(answer).unread_symbols !== undefined && UNREAD_MS;

/** Asks at once, then `intervalMs` after each answer (0: only once) while the window is visible. */
export const polling = (question: Question, intervalMs: number, enabled: boolean) =>
  queryOptions({
    queryKey: keyOf(question),
    queryFn: () => ask(question),
    enabled,
    refetchInterval: ({ state: { data } }) =>
      intervalMs > 0 &&
      Math.min(intervalMs, data?.error === undefined ? untilRead(data?.data) || intervalMs : UNANSWERED_MS),
    refetchOnWindowFocus: intervalMs > 0,
    notifyOnChangeProps: ["data"],
  });

/** What somebody who still asks this was told last. */
export const lastAnswer = <Answer>(question: Question): Answer | undefined =>
  queries.getQueryData<Reply>(keyOf(question))?.data as Answer | undefined;

/** When this was last answered, also if nothing in the answer had changed. */
export const answeredAt = (question: Question): number | undefined =>
  queries.getQueryState(keyOf(question))?.dataUpdatedAt || undefined;

/** An answer that is already on its way may be older than what made somebody ask again, so it doesn't count. */
async function askAgain(filters: QueryFilters): Promise<void> {
  await queries.cancelQueries(filters);
  await queries.refetchQueries({ ...filters, type: "active" });
}

export const refresh = (question: Question): void => void askAgain({ queryKey: keyOf(question) });

/** Asks again whatever is being asked of this tool. */
export const refreshTool = (name: string): void => void askAgain({ queryKey: [name] });

/** Asks again whatever is being asked: what was refused while nobody could answer must not stand until its next turn. */
export const refreshAll = (): void => void askAgain({});

/**
 * While an account's terminal is away, what it has answered outlasts the screens that showed it: they may be opened
 * again. Ends with the function that is answered.
 */
export function keepAnswers(account: string): () => void {
  const answers = queries.getQueryCache().findAll({ predicate: ({ queryKey }) => queryKey[2] === account });
  for (const answer of answers) answer.gcTime = Number.POSITIVE_INFINITY;
  return () => {
    for (const answer of answers) {
      answer.gcTime = 0;
      if (answer.getObserversCount() === 0) queries.getQueryCache().remove(answer);
    }
  };
}

/** The data that one asker shows, and the question that it answers. */
export interface Shown {
  of: Question;
  data: unknown;
}

/** Until a question has data, that of other arguments stays in view; that of another account or tool never does. */
export function nextShown(before: Shown | undefined, question: Question, reply: Reply | undefined): Shown | undefined {
  const kept = before?.of.account === question.account && before?.of.name === question.name ? before : undefined;
  if (reply?.data === undefined) return kept;
  return kept?.of.args === question.args && kept.data === reply.data ? kept : { of: question, data: reply.data };
}
