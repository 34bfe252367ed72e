type Service = Record<"baseURL" | "key" | "model" | "fastModel", string>;

/** Points an AI command-line session at the service. */
export const providerEnv = ({ baseURL, key, model, fastModel }: Service): Record<string, string> => ({
  ANTHROPIC_BASE_URL: baseURL,
  ANTHROPIC_AUTH_TOKEN: key,
  // Emptied, since a key in the user's own environment would be taken instead of ours.
  ANTHROPIC_API_KEY: "",
  ANTHROPIC_MODEL: model,
  ANTHROPIC_DEFAULT_HAIKU_MODEL: fastModel,
  ANTHROPIC_DEFAULT_SONNET_MODEL: model,
  ANTHROPIC_DEFAULT_OPUS_MODEL: model,
  CLAUDE_CODE_SUBAGENT_MODEL: model,
  CLAUDE_CODE_DISABLE_NONESSENTIAL_TRAFFIC: "1",
});

/** The family name that the environment above turns into the service's fast or main model. */
export const providerArg = (model: string): "haiku" | "sonnet" => (/haiku/i.test(model) ? "haiku" : "sonnet");
