/*
 * Remembers a settings category by its key, with `akun` as the default.
 */
import { keyOf } from "../base/state/schemas.ts";
import { stored } from "../base/state/stored.ts";
import { SETTINGS_CATEGORIES } from "./categories.ts";

export const lastCategory = stored("zuv.set.cat", keyOf(SETTINGS_CATEGORIES), "akun");
