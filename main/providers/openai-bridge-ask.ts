import type { Json } from "./openai-bridge-json.ts";

/** A service that speaks chat completions; the key is empty for one that takes none. */
export interface Upstream {
  baseURL: string;
  key: string;
}

const post = ({ baseURL, key }: Upstream, request: Json, signal: AbortSignal): Promise<Response> =>
  fetch(`${baseURL.replace(/\/+$/, "")}/chat/completions`, {
    method: "POST",
    headers: { "content-type": "application/json", ...(key && { authorization: `Bearer ${key}` }) },
    body: JSON.stringify(request),
    signal,
  });

const refusesEffort = async (answered: Response): Promise<boolean> =>
  (answered.status === 400 || answered.status === 422) && (await answered.clone().text()).includes("reasoning_effort");

/**
 * Some models take tools only with `reasoning_effort` "none", and others refuse that field. A refusal that names it is
 * followed by one request the other way, and the way that worked is remembered.
 */
export class CompletionsClient {
  readonly #effortless = new Set<string>();

  async ask(upstream: Upstream, request: Json, signal: AbortSignal): Promise<Response> {
    const kind = JSON.stringify([upstream.baseURL, request.model, "tools" in request]);
    const send = (effortless: boolean) =>
      post(upstream, effortless ? { ...request, reasoning_effort: "none" } : request, signal);
    const known = this.#effortless.has(kind);
    const first = await send(known);
    if (!(await refusesEffort(first))) return first;
    const second = await send(!known);
    if (second.ok && known) this.#effortless.delete(kind);
    else if (second.ok) this.#effortless.add(kind);
    return second;
  }
}
