import type { TradePreview } from "../../../shared/orders.ts";
import { because, Refusal, reasonsOf } from "../../../shared/refusals/refusals.ts";
import type { Reason } from "../../../shared/refusals/wording.ts";
import type { OpenRequest, TradeRequest } from "../../bridge/records.ts";
import type { ConfirmResult } from "../confirm.ts";
import type { Asked, TradeGuard } from "../guard.ts";
import { aiStopReason } from "../halt.ts";
import type { Confirmable, StoredPreview } from "../open-previews.ts";
import type { Figures } from "../previews/prepared.ts";
import type { Come, GridsEnd } from "./end-sending.ts";

/** Single previews that are confirmed with one token. */
export interface Bundle extends Confirmable {
  kind: "grid" | "grid_action" | "bulk";
  asked: Asked;
  /** In the order of sending. */
  legs: BundleLeg[];
  /** 0 for a bulk action. */
  grid_id: number;
  /** The profit at which the expert closes the whole grid. */
  basket?: number;
  /** For what closes whole grids, cancels their waiting orders or changes their levels. */
  ends?: GridsEnd;
  /** Its entries were named one by one, not as all that there are. */
  isNamed?: boolean;
  /** What it doesn't change, though it was asked to. */
  leaves?: Reason;
  /** How many of its steps have their answers. */
  done?: number;
  /** For a grid that is being sent. */
  tickets?: Come;
  /** Set when the levels of what hasn't left were changed. */
  changed?: Reason;
  /** Ends with the last of its steps. */
  sending?: Promise<unknown>;
}

export interface BundleLeg {
  label: string;
  /** Taken out of the guard's open previews: it can be confirmed only with its bundle, and for as long as that. */
  preview: StoredPreview;
  onceFilled?: PlannedStep;
  /** Set once it was its turn. */
  leaving?: Promise<ConfirmResult>;
}

/** One step of a bundle that is still to be previewed. */
export interface PlannedStep<P extends TradePreview<Figures> = TradePreview<Figures>> {
  label: string;
  /** Makes the refusal's reason, which names this step. */
  refused: (why: readonly Reason[]) => Reason;
  preview: () => Promise<P>;
  /** For a waiting order: does the same to the position that it is if it fills before it is this step's turn. */
  onceFilled?: PlannedStep;
}

/**
 * So many entries are previewed, or get their new levels, at the same time: one by one, the price may pass a stop before the
 * last of them has it. An expert that does one after the other lets a close wait until it is through with these.
 */
export const TOGETHER = 5;

export const changesLevels = (request?: TradeRequest): boolean =>
  request?.action === "modify" || request?.action === "modify_order";

export const positionsLabel = (tickets: readonly number[]) =>
  `${tickets.length > 1 ? "positions" : "position"} ${tickets.join(", ")}`;

/** The label of a bundle's `n`th leg, from its request. */
export function legLabel(request: TradeRequest | undefined, n: number): string {
  if (request?.action === "close_many") return positionsLabel(request.tickets.split(",").map(Number));
  if (!request || !("ticket" in request)) return `order ${n}`;
  const isWaiting = request.action === "cancel" || request.action === "modify_order";
  return isWaiting ? `order ${request.ticket}` : positionsLabel([request.ticket]);
}

export const positionLeg = (tickets: readonly number[], preview: PlannedStep["preview"]): PlannedStep => ({
  label: positionsLabel(tickets),
  refused: (why) => because("position_refused", { tickets, why }),
  preview,
});

export const orderLeg = (
  ticket: number,
  preview: PlannedStep["preview"],
  onceFilled?: PlannedStep["preview"],
): PlannedStep => ({
  label: `order ${ticket}`,
  refused: (why) => because("order_refused", { ticket, why }),
  preview,
  ...(onceFilled && { onceFilled: positionLeg([ticket], onceFilled) }),
});

/**
 * Previews the steps, so many of them `together`. After a refused step the others are still previewed, so that the caller learns
 * every reason at once. Only a reason against the whole bundle ends it early.
 */
export async function previewSteps<P extends TradePreview<Figures>>(
  guard: TradeGuard,
  asked: Asked,
  symbol: string | undefined,
  steps: readonly PlannedStep<P>[],
  together = TOGETHER,
) {
  const { era } = guard;
  const legs: BundleLeg[] = [];
  const previews: P[] = [];
  const refused: Reason[] = [];
  for (let done = 0; done < steps.length && !unfit(guard, era); done += together) {
    const next = steps.slice(done, done + together);
    const answers = await Promise.allSettled(next.map((step) => previewStep(guard, step)));
    for (const [i, answer] of answers.entries()) {
      if (answer.status === "rejected") {
        refused.push(next[i].refused(reasonsOf(answer.reason)));
        continue;
      }
      legs.push(answer.value.leg);
      previews.push(answer.value.made);
    }
  }
  const reason = unfit(guard, era);
  if (reason) throw guard.refusal(asked, symbol, [reason]);
  return { legs, previews, refused };
}

export async function previewStep<P extends TradePreview<Figures>>(guard: TradeGuard, step: PlannedStep<P>) {
  const { label, onceFilled } = step;
  const made = await step.preview();
  // How long it stands, what it brings and what it ends is asked of the bundle as a whole.
  const alone = { expiresAt: Number.POSITIVE_INFINITY, gain: undefined, ofAll: undefined, brackets: [] };
  const preview = { ...guard.previews.take(made.confirm_token), ...alone };
  return { made, leg: { label, preview, onceFilled } satisfies BundleLeg };
}

/** Why the steps can't be confirmed together any more: their caller was paused, or the first ones were dropped. */
function unfit(guard: TradeGuard, era: number): Reason | undefined {
  if (era !== guard.era) return because("limits_changed");
  return aiStopReason(guard);
}

/** For bundles that go as a whole or not at all. */
export async function previewWhole<P extends TradePreview<Figures>>(
  guard: TradeGuard,
  asked: Asked,
  symbol: string,
  steps: readonly PlannedStep<P>[],
  together?: number,
) {
  const { legs, previews, refused } = await previewSteps(guard, asked, symbol, steps, together);
  if (refused.length > 0) throw new Refusal(refused);
  return { legs, previews };
}

/** What a step orders anew. */
export const lotsOf = ({ request }: StoredPreview): number => (request.action === "open" ? request.volume : 0);

/** The new orders of it. */
export const ordersOf = ({ legs }: Pick<Bundle, "legs">): OpenRequest[] =>
  legs.flatMap(({ preview: { request } }) => (request.action === "open" ? request : []));

export function bundleRow({ token, kind, symbol, grid_id, account }: Bundle) {
  const request = kind === "bulk" ? { bulk: true } : { grid_id };
  return { token, action: kind, symbol, request, account };
}
