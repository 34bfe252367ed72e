import { useEffect, useEffectEvent } from "react";
import type { ChartDrawing } from "../../../shared/drawings.ts";
import type { UiSource } from "../../../shared/settings.ts";

/**
 * What one part of the window tells the others, and with which detail. Only what happens stands here; that a value
 * changed is told by its store (the settings, a stored key).
 */
interface WindowEvents {
  /** Opens the AI activity panel, on this job or on the current one. */
  "zuv:ai-activity-open": number | undefined;
  /** The user has written to AI Chat. */
  "zuv:chat-asked": undefined;
  /** The user wants to send what they have written to AI Chat, which is still at work: it stays in the box. */
  "zuv:chat-interrupted": undefined;
  /** The user now reads this conversation in AI Chat; none while there is none. */
  "zuv:chat-opened": number | undefined;
  /** The user has deleted this conversation in AI Chat, or all of them. */
  "zuv:chat-deleted": number | undefined;
  /** The user has stopped AI Chat by its own button. */
  "zuv:chat-stopped": undefined;
  /** The user has stopped an AI that worked in the window: this session's, or that of a kind that has one only. */
  "zuv:ai-stopped": string;
  /** The user has seen what this AI changed, and left it so for as long as "Put back" was offered. */
  "zuv:undo-lapsed": { by?: UiSource; session?: string };
  /** The user has pressed "Put back" for an AI's changes, and its answer is there. */
  "zuv:put-back": undefined;
  /** A close in the window closed at least one position. */
  "zuv:closed": undefined;
  /** A press on a button did nothing: the button had only just come under the hand. */
  "zuv:press-dropped": undefined;
  /**
   * The slip of an order that an AI prepared is closed, or its time is over: what became of the order is known, or it can't
   * be sent any more.
   */
  "zuv:offer-closed": undefined;
  /** The user closes the slip of what they had typed for the broker, and it was sent. */
  "zuv:own-order-sent": undefined;
  /** The user wants all positions of this account closed that are shown: what waits to open others must not. */
  "zuv:closing-all": string;
  /** A drawing, as it was, now lies at other points: it was moved in this window, or back by an undo. */
  "zuv:drawing-moved": { drawing: ChartDrawing; to: ChartDrawing["points"] };
  /** The user has changed risk limits: what they refused before may pass by now. */
  "zuv:limits-saved": undefined;
  /** An API key or the AI provider is another one now: whoever shows keys or models asks again. */
  "zuv:models-changed": undefined;
  /** Shows the first steps again. */
  "zuv:onboarding": undefined;
}

type Name = keyof WindowEvents;
type Detail<N extends Name> = undefined extends WindowEvents[N]
  ? [detail?: WindowEvents[N]]
  : [detail: WindowEvents[N]];

/** Logic that is tried without a browser has no window. */
const target: EventTarget = globalThis.window ?? new EventTarget();

export function emit<N extends Name>(name: N, ...[detail]: Detail<N>): void {
  target.dispatchEvent(new CustomEvent(name, { detail }));
}

/** Answers how to stop. */
export function listen<N extends Name>(name: N, listener: (detail: WindowEvents[N]) => void): () => void {
  // The browser makes null of a detail that was left out.
  const hear = (event: Event) => listener((event as CustomEvent).detail ?? undefined);
  target.addEventListener(name, hear);
  return () => target.removeEventListener(name, hear);
}

/** Listens while the component is shown; `listener` may be a new function on every render. */
export function useWindowEvent<N extends Name>(name: N, listener: (detail: WindowEvents[N]) => void): void {
  const hear = useEffectEvent(listener);
  useEffect(() => listen(name, (detail) => hear(detail)), [name]);
}
