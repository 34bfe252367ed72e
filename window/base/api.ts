import type { WindowApi } from "../../shared/api.ts";

/** The way to the main process; there before any script of the page runs. Tools are called through data/. */
export const windowApi = (globalThis as unknown as { zuv: WindowApi }).zuv;
