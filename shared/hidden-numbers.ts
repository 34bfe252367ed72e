/** The key under which the window remembers whether numbers are hidden, as "1" or "0". */
export const HIDES_NUMBERS = "zuv.acct.hideId";

const FEWEST_DIGITS = 3;

/** What stands for a login, for somebody who shares their screen: as much of its end as tells it from those of others. */
export function maskLogin(login: string, accounts: readonly { login: string }[]): string {
  const others = accounts.filter((account) => account.login !== login);
  let digits = FEWEST_DIGITS;
  while (digits < login.length && others.some((other) => other.login.endsWith(login.slice(-digits)))) digits++;
  return `•••${login.slice(-digits)}`;
}

const escaped = (text: string) => text.replace(/[\\^$.*+?()[\]{}|]/g, "\\$&");

/** The text with the logins and brokers of these accounts masked, in each form in which texts name them. */
export function withoutNumbers(text: string, accounts: readonly { login: string; server: string }[]): string {
  const names = new Map<string, string>();
  // The first that fits is taken, so the longer forms stand first.
  for (const { login, server } of accounts) {
    for (const both of [`${server}:${login}`, `${login} @ ${server}`]) names.set(both, maskLogin(login, accounts));
  }
  for (const { login } of accounts) if (login) names.set(login, maskLogin(login, accounts));
  for (const { server } of accounts) if (server) names.set(server, "•••");
  if (names.size === 0) return text;
  // Within a longer number or word it is something else.
  const any = new RegExp(`(?<![\\w]|\\d[.,])(?:${[...names.keys()].map(escaped).join("|")})(?!\\w|[.,]\\d)`, "g");
  return text.replace(any, (name) => names.get(name) ?? name);
}
