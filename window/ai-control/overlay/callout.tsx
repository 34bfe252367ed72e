import { useLayoutEffect, useRef, useState } from "react";
import { t } from "../../../shared/i18n/t.ts";
import { useAsShown } from "../../account/hidden-numbers.ts";
import { useNow } from "../../base/clocks.ts";
import { clearHighlight } from "../guide/pointer.ts";
import type { AiGuideState } from "../guide/state.ts";
import { calloutPlace } from "./callout-place.ts";
import { type Box, CALLOUT_HEIGHT, CALLOUT_WIDTH } from "./geometry.ts";
import { UserButton } from "./user-button.tsx";
import "./callout.css";

/** The tip keeps off the callout's round corners. */
const TIP_INSET = 16;
const along = (at: number, length: number) => Math.max(TIP_INSET, Math.min(at, length - TIP_INSET));

/** From one look whether the note still hides nothing to the next. */
const LOOK_MS = 250;

export const stepText = ({ step, of }: AiGuideState) => step && of && t("Langkah {n} dari {of}", { n: step, of });

/** The AI's note, beside what it names. Where it would hide what it mustn't, the bar alone tells it. */
export function AiCallout({ state, box }: { state: AiGuideState; box: Box }) {
  const note = useRef<HTMLDivElement>(null);
  const asShown = useAsShown();
  const [height, setHeight] = useState(CALLOUT_HEIGHT);
  // The callout is placed by the note's real height, so that a short note stays close to its target.
  useLayoutEffect(() => setHeight(note.current?.offsetHeight ?? CALLOUT_HEIGHT), []);
  useNow(LOOK_MS);
  const place = calloutPlace(box, height);
  const { side, x, y } = place ?? { side: undefined, x: 0, y: 0 };
  const tip =
    side === "right" || side === "left"
      ? { top: along(box.y + box.h / 2 - y, height) }
      : { left: along(box.x + box.w / 2 - x, CALLOUT_WIDTH) };
  return (
    <div
      ref={note}
      className="ai-callout"
      role="note"
      data-side={side}
      style={{ left: x, top: y, width: CALLOUT_WIDTH }}
    >
      <i style={tip} />
      <b>{t("Kata {ai}:", { ai: state.label })}</b>
      <p>{asShown(state.text)}</p>
      <footer>
        <span>{stepText(state)}</span>
        <UserButton kind="quiet" run={clearHighlight}>
          {t("Lewati")}
        </UserButton>
      </footer>
    </div>
  );
}
