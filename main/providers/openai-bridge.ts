import { randomBytes } from "node:crypto";
import { once } from "node:events";
import { createServer, type IncomingMessage, type Server, type ServerResponse } from "node:http";
import type { AddressInfo } from "node:net";
import { t } from "../../shared/i18n/t.ts";
import { sameSecret } from "../same-secret.ts";
import { withoutKey } from "./errors.ts";
import { errorBody, errorOf, failureOf, fromOpenAi } from "./openai-bridge-answer.ts";
import { CompletionsClient, type Upstream } from "./openai-bridge-ask.ts";
import { ExtraContent, type Json, parsed } from "./openai-bridge-json.ts";
import { toOpenAi } from "./openai-bridge-request.ts";
import { event, StreamTranslator } from "./openai-bridge-stream.ts";
import { trialQuestion } from "./trial-question.ts";

const MAX_BODY_CHARS = 30_000_000;
const CHECK_LIMIT_MS = 60_000;

/**
 * Lets clients of the Messages protocol use a service that speaks chat completions. They reach it on this computer with
 * a secret of this run; the service's own key goes to the service only.
 */
export class OpenAiBridge {
  /**
   * Made once per bridge object, so stop and start keep it: 24 bytes give 48 hex characters.
   */
  readonly secret = randomBytes(24).toString("hex");
  /**
   * Called for every question, so a changed provider counts from the next one without a restart.
   */
  readonly #upstream: () => Upstream | undefined;
  readonly #log: (...parts: unknown[]) => void;
  readonly #extras = new ExtraContent();
  readonly #client = new CompletionsClient();
  #server: Server | undefined;

  constructor(upstream: () => Upstream | undefined, log: (...parts: unknown[]) => void) {
    this.#upstream = upstream;
    this.#log = log;
  }

  get url(): string | undefined {
    const address = this.#server?.address() as AddressInfo | null | undefined;
    return address ? `http://127.0.0.1:${address.port}` : undefined;
  }

