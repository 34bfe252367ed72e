import Anthropic, { type ClientOptions } from "@anthropic-ai/sdk";

/** Named, or the client would take the address of another service from the environment, and the key would go there. */
const ANTHROPIC_API = "https://api.anthropic.com";

type Patience = Pick<ClientOptions, "maxRetries" | "timeout">;

export const anthropicClient = (apiKey: string, baseURL = ANTHROPIC_API, patience: Patience = {}): Anthropic =>
  new Anthropic({ ...patience, apiKey, baseURL });

/** For other services that speak the Messages protocol: some look for the key in one header, some in the other. */
export const providerClient = (baseURL: string, key: string, patience: Patience = {}): Anthropic =>
  new Anthropic({
    ...patience,
    apiKey: key,
    baseURL,
    // A redirect would take "x-api-key" along to whatever server it names.
    fetchOptions: { redirect: "manual" },
    defaultHeaders: { authorization: `Bearer ${key}`, "x-api-key": key },
  });
