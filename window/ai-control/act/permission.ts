import { isRecord } from "../../../shared/is-record.ts";
import { neverText } from "../../../shared/ui-kinds.ts";
import { askUserConsent } from "../guide/consent.ts";
import { isPermissionKind, KIND_TEXTS } from "../guide/kinds.ts";
import { actionKindOf, aiZoneOf } from "../map/zones.ts";
import type { WindowRequest } from "../op.ts";

const DENY_SENTENCE =
  "this control is not for AI: LIVE mode, accounts, AI settings, updates and the chat input are the user's alone. Tell the user what to click (highlight_ui can point at it).";

/** What it takes to operate a control. */
interface Demand {
  kind: string | undefined;
  /** Where the user's permissions don't say otherwise. */
  asks: boolean;
}

/** Throws for a control that is the user's alone. */
export function demandOf(element: Element): Demand {
  const mark = aiZoneOf(element);
  if (mark.zone === "deny") throw new Error(DENY_SENTENCE);
  return { kind: actionKindOf(element, mark), asks: mark.zone === "confirm" };
}

/**
 * Comes back when all of it is allowed. What is forbidden is refused before anything is asked, and a kind is asked about
 * once. No permission speaks for a confirm zone without a kind, so that one always asks.
 */
export async function checkUiPermission(demands: Demand[], { perms }: WindowRequest, sentence: string): Promise<void> {
  const questions = new Set<string>();
  for (const { kind = "", asks } of demands) {
    const permission = (isRecord(perms) && perms[kind]) || (asks ? "ask" : "auto");
    if (permission === "ask") questions.add(kind);
    if (permission !== "never") continue;
    throw new Error(neverText(isPermissionKind(kind) ? KIND_TEXTS[kind] : kind));
  }
  for (const kind of questions) await askUserConsent(kind, sentence);
}
