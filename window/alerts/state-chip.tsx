import { type Status, StatusChip } from "../base/widgets/status-chip.tsx";
import type { PriceAlert } from "./records.ts";
import { ALERT_STATE_LABELS } from "./words.ts";

type State = PriceAlert["state"];

const TONES: Record<State, Status["tone"]> = { active: "waiting", fired: "good", paused: "off", expired: "off" };

export const AlertStateChip = ({ state, text = ALERT_STATE_LABELS[state]() }: { state: State; text?: string }) => (
  <StatusChip tone={TONES[state]} text={text} />
);
