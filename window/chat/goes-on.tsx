import { t } from "../../shared/i18n/t.ts";
import { oneLine } from "../../shared/one-line.ts";
import { isFor } from "../../shared/refusals/refusals.ts";
import type { AccountView } from "../../shared/status.ts";
import { armedText } from "../account/armed.ts";
import { useAsShown } from "../account/hidden-numbers.ts";
import { conditionalOrderText } from "../automation/texts.ts";
import { useApp } from "../base/app-context.ts";
import type { ToolAnswer } from "../base/data/tools.ts";
import { useTool } from "../base/data/use-tool.ts";
import { joined } from "../base/joined.ts";
import { automationTimeText } from "../schedule/time-text.ts";

const READ_MS = 5000;
const MOST_NAMED = 4;
const MOST_QUOTED = 60;

/** What runs or opens something by itself, the soonest first. Of other accounts than the one in view it tells how much. */
export function goesOnText(
  { armed, scheduled_tasks, conditional_orders }: ToolAnswer<"list_automations">,
  accounts: readonly Pick<AccountView, "key" | "label">[],
  inView: string | undefined,
): string {
  const isHere = (account: string | null) => !inView || !account || account === inView;
  const tasks = scheduled_tasks
    .filter(({ status, account }) => status === "pending" && isHere(account))
    .sort((a, b) => (a.next_run ?? "").localeCompare(b.next_run ?? ""))
    .map(({ prompt, next_run }) => `“${oneLine(prompt, MOST_QUOTED)}” (${automationTimeText(next_run)})`);
  const orders = conditional_orders
    .filter(({ why }) => !why || !isFor(why, "conditional_unwanted", "conditional_plan_cancelled"))
    .map(conditionalOrderText);
  const named = [...tasks, ...orders];
  const counted = armed.map(({ account, watches, unsent_cases: team_cases, ...rest }) => {
    if (isHere(account)) return armedText({ watches, team_cases });
    const { scheduled_tasks, conditional_orders } = rest;
    const what = armedText({ conditional_orders, watches, scheduled_tasks, team_cases });
    const { label = account } = accounts.find(({ key }) => key === account) ?? {};
    return what && t("di akun {label}: {what}", { label, what });
  });
  const more = named.length - MOST_NAMED;
  return joined("; ", ...named.slice(0, MOST_NAMED), more > 0 && t("dan {n} lainnya", { n: more }), ...counted);
}

/** An answer may leave out half of what was asked, and a new conversation knows of none: this stays in sight beside both. */
export function GoesOn() {
  const asShown = useAsShown();
  const { accounts, active, allShown } = useApp();
  const { data } = useTool("list_automations", { kind: "all" }, READ_MS);
  const what = data && goesOnText(data, accounts, allShown ? undefined : active?.key);
  return (
    what && (
      <p className="chat-hint">
        {t("Tetap berjalan sendiri: {what}.", { what: asShown(what) })} <a href="#/otomasi">{t("Buka Otomasi")}</a>
      </p>
    )
  );
}
