import { useQuery } from "@tanstack/react-query";
import type { ClaudeLinkView } from "../../../../shared/ai-clients.ts";
import { windowApi } from "../../../base/api.ts";
import { queries } from "../../../base/data/questions.ts";

const queryKey = ["claudeStatus"];
/** The client's file is also changed from outside, and clients come and go. */
const EVERY_MS = 5000;

/** How outside AI clients reach the program; one reading for all who show it. */
export const useClaudeLink = () =>
  useQuery(
    { queryKey, queryFn: () => windowApi.claudeStatus(), refetchInterval: EVERY_MS, refetchIntervalInBackground: true },
    queries,
  );

/** Shows the answer to a change. A reading that is still on its way is older, and is dropped. */
export async function showClaudeLink(view: ClaudeLinkView): Promise<void> {
  await queries.cancelQueries({ queryKey });
  queries.setQueryData(queryKey, view);
}
