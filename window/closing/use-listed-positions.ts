import { useMemo } from "react";
import { useTool } from "../base/data/use-tool.ts";
import { withSwap } from "./position-rules.ts";

/** The account's open positions as the lists show them. */
export function useListedPositions(enabled = true) {
  const query = useTool("get_positions", undefined, 2000, enabled);
  const answered = query.data?.positions;
  const positions = useMemo(() => answered?.map(withSwap), [answered]);
  return { ...query, positions };
}
