import { useEffect, useState } from "react";
import { failed } from "../../shared/result.ts";
import { clockOffsetOf } from "../base/clocks.ts";
import { callTool } from "../base/data/call-tool.ts";

async function readOffset(): Promise<number | null> {
  const answer = await callTool("get_account_summary").catch(failed);
  const offset = answer.ok ? clockOffsetOf(answer.data.server_time, Date.now()) : null;
  return offset === null ? null : offset / 60_000;
}

/** What the broker's clock is ahead of UTC in minutes, asked once: undefined until then, null when it can't be read. */
export function useServerOffset(wanted: boolean): number | null | undefined {
  const [offset, setOffset] = useState<number | null>();
  const ask = wanted && offset === undefined;
  useEffect(() => {
    if (!ask) return;
    let dropped = false;
    void readOffset().then((read) => dropped || setOffset(read));
    return () => {
      dropped = true;
    };
  }, [ask]);
  return offset;
}
