import type { Signatures } from "#tools";
import type { IpcResult, Problem } from "../../../shared/result.ts";

export type ToolName = keyof Signatures;
export type ToolArgs<Name extends ToolName> = Signatures[Name]["args"];
/** For one account. */
export type ToolAnswer<Name extends ToolName> = Signatures[Name]["answer"];
/** What it answers for the account "all": a row for each connected one. */
export interface AnswerForAll<Name extends ToolName> {
  accounts: ({ account: string; label: string; demo: boolean; result?: ToolAnswer<Name> } & Partial<Problem>)[];
}
export type ToolFailure = Extract<IpcResult, { ok: false }>;
export type ToolOutcome<Name extends ToolName> = { ok: true; data: ToolAnswer<Name> } | ToolFailure;

/** The names of the tools whose records say this: `ToolThat<{ does: "previews" }>`. */
export type ToolThat<Rights> = Extract<Signatures[ToolName], Rights>["name"];

/** Arguments may be left out where the tool needs none. */
export type ArgsOrNone<Name extends ToolName> =
  ToolArgs<Name> | (Record<never, never> extends ToolArgs<Name> ? undefined : never);

export type CallTool = <Name extends ToolName>(
  name: Name,
  ...args: undefined extends ArgsOrNone<Name> ? [args?: ToolArgs<Name>] : [args: ToolArgs<Name>]
) => Promise<ToolOutcome<Name>>;

/** The one place where what comes over a channel is believed to be what the tool's record says. */
export const typedCalls = (send: (name: ToolName, args: Record<string, unknown>) => Promise<IpcResult>): CallTool =>
  ((name: ToolName, args = {}) => send(name, args)) as CallTool;
