/** Names an account everywhere, for example "Broker-Live:12345678". */
export declare function accountKey(login: string | number, server: string): string;
