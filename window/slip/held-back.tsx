import { useSyncExternalStore } from "react";
import { useNameElsewhere } from "../account/name-elsewhere.ts";
import { Toast } from "../base/widgets/toast.tsx";
import type { SlipDesk } from "./desk.ts";
import { heldBackText } from "./instead.ts";
import "./held-back.css";

/** Names the orders of AIs whose slips wait until their user is through with what they have open. */
export function SlipsHeldBack({ desk }: { desk: SlipDesk }) {
  const nameElsewhere = useNameElsewhere();
  const text = useSyncExternalStore(desk.subscribe, () => heldBackText(desk.waiting(), nameElsewhere));
  return (
    <div className="slips-held-back">
      <Toast text={text} />
    </div>
  );
}
