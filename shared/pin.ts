/** The name of the error that a locked window gets for what only an open one may ask. */
export const LOCKED = "LockedError";

export interface PinConfig {
  bio: boolean;
  /** Minutes without activity after which the window locks; 0 means never. */
  idleMin: 0 | 1 | 5 | 15 | 30 | 60;
  onSleep: boolean;
  onMinimize: boolean;
  showAccount: boolean;
  hideNotes: boolean;
  aiOrders: "send" | "hold";
  /** Settings that ask for the PIN again even while the window is open. */
  ask: { risk: boolean; ai: boolean };
}

export type PinError = "noPin" | "held" | "wrong" | "length" | "same" | "sequence" | "grant" | "bad";

export interface PinResult {
  ok: boolean;
  error?: PinError;
  /** Milliseconds left of the hold, only with "held". */
  held?: number;
  /** Only on a wrong try that didn't start a hold. */
  triesLeft?: number;
}

export interface PinView {
  set: boolean;
  locked: boolean;
  /** 0 when no hold is running. */
  holdUntil: number;
  triesLeft: number;
  cfg: PinConfig;
  bioAvailable: boolean;
  bioKind: "touchid" | "windows" | "none";
  /** No PIN is set, or it was given in the last ten minutes. */
  granted: boolean;
  file: string;
}
