/*
 * Keeps one Telegram bot in an encrypted file and sends text messages through it. Saving checks
 * the input locally, then asks Telegram about the token, then writes the file, and only then
 * changes the bot in memory. Reading is lazy: the file is opened at the first need and the result
 * is remembered. Expected failures come back as results with a text for the user.
 */
import { existsSync, readFileSync, rmSync } from "node:fs";
import { join } from "node:path";
import { z } from "zod";
import { replaceFile } from "../../core/replace-file.ts";
import { readJson } from "../../core/store/json.ts";
import type { Secrets } from "../../desktop/secrets.ts";
import { TELEGRAM_TOKEN_FORMAT } from "../../shared/i18n/passages.ts";
import { t } from "../../shared/i18n/t.ts";
import { failed, type IpcResult } from "../../shared/result.ts";
import type { TelegramStoreStatus } from "../../shared/telegram.ts";
import { cutText } from "../cut-text.ts";

export const TELEGRAM_API = "https://api.telegram.org";

const TOKEN = /^\d{6,12}:[\w-]{30,60}$/;
/**
 * Either 4 to 16 digits with an optional minus, or @ and a name of 4 to 32 characters that starts
 * with a letter. So -100123 passes and "me" doesn't.
 */
const CHAT_ID = /^(-?\d{4,16}|@[A-Za-z]\w{3,31})$/;
const PER_MINUTE = 20;
const MAX_TEXT = 1500;
const TIME_LIMIT_MS = 10_000;

const botSchema = z.object({ token: z.string(), chatId: z.string() });
type Bot = z.infer<typeof botSchema>;

const answerSchema = z.object({ ok: z.boolean().optional(), description: z.string().optional() });

interface TelegramOptions {
  userData: string;
  secrets: Secrets;
  /** The address of the Bot API. */
  api: string;
  now: () => number;
}

/** The user's own Telegram bot, which carries alerts and the AI's notices into one chat. */
export class TelegramStore {
  readonly #options: TelegramOptions;
  readonly #file: string;
  /** Undefined until the file has been read. */
  #bot: Bot | null | undefined;
  /**
   * Times of recent sends, oldest first. They live in memory only, so a new store starts with a
   * full allowance.
   */
  #sentAt: number[] = [];

  constructor(options: TelegramOptions) {
    this.#options = options;
    this.#file = join(options.userData, "telegram.bin");
  }

  /**
   * Gives out no more of the token than its last four characters.
   */
  status(): TelegramStoreStatus {
    const bot = this.#kept();
    return {
      present: bot !== null,
      last4: bot?.token.slice(-4) ?? null,
      chatId: bot?.chatId ?? null,
      encryption: this.#options.secrets.available,
    };
  }

  /** Keeps a bot only when Telegram knows its token; a wrong chat shows at the first message. */
  async save(typedToken: string, typedChatId: string): Promise<IpcResult<TelegramStoreStatus>> {
    const bot = { token: typedToken.trim(), chatId: typedChatId.trim() };
    if (!TOKEN.test(bot.token)) return failed(t(TELEGRAM_TOKEN_FORMAT));
    if (!CHAT_ID.test(bot.chatId)) {
      return failed(t("Chat ID berupa angka (boleh diawali minus untuk grup) atau @namakanal."));
    }
    // Checked before the request, so a token that could not be stored encrypted is never sent out
    // either.
    if (!this.#options.secrets.available) {
      return failed(t("Sistem operasi ini tidak menyediakan penyimpanan terenkripsi, jadi token tidak disimpan."));
    }
    const known = await this.#call(bot.token, "getMe");
    if (!known.ok) return known;
    try {
      replaceFile(this.#file, this.#options.secrets.encrypt(JSON.stringify(bot)), 0o600);
    } catch (error) {
      return failed((error as Error).message);
    }
    // Set only after the write succeeded; a refusal or a failed write leaves the earlier bot in
    // use.
    this.#bot = bot;
    return { ok: true, data: this.status() };
  }

  remove(): TelegramStoreStatus {
    rmSync(this.#file, { force: true });
    // Null, not undefined, which would make the next call look for the file again.
    this.#bot = null;
    return this.status();
  }

  async send(text: string): Promise<IpcResult<true>> {
    const bot = this.#kept();
    if (!bot) return failed(t("Telegram belum diatur. Isi token bot dan chat ID di Pengaturan."));
    const now = this.#options.now();
    // Drops sends that are a minute old or more, so the limit covers a sliding minute: with 20
    // sends at 0 s, the next may go at 60 s. A message that Telegram then refuses has still used
    // its place.
    this.#sentAt = this.#sentAt.filter((at) => now - at < 60_000);
    if (this.#sentAt.length >= PER_MINUTE) {
      return failed(t("Terlalu banyak pesan Telegram dalam satu menit; pesan ini tidak dikirim."));
    }
    // Before the call, so that messages sent together can't pass the limit.
    this.#sentAt.push(now);
    return this.#call(bot.token, "sendMessage", {
      chat_id: bot.chatId,
      text: cutText(text, MAX_TEXT),
      disable_web_page_preview: true,
    });
  }

  #kept(): Bot | null {
    // Compares with undefined because null is an answer too: no bot, already looked up.
    if (this.#bot === undefined) this.#bot = this.#read();
    return this.#bot;
  }

  /** What this user can't decrypt, such as another user's file, counts as no bot. */
  #read(): Bot | null {
    if (!existsSync(this.#file)) return null;
    try {
      // Failed decryption, broken JSON and a wrong shape all throw, and end in the same catch.
      return botSchema.parse(JSON.parse(this.#options.secrets.decrypt(readFileSync(this.#file))));
    } catch {
      return null;
    }
  }

  async #call(token: string, method: "getMe" | "sendMessage", body: object = {}): Promise<IpcResult<true>> {
    let response: Response;
    let answer: z.infer<typeof answerSchema>;
    try {
      response = await fetch(`${this.#options.api}/bot${token}/${method}`, {
        method: "POST",
        headers: { "content-type": "application/json" },
        body: JSON.stringify(body),
        signal: AbortSignal.timeout(TIME_LIMIT_MS),
      });
      // The body is read inside the try, so a timeout halfway through it is also told as a
      // connection problem.
      answer = readJson(answerSchema, await response.text(), {});
    } catch {
      return failed(t("Telegram tidak bisa dihubungi. Periksa koneksi internet."));
    }
    if (response.ok && answer.ok) return { ok: true, data: true };

    // Without a description the status stands in, such as "HTTP 502".
    const why = answer.description ?? `HTTP ${response.status}`;
    // The status decides first; the wording is searched only for the refusals that remain, and
    // whatever matches nothing is passed on as Telegram put it.
    if (response.status === 401 || response.status === 404) {
      return failed(t("Token bot ditolak Telegram. Salin ulang token dari @BotFather."));
    }
    if (/chat not found/i.test(why)) {
      return failed(t("Chat ID tidak ditemukan. Kirim pesan apa saja ke bot Anda dulu, lalu periksa chat ID-nya."));
    }
    if (/bot was blocked|can't initiate/i.test(why)) {
      return failed(t("Bot belum boleh mengirim ke chat itu. Buka bot di Telegram dan tekan Start."));
    }
    return failed(t("Telegram menolak: {why}", { why }));
  }
}
