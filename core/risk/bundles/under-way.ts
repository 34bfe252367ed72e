import { errorText } from "../../../shared/error-text.ts";
import { refuse } from "../../../shared/refusals/refusals.ts";
import type { AuditRecord } from "../../store/audit.ts";
import { durably } from "../../store/db.ts";
import type { TradeGuard } from "../guard.ts";

/**
 * Notes on disk what goes in several steps, before the first: if the program ends meanwhile, the next start tells of it.
 * What `opens` positions doesn't go without the note. Closing and changing do, as they do one by one.
 */
export function announce(guard: TradeGuard, row: AuditRecord & { token: string }, opens: boolean): void {
  try {
    durably(() => guard.audit.outgoing.note({ ...row, account: row.account ?? guard.opts.accountKey }));
  } catch (error) {
    if (opens) throw refuse("log_unwritten", { cause: errorText(error) });
  }
}

export function arrived({ audit, opts }: TradeGuard, token: string): void {
  try {
    audit.outgoing.arrived(token);
  } catch (error) {
    // The outcome must reach whoever waits for it. At worst the next start tells it again.
    opts.log?.("the end of what went in several steps could not be written down:", errorText(error));
  }
}
