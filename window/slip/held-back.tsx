import { useContext, useSyncExternalStore } from "react";
import { useNameElsewhere } from "../account/name-elsewhere.ts";
import { WorkBar } from "../base/widgets/work-bars.tsx";
import { heldBackText } from "./instead.ts";
import { SlipContext } from "./open-slip.ts";
import "./held-back.css";

/** Names the orders of AIs whose slips wait until their user is through with what they have open. */
export function SlipsHeldBack() {
  const nameElsewhere = useNameElsewhere();
  const slips = useContext(SlipContext);
  const text = useSyncExternalStore(slips.subscribe, () => heldBackText(slips.heldBack(), nameElsewhere));
  return (
    text && (
      <WorkBar className="slips-held-back" tone="waiting">
        <p>{text}</p>
      </WorkBar>
    )
  );
}
