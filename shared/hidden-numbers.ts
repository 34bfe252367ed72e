/** The key under which the window remembers whether numbers are hidden, as "1" or "0". */
export const HIDES_NUMBERS = "zuv.acct.hideId";

/** What stands for a login, for somebody who shares their screen. */
export const maskLogin = (login: string): string => `•••${login.slice(-3)}`;

const escaped = (text: string) => text.replace(/[\\^$.*+?()[\]{}|]/g, "\\$&");

/** The text with the logins and brokers of these accounts masked, in each form in which texts name them. */
export function withoutNumbers(text: string, accounts: readonly { login: string; server: string }[]): string {
  const names = new Map<string, string>();
  // The first that fits is taken, so the longer forms stand first.
  for (const { login, server } of accounts) {
    for (const both of [`${server}:${login}`, `${login} @ ${server}`]) names.set(both, maskLogin(login));
  }
  for (const { login } of accounts) if (login) names.set(login, maskLogin(login));
  for (const { server } of accounts) if (server) names.set(server, "•••");
  if (names.size === 0) return text;
  // Within a longer number or word it is something else.
  const any = new RegExp(`(?<![\\w]|\\d[.,])(?:${[...names.keys()].map(escaped).join("|")})(?!\\w|[.,]\\d)`, "g");
  return text.replace(any, (name) => names.get(name) ?? name);
}
