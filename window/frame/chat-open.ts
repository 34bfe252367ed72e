/*
 * Declares one shared boolean under the key "zuv.chat", with false as its default.
 */
import { z } from "zod";
import { stored } from "../state/stored.ts";

export const chatWanted = stored("zuv.chat", z.boolean(), false);
