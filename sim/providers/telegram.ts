/*
 * Answers token checks and messages in the form of Telegram's Bot API, and passes nothing on. A
 * test fills the tokens and refusals beforehand and afterwards reads what was accepted. The form
 * of the token, its existence, the method, the chat and the text are checked in that order, and
 * the first failure decides the answer.
 */
import { answer, SimulatedService } from "./http-server.ts";

/** The Bot API's two methods that the program calls. */
export class SimulatedTelegram extends SimulatedService {
  /** The bots that exist, by token; without any, every well-formed token is one. */
  readonly tokens = new Set<string>();
  /** Chats that a message can't reach, with Telegram's reason. */
  readonly refusals = new Map<string, { status: number; description: string }>();
  readonly sent: { token: string; chat: string; text: string }[] = [];

  constructor() {
    super(({ path, body }, response) => {
      // Any other path leaves the token undefined, which fails the check of its form and ends in a
      // 404.
      const [, token, method] = /^\/bot([^/]+)\/(\w+)$/.exec(path) ?? [];
      const refuse = (status: number, description: string) =>
        answer(response, status, { ok: false, error_code: status, description });
      if (!/^\d+:[\w-]{30,}$/.test(token ?? "")) return refuse(404, "Not Found");
      if (this.tokens.size > 0 && !this.tokens.has(token)) return refuse(401, "Unauthorized");
      if (method === "getMe") {
        const result = { id: Number(token.split(":")[0]), is_bot: true, first_name: "Sim", username: "sim_bot" };
        return answer(response, 200, { ok: true, result });
      }
      if (method !== "sendMessage") return refuse(404, "Not Found");
      const chat = String(body?.chat_id ?? "");
      const refusal = this.refusals.get(chat);
      if (refusal) return refuse(refusal.status, refusal.description);
      if (!chat || !body?.text) return refuse(400, "Bad Request: message text is empty");
      // Stored before the answer is built, so the first message accepted gets id 1.
      this.sent.push({ token, chat, text: body.text });
      answer(response, 200, {
        ok: true,
        result: { message_id: this.sent.length, chat: { id: chat }, text: body.text },
      });
    });
  }
}
