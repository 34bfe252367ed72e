import { setTimeout as sleep } from "node:timers/promises";

const LOOK_MS = 500;

/** What a preview of a close tells beside the close itself: no close waits longer to learn of it. */
export const soon = <T>(list: Promise<T[]>): Promise<T[]> => Promise.race([list, sleep(LOOK_MS, [], { ref: false })]);
