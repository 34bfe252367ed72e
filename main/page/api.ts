/*
 * Builds the source text of the window api. An entry of API_TABLE becomes a method that
 * subscribes, sends or makes a request on its channel, depending on its kind. The entries and
 * flags go into the text as JSON, because buildApi runs in the page and can't reach this module's
 * imports.
 */
import type { Transport } from "../../desktop/messages.ts";
import { API_FLAGS, API_TABLE, type ApiKind } from "../../shared/api.ts";
import { CH } from "../../shared/channels.ts";

type Entry = readonly [name: string, kind: ApiKind, channel: string];

/** Runs in the page, as text: it may use nothing from outside itself. */
function buildApi(transport: Transport, lang: unknown, entries: Entry[], flags: string[]): object {
  const api: Record<string, unknown> = { lang: lang === "en" ? "en" : "id" };
  for (const [name, kind, channel] of entries) {
    const prepare = (args: unknown[]): unknown[] => {
      // Only `true` itself counts: a flag called with 1 or "yes" passes false, and further
      // arguments are dropped.
      if (flags.includes(name)) return [args[0] === true];
      return name === "tool" ? [args[0], args[1] ?? {}, ...args.slice(2)] : args;
    };
    if (kind === "push") api[name] = (listener: () => void) => transport.on(channel, listener);
    else if (kind === "message") api[name] = (...args: unknown[]) => transport.send(channel, args);
    else api[name] = (...args: unknown[]) => transport.request(channel, prepare(args));
  }
  return api;
}

/**
 * The channel's key is swapped for its value in CH here, since the page has no CH to look it up
 * in.
 */
const entries: Entry[] = Object.entries(API_TABLE).map(([name, [kind, channel]]) => [name, kind, CH[channel]]);

/** Source of the window api, for the toolkit's messages. */
export const PAGE_API = `(transport, lang) => (${buildApi})(transport, lang, ${JSON.stringify(entries)}, ${JSON.stringify(API_FLAGS)})`;
