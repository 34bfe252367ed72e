import { t } from "../../../shared/i18n/t.ts";
import { failed } from "../../../shared/result.ts";
import { callTool } from "../../base/data/call-tool.ts";

/** What stands unguarded while the terminal is closed. A number that is missing could not be read. */
export interface AtStake {
  positions?: number;
  orders?: number;
  watches?: number;
}

export async function readAtStake(connected: boolean): Promise<AtStake> {
  const [summary, listed] = await Promise.all([
    connected ? callTool("get_account_summary").catch(failed) : undefined,
    callTool("list_watches").catch(failed),
  ]);
  return {
    // Without its broker the terminal may count none.
    ...(summary?.ok &&
      summary.data.broker_connected !== false && {
        positions: summary.data.open_positions,
        orders: summary.data.pending_orders,
      }),
    ...(listed.ok && { watches: listed.data.watches?.filter((watch) => watch.enabled).length }),
  };
}

/** What the user has to accept before a restart; undefined only if it is certain that nothing is at stake. */
export function riskText({ positions, orders, watches }: AtStake): string | undefined {
  const what = [
    positions && t("{n} posisi terbuka", { n: positions }),
    orders && t("{n} order pending", { n: orders }),
    watches && t("{n} pantauan aktif", { n: watches }),
  ]
    .filter(Boolean)
    .join(", ");
  const known =
    what &&
    t(
      "Akun ini punya {what}. Posisi dan order tetap ada di broker, tetapi tidak ada yang menjaganya selama MT5 tertutup.",
      { what },
    );
  const unread = [
    (positions === undefined || orders === undefined) &&
      t(
        "Posisi dan order akun ini tidak terbaca. Bila ada, semuanya tetap di broker, tetapi tidak dijaga selama MT5 tertutup.",
      ),
    watches === undefined && t("Pantauan akun ini tidak bisa dibaca. Yang aktif berhenti selama MT5 tertutup."),
  ];
  return [known, ...unread].filter(Boolean).join(" ") || undefined;
}
