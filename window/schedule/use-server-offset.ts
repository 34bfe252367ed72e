import { useEffect, useState } from "react";
import { failed } from "../../shared/result.ts";
import { clockOffsetOf } from "../base/clocks.ts";
import { callTool } from "../base/data/call-tool.ts";

async function readOffset(account?: string): Promise<number | null> {
  const answer = await callTool("get_account_summary", { account }).catch(failed);
  const offset = answer.ok ? clockOffsetOf(answer.data.server_time, Date.now()) : null;
  return offset === null ? null : offset / 60_000;
}

/**
 * What the clock of the account's broker is ahead of UTC in minutes, asked once: undefined until then, null when it can't be
 * read. Without an account it is the active one's.
 */
export function useServerOffset(wanted: boolean, account?: string): number | null | undefined {
  const [offset, setOffset] = useState<number | null>();
  const ask = wanted && offset === undefined;
  useEffect(() => {
    if (!ask) return;
    let dropped = false;
    void readOffset(account).then((read) => dropped || setOffset(read));
    return () => {
      dropped = true;
    };
  }, [ask, account]);
  return offset;
}
