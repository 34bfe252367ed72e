/** Names an account everywhere, for example "Broker-Live:12345678". */
export function accountKey(login: string | number, server: string): string {
  return `${server}:${login}`;
}

/** Its server and its login. */
export const ACCOUNT_KEY = /^(.+):(\d+)$/;
