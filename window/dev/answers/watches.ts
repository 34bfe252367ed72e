/*
 * Answers with one made-up board of watches, put together at load according to the scenes.
 */
import type { WindowApi } from "../../../shared/api.ts";
import { scene } from "../fake-api.ts";
import { madeUpBoard } from "../watch-data.ts";

const board = scene("no-watches") ? madeUpBoard(0, 0, 0) : madeUpBoard(2, 5, 4);
// The quota ends half an hour after loading.
if (scene("quota")) board.quota = { since: Date.now(), until: Date.now() + 1_800_000 };

export const api: Partial<WindowApi> = {
  watchBoard: async () => ({ ok: true, data: board }),
};
