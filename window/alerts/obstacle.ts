import { t } from "../../shared/i18n/t.ts";
import { useNameByKey } from "../account/name-elsewhere.ts";
import { alertConditions, type PriceAlert } from "./records.ts";
import { useScriptTrouble } from "./script-trouble.ts";
import { namesUnknownStudy } from "./texts.ts";
import { accountOf, useIsWatching, useWhyUnwatched } from "./watching.ts";
import { lineEndsText, lineGoneText } from "./words.ts";

/** Of an account that isn't connected. `inEa`: its expert keeps a copy of the alert. */
function awayText(label: string, inEa: boolean | undefined): string {
  return inEa
    ? t("Akun {label} tidak terhubung: sampai terhubung lagi, hanya EA MetaTrader yang memantau.", { label })
    : t("Akun {label} tidak terhubung: alert ini tidak dipantau sampai MT5-nya terhubung lagi.", { label });
}

/** Why nobody will watch an alert of this account for now, if that is so. */
export function useAwayText(account: string | undefined, inEa: boolean | undefined): string | undefined {
  const nameByKey = useNameByKey();
  const isWatching = useIsWatching(account);
  return isWatching || account === undefined ? undefined : awayText(nameByKey(account), inEa);
}

type WhyUnwatched = ReturnType<typeof useWhyUnwatched>;

function useUnwatched(alert: PriceAlert, why: WhyUnwatched, inEa: boolean | undefined): string | undefined {
  const nameByKey = useNameByKey();
  const key = accountOf(alert);
  if (!why || !key) return undefined;
  if (why === "line") return lineGoneText();
  if (why === "end") return lineEndsText();
  const label = nameByKey(key);
  return why === "account"
    ? awayText(label, inEa)
    : t("{symbol} tidak punya harga di akun {label}: alert ini tidak dipantau.", { symbol: alert.symbol, label });
}

/**
 * Why an alert can't fire, and whether it is active all the same without anybody to watch it. `inEa`: the expert keeps a
 * copy of it.
 */
export function useObstacle(
  alert: PriceAlert,
  inEa: boolean | undefined,
  lineGone = false,
): { why: string | undefined; broken: boolean } {
  const unwatched = useWhyUnwatched(alert);
  const told = useUnwatched(alert, unwatched, inEa);
  const trouble = useScriptTrouble(alert);
  const unknown = alertConditions(alert).find(namesUnknownStudy)?.source;
  const why =
    told ??
    (lineGone ? lineGoneText() : trouble) ??
    (unknown && t("{name} (indikator tidak dikenal)", { name: unknown.name }));
  const isLeftToEa = unwatched === "account" && inEa === true;
  return { why, broken: why !== undefined && alert.state === "active" && !isLeftToEa };
}
