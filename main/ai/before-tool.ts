import { isOwn, sourceOf, theCall } from "../../core/call/call.ts";
import type { ToolRequest } from "../../core/runtime.ts";
import { DATA_TOOLS } from "../../core/tools/rights.ts";
import { type UiSource, uiSourceOf } from "../../shared/settings.ts";
import type { AskUser } from "./ask-user.ts";

interface BeforeToolHooks {
  /** Fails while the AI whose call this is has stopped: its user did that, or one of their limits. */
  checkMayChange: (source: UiSource) => void;
  /** Resolves when the user allows, fails when not. */
  askUser: AskUser;
  /** Told before an AI changes the user's data, so that it can be undone. */
  noteDataWrite: (source: UiSource, tool: string, account: string, args: ToolRequest["args"]) => unknown;
}

/** What the words of its question are made of. */
export const askedArgs = ({ args, work, whose }: ToolRequest) => ({
  ...args,
  schedule: undefined,
  ...work,
  account: whose,
});

/** What happens before an AI's tool runs: the user is asked where they want to be, and what it changes is noted. */
export const beforeTool =
  ({ checkMayChange, askUser, noteDataWrite }: BeforeToolHooks) =>
  async (request: ToolRequest): Promise<void> => {
    const { tool, account, args, work, ask, beside } = request;
    const source = uiSourceOf(sourceOf());
    if (!source) return;
    // One that has stopped sets no other to work either. What it arranged before goes on, and it may still take back its own.
    const changes = work?.for !== undefined || (DATA_TOOLS.has(tool.name) && !(work?.by && isOwn(work.by)));
    if (changes && !theCall().arranged) checkMayChange(source);
    if (ask) await askUser(source, ask, tool.name, askedArgs(request), beside);
    await noteDataWrite(source, tool.name, account, args);
  };
