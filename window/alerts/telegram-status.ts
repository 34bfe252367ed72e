import { useEffect } from "react";
import type { TelegramStatus } from "../../shared/telegram.ts";
import { windowApi } from "../base/api.ts";
import { store } from "../base/state/store.ts";

const status = store<TelegramStatus | undefined>(undefined);

/** For whoever stored or removed the bot. */
export const readTelegramStatus = async (): Promise<void> =>
  status.set(await windowApi.telegramStatus().catch(() => undefined));

/** None until it was read, and when it can't be. */
export function useTelegramStatus(): TelegramStatus | undefined {
  useEffect(() => void readTelegramStatus(), []);
  return status.use();
}
