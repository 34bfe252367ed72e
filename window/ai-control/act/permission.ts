import { refuse } from "../../../shared/refusals/refusals.ts";
import { isPermissionKind } from "../../../shared/settings.ts";
import { askUserConsent } from "../guide/consent.ts";
import { aboutOf, tradesOf } from "../map/told.ts";
import { actionKindOf, aiZoneOf, permissionFor, type ZoneMark } from "../map/zones.ts";
import type { WindowRequest } from "../op.ts";

/** In a control's name. They move with every price, and what was declined is the same at the next one. */
const RESULTS = /[+−][\d.,]+/g;

/** What it takes to operate a control. */
interface Demand {
  kind: string | undefined;
  zone: ZoneMark["zone"];
  /** What it acts on, if its name doesn't say so. */
  about: string | undefined;
  /** What it trades, by `aiTrades`. */
  trades: string | undefined;
}

/** Throws for a control that is the user's alone. */
export function demandOf(element: Element): Demand {
  const mark = aiZoneOf(element);
  if (mark.zone === "deny") throw refuse("control_not_for_ai");
  return { kind: actionKindOf(element, mark), zone: mark.zone, about: aboutOf(element), trades: tradesOf(element) };
}

/**
 * Returns when all demands are allowed. Refusals come before any question, and a kind is asked about once. Answers whether
 * the user has said yes, and whether that was to something that hangs on what they have chosen around it.
 */
export async function checkUiPermission(demands: Demand[], request: WindowRequest, sentence: () => string) {
  const questions = new Map<string, Pick<Demand, "about" | "trades">>();
  let isVague = false;
  for (const { kind = "", zone, about, trades } of demands) {
    const permission = permissionFor(kind, { zone }, request.perms);
    if (permission === "ask") {
      questions.set(kind, { about, trades });
      isVague ||= zone === "confirm" && about === undefined;
    }
    if (permission === "ask" || permission === "auto") continue;
    throw isPermissionKind(kind) ? refuse("permission_never", { kind }) : refuse("control_not_for_ai");
  }
  for (const [kind, { about, trades }] of questions) {
    const textNow = () => (about ? `${sentence()} (${about})` : sentence());
    const text = textNow();
    await askUserConsent(request, kind, text, { trades, textNow, question: text.replace(RESULTS, "") });
  }
  return { asked: questions.size > 0, isVague };
}
