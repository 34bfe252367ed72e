import { join } from "node:path";

/** How an AI client starts the small program that joins it to this one. */
export interface ShimCommand {
  command: string;
  args: string[];
  env: Record<string, string>;
}

/**
 * AI clients pass on little of their own environment, so the data folder is named. They start it on the user's own Node,
 * which the starter names where the program runs on another: that one must be free to be replaced while they run.
 */
export const shimCommand = (program: string, userData: string): ShimCommand => ({
  command: process.env.ZUV_USERS_NODE || process.execPath,
  args: [join(program, "shim.js")],
  env: { ZUV_USER_DATA_DIR: userData },
});
