import { t } from "../../shared/i18n/t.ts";
import { oneLine } from "../../shared/one-line.ts";
import { isFor } from "../../shared/refusals/refusals.ts";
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

/** What runs or opens something by itself, on one account or on all. The soonest work first. */
export function goesOnText(
  { armed, scheduled_tasks, conditional_orders }: ToolAnswer<"list_automations">,
  account: string | undefined,
): string {
  const tasks = scheduled_tasks
    .filter(({ status, account: on }) => status === "pending" && (!account || !on || on === account))
    .sort((a, b) => (a.next_run ?? "").localeCompare(b.next_run ?? ""))
    .map(({ prompt, next_run }) => `“${oneLine(prompt, MOST_QUOTED)}” (${automationTimeText(next_run)})`);
  const orders = conditional_orders
    .filter(({ why }) => !why || !isFor(why, "conditional_unwanted", "conditional_plan_cancelled"))
    .map(conditionalOrderText);
  const named = [...tasks, ...orders];
  const others = armed
    .filter((one) => !account || one.account === account)
    .map(({ watches, unsent_cases }) => armedText({ watches, team_cases: unsent_cases }));
  const more = named.length - MOST_NAMED;
  return joined("; ", ...named.slice(0, MOST_NAMED), more > 0 && t("dan {n} lainnya", { n: more }), ...others);
}

/** An answer may leave out half of what was asked, and a new conversation knows of none: this stays in sight beside both. */
export function GoesOn() {
  const asShown = useAsShown();
  const { active, allShown } = useApp();
  const { data } = useTool("list_automations", { kind: "all" }, READ_MS);
  const what = data && goesOnText(data, allShown ? undefined : active?.key);
  return (
    what && (
      <p className="chat-hint">
        {t("Tetap berjalan sendiri: {what}.", { what: asShown(what) })} <a href="#/otomasi">{t("Otomasi")}</a>
      </p>
    )
  );
}
