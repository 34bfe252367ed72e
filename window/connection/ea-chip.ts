/*
 * Sums up the bridge and the accounts in a short text, a state and lines of detail. A bridge error
 * goes before all else; then several accounts are judged together, and a single one by the bridge
 * alone.
 */
import { t } from "../../shared/i18n/t.ts";
import type { AccountView, AppStatus } from "../../shared/status.ts";

interface EaChip {
  text: string;
  state: "ok" | "warn" | "bad" | "idle";
  /** Account by account, or whose terminal it is. */
  lines: string[];
}

/** The state of the terminals' experts, at one glance. */
export function eaChip(status: AppStatus | undefined): EaChip {
  const { bridge, accounts = [], activeAccount } = status ?? {};
  const several = accounts.length > 1;
  const online = accounts.filter((account) => account.online);
  return { text: text(), state: state(), lines: lines() };

  function text(): string {
    if (bridge?.error) return t("Bridge berhenti");
    if (several) return t("{online} dari {total} akun terhubung", { online: online.length, total: accounts.length });
    if (!bridge?.connected) return t("Menunggu EA");
    return bridge.healthy ? t("EA terhubung") : t("EA tidak merespons");
  }

  function state(): EaChip["state"] {
    if (bridge?.error) return "bad";
    // With two accounts both offline and the bridge down, this must come first: `every` on the
    // empty `online` would be true and give "ok". With the active one away and another healthy, it
    // goes on to "ok".
    if (!bridge?.connected && online.length === 0) return "idle";
    const healthy = several ? online.every((account) => account.healthy) : bridge?.healthy;
    return healthy ? "ok" : "warn";
  }

  function lines(): string[] {
    if (several) return accounts.map(accountLine);
    return bridge?.login ? [t("Akun {login}", { login: bridge.login })] : [];
  }

  function accountLine(account: AccountView): string {
    // Counts only for an account that is online.
    const answering = account.healthy ? "online" : t("tidak merespons");
    const active = account.key === activeAccount ? t(", aktif") : "";
    return `${account.label}: ${account.online ? answering : "offline"}${active}`;
  }
}
