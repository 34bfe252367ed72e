import { maskLogin, withoutNumbers } from "../../../shared/hidden-numbers.ts";
import { keepFigures } from "../../accounts/recording.ts";
import type { AccountInfo } from "../../bridge/records.ts";
import { fxInfo } from "../../broker/usd-rates.ts";
import type { OfAccount } from "../../report/records.ts";
import { type ReportFileResult, type Stamping, writeReport } from "../../report/report-file.ts";
import type { Runtime } from "../../runtime.ts";
import { ct } from "../../text/ct.ts";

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
  sparesAccount: () => true,
  live: true,
} as const;

export async function ofAccount(rt: Runtime, { login, server, currency }: AccountInfo): Promise<OfAccount> {
  return {
    account: `${login} (${server})`,
    currency,
    fx: await fxInfo(rt.account().broker, currency, rt.usdIdrRate),
  };
}

interface Report<Data> {
  name: string;
  data: Data;
  render(data: Data): string | Promise<string>;
  stamping?: Stamping;
}

/** The last step of a report: whatever fails before it leaves no file. */
export async function saveReport<Data extends { account: string }>(
  rt: Runtime,
  { name, data, render, stamping }: Report<Data>,
): Promise<ReportFileResult> {
  const page = await render(await asPassedOn(rt, data));
  return writeReport({ folder: rt.cfg.reportsDir, account: rt.account().key, name, page }, stamping);
}

/**
 * Others read a page, too. It says when no real money stands behind its figures, and while its user hides logins and
 * brokers, not even its source holds one, nor the owner's name.
 */
async function asPassedOn<Data extends { account: string }>(rt: Runtime, data: Data): Promise<Data> {
  const { key } = rt.account();
  if (!rt.book.get(key)?.kind) await keepFigures(rt, key);
  const known = rt.book.get(key);
  const kind = known?.kind ?? (known?.demo ? "demo" : "real");
  const named = (account: string): Data => ({
    ...data,
    account: kind === "real" ? account : `${account}, ${ct(kind === "demo" ? "Demo" : "Kontes")}`,
  });
  if (!known || !(await rt.hooks.hidesNumbers())) return named(data.account);
  const accounts = rt.book.list();
  const shown = { ...named(known.alias ?? maskLogin(known.login, accounts)), holder: undefined };
  return JSON.parse(JSON.stringify(shown), (_, value) =>
    typeof value === "string" ? withoutNumbers(value, accounts) : value,
  );
}
