import { UI_FIELDS, type UiWaitAnswer } from "../../../shared/ui-control.ts";
import { accessibleName } from "../map/accessible-name.ts";
import { resolveRef, screenPlace } from "../map/refs.ts";
import { isShown, pageText } from "../map/shown.ts";
import { squeezeText } from "../map/squeeze.ts";
import { aboutOf } from "../map/told.ts";
import { aiZoneOf, isHardDeny } from "../map/zones.ts";
import { fieldsOf, type WindowRequest } from "../op.ts";
import { until as comesTrue, wait } from "../waits.ts";
import { onUserClick } from "./user-click.ts";

const USUAL_WAIT_S = 10;
/** Not more often, since reading the page's text makes the browser lay it out. */
const LOOK_EVERY_MS = 120;
/** Time for the screen that the click leads to, since the answer describes it. */
const AFTER_CLICK_MS = 150;

type Outcome = Pick<UiWaitAnswer, "met" | "clicked" | "about" | "hint">;

async function userClicks(ref: string | undefined, limitMs: number): Promise<Outcome> {
  if (!ref) throw new Error('until "click" needs the ref of the control the user should click');
  const element = resolveRef(ref);
  const pressed = await new Promise<Pick<Outcome, "clicked" | "about"> | undefined>((resolve) => {
    const end = (what?: Pick<Outcome, "clicked" | "about">) => {
      clearTimeout(lapse);
      stopListening();
      resolve(what);
    };
    const lapse = setTimeout(end, limitMs);
    // Told as it was when pressed: the click may change or remove it.
    const stopListening = onUserClick(element, () =>
      end({
        clicked: isHardDeny(element) ? "" : accessibleName(element),
        about: aiZoneOf(element).zone === "deny" ? undefined : aboutOf(element),
      }),
    );
  });
  if (!pressed) return { met: false, hint: "The user has not clicked it yet. Ask them, or wait again." };
  await wait(AFTER_CLICK_MS);
  return { met: true, ...pressed };
}

function presenceOf(ref: string | undefined, text: string | undefined): () => boolean {
  if (ref) {
    const element = resolveRef(ref);
    return () => isShown(element);
  }
  const wanted = squeezeText(text, 120).toLowerCase();
  if (!wanted) throw new Error("give text to wait for, or a ref");
  return () => pageText().includes(wanted);
}

/** It only looks: the bar shows nothing of it, and it goes on after the user's stop. */
export async function uiWait(request: WindowRequest): Promise<UiWaitAnswer> {
  const fields = fieldsOf(request, UI_FIELDS.ui_wait);
  const { ref, text, timeout_s = USUAL_WAIT_S, until = ref && !text ? "click" : "appear" } = fields;
  const limitMs = timeout_s * 1000;
  const start = Date.now();
  const answer = ({ met, ...more }: Outcome) => ({
    met,
    until,
    waited_ms: Date.now() - start,
    ...more,
    ...screenPlace(),
  });
  if (until === "click") return answer(await userClicks(ref, limitMs));
  const isThere = presenceOf(ref, text);
  return answer({ met: await comesTrue(() => isThere() === (until === "appear"), limitMs, LOOK_EVERY_MS) });
}
