import { isFor, toUser } from "../../shared/refusals/refusals.ts";
import { useApp } from "../base/app-context.ts";
import { useTool } from "../base/data/use-tool.ts";

/** That the pause around news isn't kept on the active account: what trades by itself shows nobody a slip that says so. */
export function UnkeptPause() {
  const { connected } = useApp();
  const why = useTool("get_risk_budget", undefined, 10_000, connected).data?.why ?? [];
  return why.map((one) =>
    isFor([one], "news_unread") ? (
      <p key={one.code} className="warn">
        {toUser(one)}
      </p>
    ) : null,
  );
}
