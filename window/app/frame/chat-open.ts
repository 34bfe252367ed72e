/*
 * Keeps a stored yes or no for the chat, no by default.
 */
import { z } from "zod";
import { stored } from "../../base/state/stored.ts";

export const chatWanted = stored("zuv.chat", z.boolean(), false);
