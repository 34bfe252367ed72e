/*
 * Works out the one name by which a control is known, taking the first source that yields text.
 * `aria-label` wins, then `aria-labelledby`; after that fields go through their labels and
 * attributes, while other elements use their own text, title or image alt. Label text is gathered
 * node by node so that field contents stay out of it.
 */
import { squeezeText } from "./squeeze.ts";

type Field = HTMLInputElement | HTMLSelectElement | HTMLTextAreaElement;

/** The labels by the id that they name. Whoever asks for many names looks them up once. */
export function labelsById(): Map<string, Element> {
  const labels = [...document.querySelectorAll<HTMLLabelElement>("label[for]")];
  // A later entry overwrites an earlier one in a Map, so reversing lets the first label in the
  // page win when several name the same id.
  return new Map(labels.reverse().map((label) => [label.htmlFor, label]));
}

/** What a field inside a label holds is its value, which may be a secret, and no part of its name. */
function labelText(node: Node | null | undefined): string {
  if (node instanceof Text) return node.data;
  if (!(node instanceof Element)) return "";
  // The space keeps the words on either side of the field apart.
  if (node instanceof HTMLSelectElement || node instanceof HTMLTextAreaElement) return " ";
  if (!node.firstElementChild) return node.textContent;
  let text = "";
  for (let child = node.firstChild; child; child = child.nextSibling) text += labelText(child);
  return text;
}

function fieldName(field: Field, labels?: Map<string, Element>): string {
  // Without `labels` the whole page is searched again for each field that has an id.
  const named = field.id ? (labels ?? labelsById()).get(field.id) : undefined;
  return (
    squeezeText(labelText(named)) ||
    squeezeText(labelText(field.closest("label"))) ||
    squeezeText(field.getAttribute("placeholder")) ||
    squeezeText(field.title) ||
    squeezeText(field.name) ||
    (["button", "submit", "reset"].includes(field.type) ? squeezeText(field.value) : "")
  );
}

function labelledName(element: Element): string {
  const ids = element.getAttribute("aria-labelledby")?.split(/\s+/);
  // An id that matches nothing adds no text; if none do, the name falls through to the next
  // source.
  return ids ? squeezeText(ids.map((id) => labelText(document.getElementById(id))).join(" ")) : "";
}

const isField = (element: Element): element is Field =>
  element instanceof HTMLInputElement || element instanceof HTMLSelectElement || element instanceof HTMLTextAreaElement;

export function accessibleName(element: Element, labels?: Map<string, Element>): string {
  const told = element.getAttribute("aria-label");
  if (told) return squeezeText(told);
  const labelled = labelledName(element);
  if (labelled) return labelled;
  if (isField(element)) return fieldName(element, labels);
  return (
    squeezeText(element.textContent) ||
    squeezeText(element.getAttribute("title")) ||
    squeezeText(element.querySelector("img[alt]")?.getAttribute("alt"))
  );
}
