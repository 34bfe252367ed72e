import { API_TABLE, type WindowApi } from "../../shared/api.ts";
import { errorText } from "../../shared/error-text.ts";
import { isRecord } from "../../shared/is-record.ts";
import type { Failure } from "../../shared/result.ts";
import { problemText } from "./errors.ts";
import { patient } from "./patient-api.ts";

type Ask = (...args: unknown[]) => Promise<unknown>;

const isFailure = (answer: unknown): answer is Failure =>
  isRecord(answer) && answer.ok === false && typeof answer.error === "string";

/** Every failure comes in its reader's words: screens show `error` as it is, and code that decides reads `why`. */
const inWords =
  (ask: Ask): Ask =>
  async (...args) => {
    try {
      const answer = await ask(...args);
      return isFailure(answer) ? { ...answer, error: problemText(answer) } : answer;
    } catch (error) {
      throw new Error(problemText({ error: errorText(error) }), { cause: error });
    }
  };

function forReaders(api: WindowApi): WindowApi {
  const requests = Object.entries(API_TABLE).filter(([, [kind]]) => kind === "request");
  const worded = requests.map(([name]) => [name, inWords(api[name as keyof WindowApi] as Ask)]);
  return Object.setPrototypeOf(Object.fromEntries(worded), api);
}

const given = (globalThis as unknown as { zuv?: WindowApi }).zuv;

/**
 * The way to the main process; there before any script of the page runs. Tools are called through data/. The printable
 * guide also opens where there is none.
 */
export const windowApi = (given && forReaders(patient(given))) as WindowApi;
