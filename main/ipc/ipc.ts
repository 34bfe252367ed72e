import { begin, OWNER } from "../../core/call/call.ts";
import type { Messages } from "../../desktop/messages.ts";
import type { API_TABLE, WindowApi } from "../../shared/api.ts";
import type { CH, Channel } from "../../shared/channels.ts";
import { failed, type IpcResult } from "../../shared/result.ts";
import type { WhileLocked } from "../pin/while-locked.ts";

type Table = typeof API_TABLE;
type RequestName = { [Name in keyof Table]: Table[Name][0] extends "request" ? Name : never }[keyof Table];
type Requested<On extends Channel> = {
  [Name in RequestName]: (typeof CH)[Table[Name][1]] extends On ? Name : never;
}[RequestName];
type AnswerOn<On extends Channel> = Awaited<ReturnType<WindowApi[Requested<On>]>>;

/** Where the handler families register; values come from the window as it sent them, unchecked. */
export interface Ipc {
  /** Serves a request: what the handler answers or throws reaches the window. */
  handle<On extends Channel>(channel: On, handler: (...args: unknown[]) => AnswerOn<On> | Promise<AnswerOn<On>>): void;
  /** Receives a message that has no answer. */
  on(channel: Channel, listener: (...args: unknown[]) => void): void;
}

/**
 * Only the main window's own page reaches these handlers: the toolkit lets no other in.
 * Requests wait for `ready`, so that a page that is quicker than the start finds the program as it will be. What the window
 * asks is its user's call, unless it tells that an AI's click set it off. While it is locked, nobody may be its user.
 */
export const makeIpc = (
  messages: Pick<Messages, "handle" | "on">,
  ready: Promise<unknown>,
  whileLocked: Pick<WhileLocked, "admit">,
): Ipc => ({
  handle: (channel, handler) =>
    messages.handle(channel, async (...args: unknown[]) => {
      await ready;
      whileLocked.admit(channel);
      return begin(OWNER, () => handler(...args));
    }),
  on: (channel, listener) =>
    messages.on(channel, (...args: unknown[]) => {
      whileLocked.admit(channel);
      begin(OWNER, () => listener(...args));
    }),
});

/** Tells a failure of the work as an answer. */
export async function attempt<T>(work: () => T | Promise<T>): Promise<IpcResult<T>> {
  try {
    return { ok: true, data: await work() };
  } catch (error) {
    return failed(error);
  }
}
