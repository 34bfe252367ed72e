/** Names an account everywhere, for example "Broker-Live:12345678". */
export function accountKey(login: string | number, server: string): string {
  return `${server}:${login}`;
}
