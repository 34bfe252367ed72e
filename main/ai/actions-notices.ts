import type { DesktopNote } from "../notices/notifier.ts";
import type { TelegramStore } from "../notices/telegram.ts";

const HOUR_MS = 3_600_000;
const PER_HOUR = 20;

export interface NoticeRequest {
  title: string;
  body: string;
  telegram?: boolean;
  /** One of the program's own, which no limit holds back. */
  quiet?: boolean;
}

interface NoticesHooks {
  /** Whether the user wants notes on the desktop. */
  wanted: () => boolean;
  show: (note: DesktopNote) => void;
  telegram: () => Pick<TelegramStore, "status" | "send"> | undefined;
  now: () => number;
}

/** What tools tell the user outside the window. */
export class Notices {
  readonly #hooks: NoticesHooks;
  #sent: number[] = [];

  constructor(hooks: NoticesHooks) {
    this.#hooks = hooks;
  }

  async send({ title, body, telegram, quiet }: NoticeRequest): Promise<{ desktop: string; telegram: string }> {
    const { wanted, show, now } = this.#hooks;
    if (!quiet) {
      this.#sent = this.#sent.filter((at) => now() - at < HOUR_MS);
      if (this.#sent.length >= PER_HOUR) {
        throw new Error("20 notifications were already sent in the last hour; keep the rest for what matters");
      }
      this.#sent.push(now());
    }
    const note = { title: title.slice(0, 80), body: body.slice(0, 500), route: "ringkasan" };
    const shown = wanted();
    if (shown) show(note);
    return {
      desktop: shown ? "shown" : "off: the user switched desktop notifications off",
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
