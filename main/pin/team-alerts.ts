import { z } from "zod";
import { t } from "../../shared/i18n/t.ts";
import { isRecord } from "../../shared/is-record.ts";
import { keptAlerts, opensCase } from "../team/alerts.ts";

/** As much of an alert's request as the window sends. */
const MAX_REQUEST = 500;

/** Of the window's alert (window/alerts/records.ts), what matters for the case that it opens. */
const teamAlert = z.object({
  state: z.literal("active"),
  trigger: z.string().optional(),
  symbol: z.string(),
  account: z.string(),
  name: z.string().catch(""),
  message: z.string().catch(""),
  price: z.number().catch(0),
  notify: opensCase,
});

type TeamAlert = z.output<typeof teamAlert>;

/** The alerts that put the AI team to work, as the user left them when the window locked. */
export class TeamAlerts {
  readonly #alerts: Promise<TeamAlert[]>;

  /** `texts` are those that the window keeps in the data folder. */
  constructor(texts: Promise<Record<string, string>>) {
    this.#alerts = texts.then((all) => keptAlerts(all, teamAlert));
    // It fails where it is asked for.
    this.#alerts.catch(() => {});
  }

  /**
   * The case that the alert behind this request opens, if there is one. Its words are the alert's own: those of the
   * request come from a page that may be anybody's.
   */
  async caseFor(asked: unknown): Promise<object | undefined> {
    if (!isRecord(asked) || asked.origin !== "alert") return undefined;
    const { symbol, account, request, reached, earlier } = asked;
    const alerts = await this.#alerts;
    const asks = ({ notify }: TeamAlert) => String(request).startsWith(notify.team.slice(0, MAX_REQUEST));
    const alert = alerts.find((one) => one.symbol === symbol && one.account === account && asks(one));
    if (!alert) return undefined;
    if (alert.trigger !== "every") alerts.splice(alerts.indexOf(alert), 1);
    const written = [alert.name, alert.message].map((text) => text.trim()).filter(Boolean);
    const what = written.join("\n") || `${alert.symbol} ${alert.price || ""}`.trim();
    return {
      symbol,
      account,
      reached,
      earlier,
      origin: "alert",
      request: `${alert.notify.team} (${t("alert terpicu")}: ${what})`,
    };
  }
}
