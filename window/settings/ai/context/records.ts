/*
 * Derives the record types from the answers of the tools that write them.
 */
import type { ToolAnswer } from "../../../base/data/tools.ts";

export type Preference = ToolAnswer<"set_preference">;
export type ContextNote = ToolAnswer<"update_context_note">;
export type Strategy = ToolAnswer<"set_strategy_status">;
