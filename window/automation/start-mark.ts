import { aiConfirm } from "../base/widgets/ai-marks.ts";
import type { Task } from "./texts.ts";

/** Marks what starts or reschedules a task: a team's case may send an order, any other may type into the terminal. */
export const startMark = ({ team }: Task) => aiConfirm(team ? "position" : "terminalInput");
