import { refuse } from "../../../shared/refusals/refusals.ts";
import { isPermissionKind } from "../../../shared/settings.ts";
import type { AiActor } from "../../../shared/ui-control.ts";
import { askUserConsent } from "../guide/consent.ts";
import { aboutOf, sentBy, tradesOf } from "../map/told.ts";
import { actionKindOf, aiZoneOf, permissionFor, type ZoneMark } from "../map/zones.ts";
import type { WindowRequest } from "../op.ts";
import { askedOrder } from "./asked-order.ts";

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
  /** The order that it sends at once, by `aiSends`. */
  sends: string | undefined;
}

/** Throws for a control that is the user's alone. */
export function demandOf(element: Element): Demand {
  const mark = aiZoneOf(element);
  if (mark.zone === "deny") throw refuse("control_not_for_ai");
  const [about, trades, sends] = [aboutOf, tradesOf, sentBy].map((read) => read(element));
  return { kind: actionKindOf(element, mark), zone: mark.zone, about, trades, sends };
}

/**
 * Returns when all demands are allowed. Refusals come before any question, and a kind is asked about once. Answers whether
 * the user has said yes, whether that was to something that hangs on what they have chosen around it, and what they have read
 * of an order that is sent at once.
 */
export async function checkUiPermission(demands: Demand[], request: WindowRequest, sentence: () => string) {
  const questions = new Map<string, Pick<Demand, "about" | "trades" | "sends">>();
  let isVague = false;
  let agreed: AiActor["agreed"];
  for (const { kind = "", zone, about, trades, sends } of demands) {
    const permission = permissionFor(kind, { zone }, request.perms, trades);
    if (permission === "ask") {
      // What their own words call for, no permission switches off.
      const isSet = permissionFor(kind, { zone }, request.perms) === "ask";
      questions.set(isSet ? kind : "opens", { about, trades, sends });
      isVague ||= zone === "confirm" && about === undefined;
    }
    if (permission === "ask" || permission === "auto") continue;
    throw isPermissionKind(kind) ? refuse("permission_never", { kind }) : refuse("control_not_for_ai");
  }
  for (const [kind, { about, trades, sends }] of questions) {
    const order = sends ? await askedOrder(sends, request) : undefined;
    const press = () => (about ? `${sentence()} (${about})` : sentence());
    const textNow = () => (order ? `${press()}. ${order.words}` : press());
    await askUserConsent(request, kind, textNow(), { trades, textNow, question: press().replace(RESULTS, "") });
    agreed = order ?? agreed;
  }
  return { asked: questions.size > 0, isVague, agreed };
}
