import { aiConfirm } from "../base/widgets/ai-marks.ts";
import type { Task } from "./texts.ts";

/** For what sets a task going, now or at a new time: a team's case may send an order, any other may type into the terminal. */
export const startMark = ({ team }: Task) => aiConfirm(team ? "position" : "terminalInput");
