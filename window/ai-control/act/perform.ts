import { refuse, refusedFor } from "../../../shared/refusals/refusals.ts";
import {
  AI_ACTOR,
  type AiActor,
  type ScreenPlace,
  type UiActionAnswer,
  type UiOwnChanges,
} from "../../../shared/ui-control.ts";
import { touchAs } from "../../base/data/actor.ts";
import { whyNotTaken } from "../../base/state/untaken-presses.ts";
import { checkStillWanted, showCutShort, showGuide, showUndone } from "../guide/guide.ts";
import { ensureInView } from "../guide/in-view.ts";
import { clearHighlight, clearHighlightAfter, pointAt, pressCursor } from "../guide/pointer.ts";
import { checkNotSent } from "../guide/typed-texts.ts";
import { besideUser, userWentOn, waitUserIdle } from "../guide/user-idle.ts";
import { accessibleName } from "../map/accessible-name.ts";
import { collectControls } from "../map/collect-controls.ts";
import { controlState } from "../map/control-state.ts";
import { mapRoot } from "../map/dialogs.ts";
import { screenPlace, uiGeneration } from "../map/refs.ts";
import { roleOf } from "../map/roles.ts";
import { isShown } from "../map/shown.ts";
import { asItsDoing, checkAsTold, checkKeyboard } from "../map/told.ts";
import { actionKindOf } from "../map/zones.ts";
import type { WindowRequest } from "../op.ts";
import { wait } from "../waits.ts";
import { outcomeOf } from "./outcome.ts";
import { beginOwnChanges } from "./own-changes.ts";
import { checkUiPermission, demandOf } from "./permission.ts";
import { settleDom } from "./settle.ts";
import { inTurn } from "./turns.ts";

const TARGET_STAYS_MS = 400;

export type OwnFields = Pick<UiActionAnswer, "typed" | "next" | "invalid" | "key" | "to">;

export interface UiAction {
  el: HTMLElement;
  /** What refusals call the control. */
  ref: string;
  action: UiActionAnswer["action"];
  /** Stands in the bar while the action is done. */
  line: string;
  /** Stands in the question whether it may be, with the control's name as it is by then: that may tell a price or a result. */
  sentence(): string;
  /** The controls whose zones decide, where that isn't just `el`: a key may operate others through it. */
  operates?(): Element[];
  /** It goes to whatever has the keyboard. */
  unnamed?: boolean;
  /** It at most closes what is open, whatever that is. */
  onlyLeaves?: boolean;
  /** Throws while it must not be done, whatever is allowed. */
  check?(): void;
  run(): OwnFields | undefined;
}

function checkUsable({ el, ref }: UiAction): void {
  if (el.closest("[inert]") || !mapRoot().root.contains(el)) {
    throw new Error(`"${ref}" is covered by a dialog or the lock now, so it cannot be used. Map again.`);
  }
  if (el.matches(":disabled, [aria-disabled=true]")) {
    const name = accessibleName(el) || ref;
    throw new Error(`"${name}" is disabled now, so it cannot be used. get_ui_tree shows what would enable it.`);
  }
}

/** Throws when the action can't be done as the page stands now. */
function examine(request: WindowRequest, action: UiAction) {
  // First: what has left the page has no zone any more either, and would pass for one that is closed to AIs.
  if (!isShown(action.el)) throw new Error(`"${action.ref}" is not on screen any more. Map again.`);
  const operated = action.operates?.() ?? [action.el];
  const demands = operated.map(demandOf);
  checkUsable(action);
  action.check?.();
  operated.forEach((control, at) => {
    if (demands[at].kind === "journal") checkNotSent(control);
  });
  if (!action.onlyLeaves) {
    if (action.unnamed) checkKeyboard(request);
    for (const control of operated) checkAsTold(request, control);
  }
  // Without figures: a price in a control's name may change while the control stays the same.
  const words = roleOf(action.el) && accessibleName(action.el).replace(/[\d\s.,+−-]/g, "");
  return { demands, meaning: JSON.stringify([uiGeneration(), demands, words]) };
}

