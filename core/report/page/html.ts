/**
 * Invariant: what comes from outside is text on every page. Markup is made by `html` and `jsonBlock` alone, and `html`
 * escapes whatever is put into it unless that is markup already. No function turns a string into markup.
 */
class Markup {
  readonly #source: string;

  constructor(source: string) {
    this.#source = source;
  }

  toString(): string {
    return this.#source;
  }
}

export type Html = Markup;

/** Null, undefined and false write nothing, so that a condition can stand before what it guards. */
export type Content = Html | string | number | null | undefined | false | readonly Content[];

const ENTITIES: Record<string, string> = { "&": "&amp;", "<": "&lt;", ">": "&gt;", '"': "&quot;", "'": "&#39;" };

const escapeHtml = (text: string): string =>
  /[&<>"']/.test(text) ? text.replace(/[&<>"']/g, (sign) => ENTITIES[sign]) : text;

function written(content: Content): string {
  if (typeof content === "string") return escapeHtml(content);
  if (content === null || content === undefined || content === false) return "";
  if (content instanceof Markup || typeof content === "number") return content.toString();
  return content.map(written).join("");
}

/** Values go between tags or inside an attribute's quotes. */
export function html(fixed: TemplateStringsArray, ...values: Content[]): Html {
  let source = fixed[0];
  for (let i = 0; i < values.length; i++) source += written(values[i]) + fixed[i + 1];
  return new Markup(source);
}

/** Without any "<" nothing inside can end the element, and parsing gives the same letters back. */
export function jsonBlock(value: unknown, id?: string): Html {
  const json = JSON.stringify(value).replaceAll("<", "\\u003c");
  return new Markup(`<script${written(idOf(id))} type="application/json">${json}</script>`);
}

export const idOf = (id: string | undefined): Content => id !== undefined && html` id="${id}"`;
