import { useLayoutEffect, useRef, useState } from "react";
import { t } from "../../../shared/i18n/t.ts";
import { useAsShown } from "../../account/hidden-numbers.ts";
import { clearHighlight } from "../guide/pointer.ts";
import type { AiGuideState } from "../guide/state.ts";
import { aiCalloutPlacement, type Box, CALLOUT_HEIGHT, CALLOUT_WIDTH } from "./geometry.ts";
import { UserButton } from "./user-button.tsx";
import "./callout.css";

/** The tip keeps off the callout's round corners. */
const TIP_INSET = 16;
const along = (at: number, length: number) => Math.max(TIP_INSET, Math.min(at, length - TIP_INSET));

export const stepText = ({ step, of }: AiGuideState) => step && of && t("Langkah {n} dari {of}", { n: step, of });

/** The AI's note, beside what it names. */
export function AiCallout({ state, box }: { state: AiGuideState; box: Box }) {
  const note = useRef<HTMLDivElement>(null);
  const asShown = useAsShown();
  const [height, setHeight] = useState(CALLOUT_HEIGHT);
  // The callout is placed by the note's real height, so that a short note stays close to its target.
  useLayoutEffect(() => setHeight(note.current?.offsetHeight ?? CALLOUT_HEIGHT), []);
  const sellAndBuy = document.querySelector("[data-keep-free]")?.getBoundingClientRect();
  const { side, x, y } = aiCalloutPlacement(box, height, sellAndBuy);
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
      <p>{asShown(state.text)}</p>
      <footer>
        <span>{stepText(state) || state.label}</span>
        <UserButton kind="quiet" run={clearHighlight}>
          {t("Lewati")}
        </UserButton>
      </footer>
    </div>
  );
}