/** Without where the user is by the end. */
type Done = Omit<UiActionAnswer, keyof ScreenPlace>;

const controlsNow = () => new Set(collectControls(mapRoot().root).map(({ element }) => element));
const missingFrom = (others: Set<Element>, some: Set<Element>) => [...some].filter((one) => !others.has(one)).length;

/**
 * The one way on which an AI operates a control. What always holds: it is done in sight of the user, in the AI's name,
 * and only if in that very moment the control is still what was checked and what the user may have been asked about.
 */
export async function performUiAction(
  request: WindowRequest,
  action: UiAction,
): Promise<UiActionAnswer & { undo?: UiOwnChanges }> {
  const generation = uiGeneration();
  const examined = examine(request, action);
  const { actor, answer, endChanges } = await inTurn(request, (checkWanted) =>
    perform(request, action, examined, checkWanted),
  );
  // Others go on meanwhile: a broker may be slow.
  const onStop = (isOut: boolean) => showCutShort(request, action.line, isOut);
  const outcome = answer.done && actor ? await outcomeOf(actor, request.work, onStop) : {};
  const place = screenPlace();
  const told = { ...answer, ...outcome };
  if (!told.done) showUndone(request, action.line);
  return {
    ...told,
    ...place,
    ...(place.generation !== generation && { refs: "the screen changed: earlier refs are no longer valid, map again" }),
    ...(actor && { undo: endChanges() }),
  };
}

async function perform(
  request: WindowRequest,
  action: UiAction,
  { demands, meaning }: ReturnType<typeof examine>,
  checkWanted: () => void,
): Promise<{ actor: AiActor | undefined; answer: Done; endChanges: () => UiOwnChanges }> {
  const { el, ref, line, sentence } = action;
  showGuide(request, line, "act");
  let answered: Awaited<ReturnType<typeof checkUiPermission>>;
  try {
    await waitUserIdle(request);
    await ensureInView(el);
    checkStillWanted(request);
    const glide = wait(pointAt(el, { line }));
    const askedAt = Date.now();
    answered = await checkUiPermission(demands, request, sentence);
    await glide;
    // If the user has begun to type meanwhile, the keys would go into the AI's field.
    await waitUserIdle(request);
    checkStillWanted(request);
    checkWanted();
    if (examine(request, action).meaning !== meaning) {
      throw new Error(`the screen changed around "${ref}" before this was done. Map again.`);
    }
    if (answered.isVague && userWentOn(askedAt, el)) throw refuse("user_went_on");
  } catch (error) {
    clearHighlight();
    showUndone(request, line);
    const trades = demands.find((demand) => demand.trades)?.trades;
    throw trades && refusedFor(error, "user_stopped_action") ? refuse("user_stopped_action", { trades }) : error;
  }

  const before = controlsNow();
  // Read before the action, which may remove the control from the page.
  const [kind, nameBefore] = [actionKindOf(el), accessibleName(el)];
  const { kind: granted, about } = demands.findLast((demand) => demand.kind) ?? {};
  pressCursor();
  const { by: source, session, client, work } = request;
  const { asked, agreed } = answered;
  const actor = AI_ACTOR.safeParse({ source, session, client, granted, asked, agreed, work }).data;
  const endChanges = beginOwnChanges();
  let own: OwnFields | undefined;
  const why_not = await asItsDoing(request, async () => {
    const why = whyNotTaken(() => {
      own = besideUser(el, () => touchAs(actor, action.run, endChanges));
    });
    await settleDom();
    return why;
  });
  clearHighlightAfter(TARGET_STAYS_MS);

  const after = controlsNow();
  const answer: Done = {
    done: why_not === undefined,
    ...(why_not && { why_not }),
    action: action.action,
    ...(kind && { kind }),
    target: `${nameBefore || (el.isConnected && accessibleName(el)) || "(unnamed)"} (${roleOf(el) ?? "element"})`,
    ...(about && { about }),
    ...(el.isConnected ? { state: controlState(el) } : { gone: true }),
    ...own,
    changed: { appeared: missingFrom(before, after), disappeared: missingFrom(after, before) },
  };
  return { actor, answer, endChanges };
}
