type TeamErrorCode =
  | "no_account"
  | "not_found"
  | "bad_input"
  | "bad_plan"
  | "symbol_busy"
  | "too_many"
  | "closed"
  | "wrong_status"
  | "wrong_role"
  | "no_retry"
  | "no_checks"
  | "hard_check"
  | "blocked"
  | "daily_limit";

/** A refusal; nothing was written. AI callers read its words, and the watches and the window know some by them. */
export class TeamError extends Error {
  override readonly name = "TeamError";
  readonly code: TeamErrorCode;

  constructor(code: TeamErrorCode, message: string) {
    super(message);
    this.code = code;
  }
}
