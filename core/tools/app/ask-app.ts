import type { AppRequest, Runtime } from "../../runtime.ts";

const NO_APP = "this belongs to the Zuvara desktop app: not available in this server";

export function requireApp({ hooks: { app } }: Runtime) {
  if (!app) throw new Error(NO_APP);
  return app;
}

/** Asks the window. The program's hook decides whether the caller may, and how long the window may take. */
export const askApp = async (rt: Runtime, request: AppRequest): Promise<unknown> => requireApp(rt)(request);

/** The rights of a tool that looks at the window. */
export const LOOKS = { does: "reads", accounts: "one", unasked: "always" } as const;

/** The rights of one that changes it. The user's permissions are checked request by request, and not for the tool. */
export const CHANGES_WINDOW = {
  does: "writes",
  accounts: "one",
  permission: "none",
  undo: "none",
  unasked: "never",
  sparesAccount: () => true,
} as const;

/** The window's names for screens and looks are in small letters. */
export const asId = (text: string | undefined) => text?.trim().toLowerCase();

export const asTimeframe = (text: string | undefined) => text?.trim().toUpperCase();
