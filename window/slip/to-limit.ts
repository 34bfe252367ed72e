import { windowApi } from "../base/api.ts";

/** What the settings call the places of a limit: in the form of all accounts, and in that of an account's own. */
export const limitPlace = (limit: string): string => `limit-${limit}`;
export const ownLimitPlace = (limit: string, account: string): string => `own-${limit}${endOfPlaces(account)}`;

/** How the names of all places end that are an account's own. They stand in links, too. */
export const endOfPlaces = (account: string): string => `-of-${encodeURIComponent(account)}`;

/** Opens the settings at the limit that holds for this account: its own where it has one, else that of all accounts. */
export async function toLimit(limit: string, account: string | undefined): Promise<void> {
  const risk = account === undefined ? undefined : await windowApi.riskAccountGet(account);
  const isOwn = account !== undefined && risk?.ok && risk.data && Object.hasOwn(risk.data.override, limit);
  location.hash = isOwn
    ? `/pengaturan/akun/${ownLimitPlace(limit, account)}`
    : `/pengaturan/order/${limitPlace(limit)}`;
}

export function toLimits(): void {
  location.hash = "/pengaturan/order/risk-limits";
}
