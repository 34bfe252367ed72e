import type { UiPermissionKind } from "../../../shared/settings.ts";
import { KIND_WORDS } from "../../../shared/ui-kinds.ts";

/** What an AI is told it may not do. In the window the language shares its kind with the buttons that reset settings. */
export const KIND_TEXTS: Record<UiPermissionKind, string> = {
  ...KIND_WORDS,
  language: "change the language or reset settings",
};

export const isPermissionKind = (kind: string): kind is UiPermissionKind => Object.hasOwn(KIND_TEXTS, kind);
