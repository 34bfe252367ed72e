import { useEffect, useState } from "react";
import type { TeamBoardCase } from "../../shared/desks.ts";
import { windowApi } from "../base/api.ts";
import { useTool } from "../base/data/use-tool.ts";
import { caseToShow } from "./cases.ts";
import { selectedCase } from "./selection.ts";

/** Which case is selected, and its record once that has come. */
export function useShownCase(cases: readonly TeamBoardCase[]) {
  // Cases that could not be read. They are asked for again only at the team's next change or the user's click.
  const [unreadable, setUnreadable] = useState<readonly number[]>([]);
  const id = caseToShow(selectedCase.use(), cases, unreadable);
  const { data, error, refresh } = useTool("get_team_case", { id }, 0, id !== undefined);

  useEffect(() => {
    if (id === undefined) return;
    if (error === undefined) selectedCase.set(id);
    else setUnreadable((before) => [...before, id]);
  }, [id, error]);

  useEffect(
    () =>
      windowApi.onTeamChanged(() => {
        setUnreadable([]);
        refresh();
      }),
    [refresh],
  );

  function select(chosen: number): void {
    setUnreadable([]);
    selectedCase.set(chosen);
  }

  return { id, shown: data?.id === id ? data : undefined, select };
}
