import type { AccountInfo } from "../../bridge/records.ts";
import { fxInfo } from "../../broker/usd-rates.ts";
import type { OfAccount } from "../../report/records.ts";
import { type ReportFileResult, type Stamping, writeReport } from "../../report/report-file.ts";
import type { Runtime } from "../../runtime.ts";

/** Ends the description of a tool that writes a page. */
export const PAGE =
  " Writes a self-contained HTML page (works offline, light and dark theme) and returns the file path; tell the user the path and how to open it.";

/** The rights of such a tool. */
export const EXPORTS = {
  does: "writes",
  accounts: "one",
  permission: "export",
  undo: "none",
  unasked: "never",
} as const;

export async function ofAccount(rt: Runtime, { login, server, currency }: AccountInfo): Promise<OfAccount> {
  return {
    account: `${login} (${server})`,
    currency,
    fx: await fxInfo(rt.account().broker, currency, rt.cfg.usdIdrRate),
  };
}

/** The last step of a report: whatever fails before it leaves no file. */
export const saveReport = (rt: Runtime, name: string, page: string, stamping?: Stamping): ReportFileResult =>
  writeReport({ folder: rt.cfg.reportsDir, account: rt.account().key ?? "", name, page }, stamping);
