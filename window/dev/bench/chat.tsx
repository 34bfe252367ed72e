/*
 * Mounts a conversation and lets `write` add pieces of a long answer, as if it were streaming in.
 */
import { Conversation } from "../../chat/conversation.tsx";
import { ChatSession } from "../../chat/session.ts";
import { withText } from "../../chat/transcript.ts";
import { mount } from "./mount.ts";

const PASSAGE = `## XAUUSD on H1

Gold holds above **2,340** and the trend is still up, but the \`ATR\` has grown since the morning, so keep the lot small.

- Support at 2,338, tried *three* times
- Resistance at 2,371

| Zone | From | To |
|---|--:|--:|
| Buy | 2,338 | 2,342 |
| Sell | 2,368 | 2,371 |

`;

/**
 * The api has no methods at all, so text gets in through `write` alone.
 */
const chat = new ChatSession({ api: Object.create(null), nextFrame() {}, now: Date.now });
mount(
  <div style={{ display: "flex", width: 360, height: "100%" }}>
    <Conversation chat={chat} />
  </div>,
);

const answer = PASSAGE.repeat(100);

/**
 * Positions are characters of `answer`; to continue without gaps, each call starts where the last
 * one ended: (0, 50), then (50, 100).
 */
export function write(from: number, to: number): void {
  chat.state.patch({ items: withText(chat.state.get().items ?? [], answer.slice(from, to)) });
}
