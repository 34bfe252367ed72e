/*
 * Draws an alert's state as a chip, with a tone for each state and words that the caller may
 * replace.
 */
import { t } from "../../shared/i18n/t.ts";
import { type Status, StatusChip } from "../base/widgets/status-chip.tsx";
import type { PriceAlert } from "./records.ts";
import { ALERT_STATE_LABELS } from "./words.ts";

type State = PriceAlert["state"];

const TONES: Record<State, Status["tone"]> = { active: "waiting", fired: "good", paused: "off", expired: "off" };

interface Props {
  state: State;
  text?: string;
  /** It can't fire in that state. */
  broken?: boolean;
}

/**
 * Broken outranks both state and text: even text given by the caller gives way to the fixed words.
 */
export const AlertStateChip = ({ state, text = ALERT_STATE_LABELS[state](), broken }: Props) =>
  broken ? <StatusChip tone="bad" text={t("Tidak jalan")} /> : <StatusChip tone={TONES[state]} text={text} />;
