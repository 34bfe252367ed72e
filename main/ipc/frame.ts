import type { Channel } from "../../shared/channels.ts";

/** Where the handler families register; values come from the window as it sent them, unchecked. */
export interface IpcFrame {
  /** Serves a request: what the handler answers or throws reaches the window. */
  handle(channel: Channel, handler: (...args: unknown[]) => unknown): void;
  /** Receives a message that has no answer. */
  on(channel: Channel, listener: (...args: unknown[]) => void): void;
}
