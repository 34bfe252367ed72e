import type { API_TABLE, WindowApi } from "../../shared/api.ts";

type Table = typeof API_TABLE;
type PushName = { [Name in keyof Table]: Table[Name][0] extends "push" ? Name : never }[keyof Table];
type PushValues<Name extends PushName> = Parameters<Parameters<WindowApi[Name]>[0]>;

/** Tells the page what one of the window api's subscriptions is told. */
export type Push = <Name extends PushName>(name: Name, ...values: PushValues<Name>) => void;
