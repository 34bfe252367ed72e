import { ORIGIN, type PageFiles, readPageFiles, serveFiles } from "./page-files.ts";
import { pageScript } from "./page-script.ts";
import type { Session } from "./pipe.ts";
import { BYTES, decode, encode, PIECE, pieces } from "./wire.ts";

export type { Transport } from "./page-script.ts";

interface MessagesOptions {
  /** The folder that holds the page's index.html and everything it loads. */
  folder: string;
  /** The global name under which the page finds its api. */
  global: string;
  /**
   * Source text of a function `(transport, start) => api`. It runs in the page before any of the page's scripts, sees
   * nothing of the main process, and its api is frozen.
   */
  api: string;
  /**
   * Called each time the window loads its page, which waits for a promise; the page's scripts have the value at once.
   */
  start: () => unknown;
  /** Called when a page begins to load, also when it reloads by itself. The page before it sends nothing more. */
  begins?: () => void;
  log?: (...parts: unknown[]) => void;
}

type Handler = (...args: never[]) => unknown;
type Own = (what: string, value: unknown) => void;

const BINDING = "__post";
const RECEIVER = "__receive";

/**
 * Everything that passes between the main process and the window's page. Only the main page itself can send: frames,
 * workers and other pages have no way in, and what would come from them is dropped here again.
 */
export class Messages {
  readonly #options: MessagesOptions;
  readonly #handlers = new Map<string, Handler>();
  readonly #listeners = new Map<string, Handler>();
  #files: Promise<PageFiles> | undefined;
  #page: { session: Session; context: number } | undefined;
  #script: { session: Session; identifier: string } | undefined;

  constructor(options: MessagesOptions) {
    this.#options = options;
  }

  /** Serves the requests of a channel; what the handler answers or throws reaches the caller in the page. */
  handle(channel: string, handler: Handler): void {
    if (this.#handlers.has(channel)) throw new Error(`${channel} is handled twice`);
    this.#handlers.set(channel, handler);
  }

  /** Receives the one-way messages of a channel. */
  on(channel: string, listener: Handler): void {
    if (this.#listeners.has(channel)) throw new Error(`${channel} is listened to twice`);
    this.#listeners.set(channel, listener);
  }

  /** Sends values to the page; without a page they are dropped. */
  push(channel: string, ...values: unknown[]): void {
    if (this.#page) this.#write(this.#page, ["push", 0, channel, values]);
  }

  /** Called by the window, before it leads the session's page to our origin. */
  async connect(session: Session, frame: string, own: Own): Promise<void> {
    let received = "";
    session.on("Runtime.executionContextCreated", ({ context }) => {
      const { isDefault, frameId } = context.auxData;
      if (!isDefault || frameId !== frame) return;
      received = "";
      this.#page = context.origin === ORIGIN ? { session, context: context.id } : undefined;
      if (this.#page) this.#options.begins?.();
    });
    session.on("Runtime.bindingCalled", ({ name, payload, executionContextId }) => {
      const page = this.#page;
      if (name !== BINDING || page?.session !== session || page.context !== executionContextId) return;
      received += payload.slice(1);
      if (payload[0] === "+") return;
      const text = received;
      received = "";
      this.#take(page, decode(text) as [string, number, string, unknown[]], own);
    });

    this.#files ??= readPageFiles(this.#options.folder);
    await Promise.all([
      session.send("Page.enable"),
      session.send("Runtime.enable"),
      session.send("Runtime.addBinding", { name: BINDING }),
      this.#files.then((files) => serveFiles(session, files)),
    ]);
  }

  /** Called by the window before each loading of the page, so that the page starts with the present start value. */
  async renew(session: Session): Promise<void> {
    const { global, api, start } = this.#options;
    const setup = { origin: ORIGIN, binding: BINDING, receiver: RECEIVER, piece: PIECE, bytes: BYTES, global };
    const source = pageScript({ ...setup, start: await start() }, api);
    const old = this.#script;
    const { identifier } = await session.send("Page.addScriptToEvaluateOnNewDocument", { source });
    this.#script = { session, identifier };
    if (old?.session === session) {
      await session.send("Page.removeScriptToEvaluateOnNewDocument", { identifier: old.identifier });
    }
  }

  disconnect(session: Session): void {
    if (this.#page?.session === session) this.#page = undefined;
  }

  #take(page: { session: Session; context: number }, message: [string, number, string, unknown[]], own: Own): void {
    const [kind, id, channel, args] = message;
    if (kind === "window") {
      own(channel, args[0]);
      return;
    }
    if (kind === "send") {
      const hear = async () => this.#listeners.get(channel)?.(...(args as never[]));
      hear().catch((error) => this.#options.log?.(`message ${channel}:`, error));
      return;
    }
    this.#answer(channel, args)
      .then((value) => this.#write(page, ["answer", id, value]))
      .catch((error) => {
        const { name, message } = error instanceof Error ? error : new Error(String(error));
        this.#write(page, ["failure", id, message, name]);
      });
  }

  async #answer(channel: string, args: unknown[]): Promise<unknown> {
    const handler = this.#handlers.get(channel);
    if (!handler) throw new Error(`nothing answers ${channel}`);
    return handler(...(args as never[]));
  }

  /** The context makes sure that a page loaded meanwhile never gets the answers of the one before. */
  #write({ session, context }: { session: Session; context: number }, message: unknown[]): void {
    const cut = pieces(encode(message));
    cut.forEach((piece, index) => {
      const expression = `${RECEIVER}(${JSON.stringify(piece)},${index < cut.length - 1})`;
      // A page that is gone or hangs asks for the present state when it is back.
      session.send("Runtime.evaluate", { expression, contextId: context }).catch(() => {});
    });
  }
}
