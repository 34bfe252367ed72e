import { z } from "zod";
import { resolveSymbol } from "../broker/symbol-names.ts";
import type { Runtime } from "../runtime.ts";

/** A name that no caller means to write longer: the limit is checked, and left out of what clients are told. */
export const shortText = (most: number) =>
  z.string().refine((text) => text.length <= most, `longer than ${most} characters`);

/** A symbol as callers write it. No broker's name has more than 31 characters. */
export const symbolText = shortText(64);

/** The account's own name of a symbol that a caller may have left out. */
export const ownName = async (rt: Runtime, symbol: string | undefined) =>
  symbol ? resolveSymbol(rt.account().broker, symbol) : undefined;
