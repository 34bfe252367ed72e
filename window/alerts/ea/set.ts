import { isAlreadyTrue, isFarAmount, isMoneyKind } from "../../../shared/alert-kinds.ts";
import { t } from "../../../shared/i18n/t.ts";
import { failed } from "../../../shared/result.ts";
import { callTool } from "../../base/data/call-tool.ts";
import type { ToolArgs } from "../../base/data/tools.ts";
import { formatNumber } from "../../base/format.ts";
import { joined } from "../../base/joined.ts";
import { unreadableFigure } from "../../base/typed-price.ts";
import { farLevelText } from "../far-level.ts";
import { typedFigure } from "../typed-figure.ts";
import { type EaAlertKind, eaKindLabel } from "./kinds.ts";

interface EaAlertWanted {
  kind: EaAlertKind;
  /** The threshold as it was typed. */
  text: string;
  /** Of a price. */
  symbol?: string;
  account: string | undefined;
  /** Its user has read why it wasn't set, and wants it all the same. */
  saidAgain?: boolean;
}

/** The expert's alerts fire once: one that is true already would be gone before it could warn of anything. */
export async function setEaAlert({ kind, text, symbol, account, saidAgain }: EaAlertWanted) {
  const now = await (symbol ? priceNow(symbol, account) : accountNow(kind, account));
  if (!now.ok) return now;
  const { current, digits, currency, equity } = now;
  const value = typedFigure(text, digits);
  if (Number.isNaN(value)) return failed(unreadableFigure());
  const [level, is] = [value, current].map((figure) => joined(" ", formatNumber(figure, digits), currency));
  if (!isAlreadyTrue(kind, current, value)) {
    const isFar = isMoneyKind(kind) && isFarAmount(value, current, equity);
    const question = symbol
      ? farLevelText(value, { symbol, price: current, digits })
      : isFar &&
        t("Sekarang {is}, jauh dari {level}. Periksa angka dan mata uangnya. Kalau memang benar, tekan sekali lagi.", {
          is,
          level,
        });
    return question && !saidAgain ? failed(question) : setOnce({ kind, value, account, symbol }, now.symbol);
  }

  const condition = eaKindLabel(kind);
  const why = t("{condition} {level} sudah terjadi: sekarang {is}. Alert ini akan langsung terpicu.", {
    condition,
    level,
    is,
  });
  const isLoss = kind === "floating_below" && value > 0;
  return failed(isLoss ? `${why} ${t("Rugi ditulis dengan minus, misalnya -200.")}` : why);
}

/** What the expert was last asked for without an answer, and the alerts like it that it had before. */
let unanswered: { asked: string; others: readonly number[] } | undefined;

/** An answer can be lost, and the expert has the alert all the same: asked for again, it would ring twice. */
async function setOnce(wanted: ToolArgs<"set_alert">, symbol: string) {
  const { kind, value, account } = wanted;
  const listed = await callTool("list_alerts", { account });
  if (!listed.ok) return listed;
  const alike = (Array.isArray(listed.data) ? listed.data : [])
    .filter((one) => one.kind === kind && one.threshold === value && one.symbol === symbol)
    .map(({ id }) => id);
  const asked = JSON.stringify(wanted);
  const others = unanswered?.asked === asked ? unanswered.others : alike;
  const isThere = alike.some((id) => !others.includes(id));
  const answer = isThere ? listed : await callTool("set_alert", wanted);
  unanswered = answer.ok ? undefined : { asked, others };
  return answer;
}

async function priceNow(symbol: string, account: string | undefined) {
  const info = await callTool("get_symbol_info", { symbol, account });
  if (!info.ok) return info;
  const { bid, digits, symbol: own } = info.data;
  return { ok: true, current: bid, digits, currency: "", equity: 0, symbol: own } as const;
}

async function accountNow(kind: EaAlertKind, account: string | undefined) {
  const summary = await callTool("get_account_summary", { account });
  if (!summary.ok) return summary;
  const { floating_profit, equity, margin_level_pct, currency } = summary.data;
  const current =
    kind === "floating_below" ? floating_profit : kind === "equity_below" ? equity : (margin_level_pct ?? 0);
  return { ok: true, current, digits: 2, currency: isMoneyKind(kind) ? currency : "", equity, symbol: "" } as const;
}
