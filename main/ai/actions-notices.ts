import { t } from "../../shared/i18n/t.ts";
import type { DesktopNote } from "../notices/notifier.ts";
import type { TelegramStore } from "../notices/telegram.ts";
import type { AppSettings } from "../settings/schema.ts";

const HOUR_MS = 3_600_000;
const PER_HOUR = 20;

export interface NoticeRequest {
  title: string;
  body: string;
  telegram?: boolean;
  /** The name of the account that it is about, where several are known. */
  account?: string;
  /** That account's key: a click leads there. */
  about?: string;
  /** Whose words they are, as records store it; the program's own are "app". */
  by?: string;
  /** One of the program's own, which no limit holds back. */
  quiet?: boolean;
}

interface NoticesHooks {
  settings: () => Pick<AppSettings, "notifications" | "notificationsBy"> | undefined;
  show: (note: DesktopNote) => void;
  telegram: () => Pick<TelegramStore, "status" | "send"> | undefined;
  now: () => number;
}

function offBy(source: string): string {
  if (!source) return "off: desktop notifications are switched off";
  const who = source === "user" ? "the user" : `an AI (${source})`;
  return `off: ${who} switched desktop notifications off`;
}

/** What tools tell the user outside the window. */
export class Notices {
  readonly #hooks: NoticesHooks;
  #sent: number[] = [];

  constructor(hooks: NoticesHooks) {
    this.#hooks = hooks;
  }

  async send({
    title,
    body,
    telegram,
    account,
    about,
    by = "app",
    quiet,
  }: NoticeRequest): Promise<{ desktop: string; telegram: string }> {
    const { settings, show, now } = this.#hooks;
    if (!quiet) {
      this.#sent = this.#sent.filter((at) => now() - at < HOUR_MS);
      if (this.#sent.length >= PER_HOUR) {
        throw new Error("20 notifications were already sent in the last hour; keep the rest for what matters");
      }
      this.#sent.push(now());
    }
    const words = title.slice(0, 80);
    // An AI's title could pass for the program's, or the broker's.
    const heading = by === "app" || by === "user" ? words : t("Dari AI: {title}", { title: words });
    const whose = account ? ` (${account})` : "";
    const note = { title: heading + whose, body: body.slice(0, 500), route: "ringkasan", account: about };
    const { notifications: shown, notificationsBy } = settings() ?? { notifications: true, notificationsBy: "" };
    if (shown) show(note);
    return {
      desktop: shown ? "shown" : offBy(notificationsBy),
      telegram: telegram ? await this.#telegram(`${note.title}\n${note.body}`) : "not asked",
    };
  }

  async #telegram(text: string): Promise<string> {
    const bot = this.#hooks.telegram();
    if (!bot?.status().present) return "not connected: the user has not set up a Telegram bot in Settings";
    const sent = await bot.send(text);
    return sent.ok ? "sent" : `failed: ${sent.error}`;
  }
}
