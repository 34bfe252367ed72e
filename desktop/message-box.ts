// biome-ignore lint/suspicious/noExplicitAny: this file is checked without the DOM's types, as all of the main process
type Dom = any;

export interface MessageBox {
  kind: "info" | "warning" | "question";
  message: string;
  detail?: string;
  buttons: string[];
  /** The button that Enter presses; the first when not given. */
  default?: number;
  /** The answer when the box is closed without a button; the last when not given. */
  cancel?: number;
  /** Nothing that the user did has led to it: what they press for something else must not answer it. */
  unasked?: boolean;
  /** Asked once its user rests. What has passed by then isn't told any more, and counts as cancelled. */
  isDue?(): Promise<boolean>;
  /** Ends once what the box tells is no longer so: it goes then, and counts as cancelled. */
  passed?: Promise<unknown>;
}

/**
 * Runs in a page, as text. Waits until its user is through with what they are on the way to, a dialog included, unless that
 * has come by itself and only tells something.
 */
function userRests(): Promise<void> {
  const { document } = globalThis as Dom;
  const kinds = ["keydown", "pointerdown", "wheel"];
  let actedAt = Date.now();
  const note = () => {
    actedAt = Date.now();
  };
  for (const kind of kinds) document.addEventListener(kind, note, { capture: true, passive: true });
  return new Promise((resolve) => {
    const look = setInterval(() => {
      if (Date.now() - actedAt < 5000 || document.querySelector("[aria-modal=true]:not([data-tells])")) return;
      clearInterval(look);
      for (const kind of kinds) document.removeEventListener(kind, note, true);
      resolve();
    }, 250);
  });
}

export const userRestScript = `(${userRests})()`;

/** Runs in a page, as text: it may use nothing from outside itself. Answers the number of the pressed button. */
function showBox(box: MessageBox, id: string): Promise<number> {
  const { document, CSSStyleSheet } = globalThis as Dom;
  const host = document.createElement("div");
  host.id = id;
  const root = host.attachShadow({ mode: "open" });
  const style = new CSSStyleSheet();
  style.replaceSync(`
    dialog { box-sizing: border-box; width: min(460px, calc(100vw - 32px)); padding: 22px 24px 18px; border-radius: 12px;
      border: 1px solid light-dark(#d5d8de, #3c4150); background: light-dark(#fff, #20232b); color: light-dark(#1b1e25, #eceef3);
      font: 14px/1.5 system-ui, sans-serif; box-shadow: 0 18px 60px #0006; outline: none; }
    dialog::backdrop { background: #0006; }
    h1 { margin: 0 0 6px; font-size: 16px; line-height: 1.35; overflow-wrap: anywhere; }
    h1.warning::before { content: "⚠"; margin-right: 8px; color: light-dark(#b45309, #fbbf24); }
    p { margin: 0; white-space: pre-line; color: light-dark(#4a4f5c, #b9bec9); overflow-wrap: anywhere;
      max-height: 50vh; overflow: auto; }
    div { display: flex; flex-wrap: wrap; gap: 8px; justify-content: flex-end; margin-top: 18px; }
    button { font: inherit; padding: 7px 16px; border-radius: 8px; border: 1px solid light-dark(#c9cdd6, #4a5060);
      background: transparent; color: inherit; }
    button.default { border-color: #2563eb; background: #2563eb; color: #fff; }
    button:focus-visible { outline: 2px solid #60a5fa; outline-offset: 2px; }`);
  root.adoptedStyleSheets = [style];
  host.style.colorScheme = (globalThis as Dom).matchMedia("(prefers-color-scheme: dark)").matches ? "dark" : "light";

  const add = (parent: Dom, tag: string, text = "") => {
    const element = parent.appendChild(document.createElement(tag));
    element.textContent = text;
    return element;
  };
  const dialog = add(root, "dialog");
  dialog.setAttribute("role", "alertdialog");
  dialog.setAttribute("aria-label", box.message);
  add(dialog, "h1", box.message).className = box.kind;
  if (box.detail) add(dialog, "p", box.detail);
  const row = add(dialog, "div");
  // The page's own shortcuts and click handlers must not hear what is pressed in the box.
  for (const kind of ["keydown", "keyup", "click"])
    host.addEventListener(kind, (event: Dom) => event.stopPropagation());

  return new Promise((resolve) => {
    const answer = (index: number) => {
      // Gives the focus back to where it was.
      dialog.close();
      host.remove();
      resolve(index);
    };
    box.buttons.forEach((text, index) => {
      const button = add(row, "button", text);
      button.onclick = () => answer(index);
      button.disabled = box.unasked === true;
      if (index !== (box.default ?? 0)) return;
      button.className = "default";
      button.autofocus = true;
    });
    if (box.unasked) {
      // Until it can have been seen, it hears nothing. After that no button has the focus: Enter presses none.
      const ignore = (event: Dom) => event.preventDefault();
      host.addEventListener("keydown", ignore);
      setTimeout(() => {
        host.removeEventListener("keydown", ignore);
        for (const button of row.children) button.disabled = false;
      }, 1000);
    }
    const cancel = () => answer(box.cancel ?? box.buttons.length - 1);
    dialog.oncancel = cancel;
    host.addEventListener("passed", cancel);
    document.body.append(host);
    dialog.showModal();
  });
}

export function messageBoxScript(box: MessageBox, id: string): string {
  return `(${showBox})(${JSON.stringify(box)}, ${JSON.stringify(id)})`;
}

export const passedScript = (id: string): string =>
  `document.getElementById(${JSON.stringify(id)})?.dispatchEvent(new Event("passed"))`;
