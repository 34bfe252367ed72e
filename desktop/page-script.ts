/** What the page's script is given besides the api's own source. */
interface PageSetup {
  origin: string;
  binding: string;
  receiver: string;
  piece: number;
  bytes: string;
  /** Name of the page's global api object. */
  global: string;
  start: unknown;
}

/** What the api's source builds on. */
export interface Transport {
  /** Answered by the handler of the channel; fails with the message and the name of the handler's error. */
  request(channel: string, args: unknown[]): Promise<unknown>;
  send(channel: string, args: unknown[]): void;
  /** Answers the function that removes exactly this listener. */
  on(channel: string, listener: (...values: never[]) => void): () => void;
}

// biome-ignore lint/suspicious/noExplicitAny: this file is checked without the DOM's types, as all of the main process
type Dom = any;

/**
 * Runs in the page before any script of its own, as text: it may use nothing from outside itself.
 * Frames and foreign pages run it too, and are left without the binding.
 */
function preparePage(setup: PageSetup, buildApi: (transport: Transport, start: unknown) => object): void {
  const page = globalThis as Dom;
  const post = page[setup.binding] as (piece: string) => void;
  delete page[setup.binding];
  if (page.top !== page || page.location.origin !== setup.origin) return;

  const base64 = (bytes: Uint8Array) => {
    let text = "";
    for (let at = 0; at < bytes.length; at += 32768) text += String.fromCharCode(...bytes.subarray(at, at + 32768));
    return page.btoa(text) as string;
  };
  const write = (message: unknown[]) => {
    const text = JSON.stringify(message, (_key, value) =>
      value instanceof Uint8Array ? { [setup.bytes]: base64(value) } : value,
    );
    let start = 0;
    while (text.length - start > setup.piece) {
      let end = start + setup.piece;
      // Cut between two characters: half a surrogate pair would be lost on the way.
      if ((text.charCodeAt(end - 1) & 0xfc00) === 0xd800) end -= 1;
      post(`+${text.slice(start, end)}`);
      start = end;
    }
    post(`.${text.slice(start)}`);
  };

  const waiting = new Map<number, { resolve(value: unknown): void; reject(error: Error): void }>();
  const listeners = new Map<string, Set<{ call(...values: unknown[]): void }>>();
  let last = 0;
  let received = "";

  const transport: Transport = {
    request: (channel, args) =>
      new Promise((resolve, reject) => {
        last += 1;
        write(["request", last, channel, args]);
        waiting.set(last, { resolve, reject });
      }),
    send: (channel, args) => write(["send", 0, channel, args]),
    on: (channel, listener) => {
      const entry = { call: listener as (...values: unknown[]) => void };
      const known = listeners.get(channel) ?? new Set();
      listeners.set(channel, known.add(entry));
      return () => void known.delete(entry);
    },
  };

  const take = ([kind, id, first, second]: [string, number, unknown, unknown]) => {
    if (kind === "push") {
      for (const entry of [...(listeners.get(first as string) ?? [])]) {
        try {
          entry.call(...(second as unknown[]));
        } catch (error) {
          page.reportError(error);
        }
      }
      return;
    }
    const call = waiting.get(id);
    waiting.delete(id);
    if (kind === "answer") call?.resolve(first);
    else call?.reject(Object.assign(new Error(first as string), { name: second }));
  };
  const receive = (piece: string, more: boolean) => {
    received += piece;
    if (more) return;
    const text = received;
    received = "";
    take(JSON.parse(text));
  };
  Object.defineProperty(page, setup.receiver, { value: receive });

  const tell = (what: string, value: unknown) => write(["window", 0, what, [value]]);

  // The page can open no window and go nowhere; a link to elsewhere is handed out to the default browser.
  page.open = (url: unknown) => {
    tell("link", new URL(String(url), page.location.href).href);
    return null;
  };
  const followLink = (event: Dom) => {
    const link = event.composedPath().find((node: Dom) => node.tagName === "A" && node.href);
    if (!link || event.button > 1) return;
    const inside = link.origin === setup.origin || link.protocol === "blob:" || link.protocol === "data:";
    if (inside && (link.download || (link.target !== "_blank" && event.button === 0))) return;
    event.preventDefault();
    if (!inside) tell(event.isTrusted ? "pressed link" : "link", link.href);
  };
  page.addEventListener("click", followLink, true);
  page.addEventListener("auxclick", followLink, true);

  // The browser's own shortcuts: new tabs and windows, print, save, find, history, developer tools, reload.
  const plainKeys = new Set(["F1", "F3", "F5", "F6", "F7", "F10", "F11", "F12", "BrowserBack", "BrowserForward"]);
  const controlKeys = new Set([..."bdefghjklmnopqrstuw", "Tab", "F4", "F5", "PageUp", "PageDown", ..."123456789"]);
  const shiftedKeys = new Set([..."abcdijmnopqrstw", "Delete", "Tab"]);
  const mac = page.navigator.platform.startsWith("Mac");
  // On a Mac these hide, minimise and close, as in every program there; the control key edits text.
  if (mac) for (const key of "hmw") controlKeys.delete(key);
  page.addEventListener(
    "keydown",
    (event: Dom) => {
      const key = event.key.length === 1 ? event.key.toLowerCase() : event.key;
      const control = event.metaKey || (event.ctrlKey && !mac);
      const refused =
        (!control && !event.altKey && plainKeys.has(key)) ||
        (control && !event.altKey && (event.shiftKey ? shiftedKeys : controlKeys).has(key)) ||
        (event.metaKey && event.altKey && "ijuc".includes(key)) ||
        (event.altKey && !control && !mac && ["ArrowLeft", "ArrowRight", "Home", "d", "e", "f"].includes(key)) ||
        (event.shiftKey && key === "Escape");
      if (refused) event.preventDefault();
      if (mac && event.metaKey && key === "q") tell("quit", true);
    },
    true,
  );

  // The browser's own menu inspects, saves and prints the page. Text fields keep it for the clipboard, among them the one
  // that a terminal moves under the pointer at this moment.
  const textField =
    "textarea, [contenteditable], input:not([type=checkbox], [type=radio], [type=range], [type=button])";
  page.addEventListener("contextmenu", (event: Dom) => {
    const under = page.document.elementFromPoint(event.clientX, event.clientY);
    if (!under?.closest(textField)) event.preventDefault();
  });

  // A file dropped beside a drop zone would replace the page.
  for (const kind of ["dragover", "drop"]) page.addEventListener(kind, (event: Dom) => event.preventDefault());

  page.addEventListener("load", () => tell("loaded", true));
  page.addEventListener("visibilitychange", () => tell("visible", page.document.visibilityState === "visible"), true);
  // The main process answers the question that this raises; without it the window would close at once.
  page.addEventListener("beforeunload", (event: Dom) => event.preventDefault());

  const freeze = <T>(value: T): T => {
    if (value && (typeof value === "object" || typeof value === "function") && !Object.isFrozen(value)) {
      Object.freeze(value);
      for (const inner of Object.values(value)) freeze(inner);
    }
    return value;
  };
  const api = freeze(buildApi(transport, setup.start));
  Object.defineProperty(page, setup.global, { value: api, enumerable: true });
}

export function pageScript(setup: PageSetup, apiSource: string): string {
  return `(${preparePage})(${JSON.stringify(setup)}, (${apiSource}));`;
}
