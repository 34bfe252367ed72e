export interface TelegramStoreStatus {
  present: boolean;
  last4: string | null;
  chatId: string | null;
  encryption: boolean;
}

export interface TelegramStatus extends TelegramStoreStatus {
  /** Not offered in this build yet. */
  soon: boolean;
}
