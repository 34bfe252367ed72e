import { join } from "node:path";

/** How an AI client starts the small program that joins it to this one. */
export interface ShimCommand {
  command: string;
  args: string[];
  env: Record<string, string>;
}

/**
 * AI clients pass on little of their own environment, so the data folder is named. The shim runs on the user's own
 * Node, which the starter names if the program runs on another: that one may be replaced while clients run.
 */
export const shimCommand = (program: string, userData: string): ShimCommand => ({
  command: process.env.ZUV_USERS_NODE || process.execPath,
  args: [join(program, "shim.js")],
  env: { ZUV_USER_DATA_DIR: userData },
});
