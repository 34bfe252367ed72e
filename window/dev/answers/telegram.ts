/*
 * Plays the store of a Telegram bot: saving, reading and removing share the one `bot` value.
 */
import type { TelegramStoreStatus } from "../../../shared/telegram.ts";
import { scene } from "../fake-api.ts";

/* Scenes: "telegram" it is offered */
const NO_BOT: TelegramStoreStatus = { present: false, last4: null, chatId: null, encryption: true };
let bot = NO_BOT;

export const api = {
  telegramStatus: async () => ({ ...bot, soon: !scene("telegram") }),
  telegramSave: async (token: string, chatId: string) => {
    // The token itself isn't kept, just its last four characters, counted after spaces around it
    // are cut off.
    bot = { ...NO_BOT, present: true, last4: token.trim().slice(-4), chatId };
    return { ok: true as const, data: bot };
  },
  telegramRemove: async () => {
    bot = NO_BOT;
    return bot;
  },
  telegramSend: async () => ({ ok: true as const }),
};
