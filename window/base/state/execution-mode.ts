import type { ExecutionMode } from "../../../shared/status.ts";
import { store } from "./store.ts";

const mode = store<ExecutionMode | undefined>(undefined);

/**
 * Whether the window now says that orders are really sent, also for code outside the component tree; none until the main
 * process has told. What is pressed holds to it, whatever the mode is once the terminal has answered.
 */
export const executionMode = mode.get;

/** Called by the root alone, as soon as a status arrives. */
export const setExecutionMode = mode.set;