  async start(): Promise<void> {
    if (this.#server) return;
    // Nobody awaits this promise; #respond catches what #serve throws, which would otherwise be an
    // unhandled rejection.
    const server = createServer((request, response) => void this.#respond(request, response));
    // The client ends idle connections. If this side did too, a question that is just leaving on one would be lost.
    server.keepAliveTimeout = 0;
    // Port 0 lets the system pick a free port, which the url getter reads back.
    server.listen(0, "127.0.0.1");
    // Rejects if the server emits an error instead, and then #server stays unset.
    await once(server, "listening");
    this.#server = server;
  }

  async stop(): Promise<void> {
    const server = this.#server;
    if (!server) return;
    // Cleared before the wait, so url is undefined at once and a second stop returns early.
    this.#server = undefined;
    const closed = once(server, "close");
    server.close();
    // close() only refuses new connections and waits for active ones; a long stream would hold it
    // up.
    server.closeAllConnections();
    await closed;
  }

  async #respond(request: IncomingMessage, response: ServerResponse): Promise<void> {
    try {
      await this.#serve(request, response);
    } catch (error) {
      if (response.destroyed) return;
      const { message } = error as Error;
      this.#log("ai bridge:", message);
      // Once the headers are out the status can't change, so the response can only be ended.
      if (response.headersSent) response.end();
      else answer(response, 500, errorOf(500, message));
    }
  }

  async #serve(request: IncomingMessage, response: ServerResponse): Promise<void> {
    const refuse = (status: number, message: string) => answer(response, status, errorOf(status, message));
    if (!this.#knows(request)) return refuse(401, "not for this app");
    const path = (request.url ?? "").split("?")[0]!;
    const counts = path.endsWith("/v1/messages/count_tokens");
    if (request.method !== "POST" || !(counts || path.endsWith("/v1/messages"))) return refuse(404, "not found");
    const body = await read(request);
    if (body === undefined) return refuse(413, "request too large");
    const asked = parsed(body);
    if (!asked) return refuse(400, "invalid JSON");
    // An estimate at four characters a token over the whole JSON text: 4,001 characters give
    // 1,001. No upstream is needed for it.
    if (counts) return answer(response, 200, { input_tokens: Math.ceil(body.length / 4) });
    const upstream = this.#upstream();
    if (!upstream) return refuse(503, "no AI provider is set");

    const closed = new AbortController();
    const { signal } = closed;
    // Stops the upstream request when the client leaves. It also fires after a normal end, when
    // nothing is left to stop.
    response.on("close", () => closed.abort());
    let answered: Response;
    try {
      answered = await this.#client.ask(upstream, toOpenAi(asked, upstream.baseURL, this.#extras), signal);
    } catch (error) {
      if (!signal.aborted)
        refuse(502, t("layanan AI tidak bisa dihubungi: {error}", { error: (error as Error).message }));
      return;
    }
    // A failed answer isn't streamed even if a stream was asked for, so its status can still reach
    // the client.
    if (answered.ok && asked.stream === true) return this.#stream(answered, asked.model, upstream, response, signal);
    const whole = await wholeAnswer(answered, upstream);
    if ("status" in whole) refuse(whole.status, whole.message);
    else answer(response, 200, fromOpenAi(whole.completion, asked.model, this.#extras));
  }

  async #stream(
    answered: Response,
    model: unknown,
    { key }: Upstream,
    response: ServerResponse,
    signal: AbortSignal,
  ): Promise<void> {
    const translator = new StreamTranslator(model, this.#extras);
    const text = new TextDecoder();
    response.writeHead(200, {
      "content-type": "text/event-stream",
      "cache-control": "no-cache",
      connection: "keep-alive",
    });
    try {
      response.write(translator.start());
      for await (const piece of answered.body ?? []) {
        // The stream option holds back the bytes of a character cut in two until the next piece
        // brings the rest.
        const events = translator.push(text.decode(piece, { stream: true }));
        // A false write means the buffer is full. The signal ends the wait when the client has
        // left, since drain would then never come.
        if (events && !response.write(events)) await once(response, "drain", { signal });
      }
      response.end(translator.end());
    } catch (error) {
      // Status 200 has already been sent, so the failure travels as an event of the stream.
      if (!signal.aborted) response.end(event(errorOf(500, withoutKey((error as Error).message, key))));
    }
  }

  #knows({ headers }: IncomingMessage): boolean {
    // A missing header becomes the text "undefined", which can't equal the hex secret.
    const given = headers["x-api-key"] ?? headers.authorization?.replace(/^Bearer /i, "");
    return sameSecret(String(given), this.secret);
  }
}

function answer(response: ServerResponse, status: number, body: unknown): void {
  response.writeHead(status, { "content-type": "application/json" }).end(JSON.stringify(body));
}

/** The whole body as text; none when it is too long. */
async function read(request: IncomingMessage): Promise<string | undefined> {
  let text: string | undefined = "";
  for await (const piece of request.setEncoding("utf8")) {
    // Past the limit the text is dropped but reading goes on, so the client can finish sending and
    // get its 413. Exactly 30,000,000 characters still pass.
    if (text !== undefined) text = text.length + piece.length > MAX_BODY_CHARS ? undefined : text + piece;
  }
  return text;
}

interface Refusal {
  status: number;
  message: string;
}

async function wholeAnswer(answered: Response, { key }: Upstream): Promise<{ completion: Json } | Refusal> {
  const text = await answered.text();
  const completion = answered.ok ? parsed(text) : undefined;
  if (completion?.choices) {
    // Even an answer with choices may carry a failure, so it is checked before it counts as a
    // completion.
    const failure = failureOf(completion);
    return failure ? { status: 500, message: withoutKey(failure, key) } : { completion };
  }
  // Some services tell an error with a status that says success.
  const status = answered.ok ? 500 : answered.status;
  return { status, message: errorBody(status, withoutKey(text, key)).error.message };
}

/** One short question to a service that the user is about to choose. Answers what is wrong; status 0: not reached. */
export async function checkOpenAi(upstream: Upstream, model: string): Promise<Refusal | undefined> {
  try {
    const request = toOpenAi(trialQuestion(model), upstream.baseURL, new ExtraContent());
    const answered = await new CompletionsClient().ask(upstream, request, AbortSignal.timeout(CHECK_LIMIT_MS));
    const whole = await wholeAnswer(answered, upstream);
    return "status" in whole ? whole : undefined;
  } catch (error) {
    // Whatever is thrown ends here, including the abort after 60 seconds.
    return { status: 0, message: (error as Error).message };
  }
}
