import type { MessageCreateParamsNonStreaming } from "@anthropic-ai/sdk/resources/messages";

/** What the provider's form asks a model. It offers a tool, as every request of the chat does: some refuse just that. */
export const trialQuestion = (model: string) =>
  ({
    model,
    max_tokens: 16,
    messages: [{ role: "user", content: "ping" }],
    tools: [
      {
        name: "get_quote",
        description: "The price of a symbol.",
        input_schema: { type: "object", properties: { symbol: { type: "string" } } },
      },
    ],
  }) satisfies MessageCreateParamsNonStreaming;
