/**
 * Decides what counts as a control and what as page structure. `roleOf` tries an explicit role,
 * then the input type, then the tag; `structuralRole` knows only dialogs and headings. Undefined
 * means that the element is neither to that function.
 */
const CONTROL_ROLES = new Set([
  "button",
  "link",
  "tab",
  "menuitem",
  "menuitemradio",
  "menuitemcheckbox",
  "checkbox",
  "radio",
  "switch",
  "option",
  "combobox",
  "slider",
  "spinbutton",
  "textbox",
  "searchbox",
  "treeitem",
]);

const TAG_ROLES = new Map([
  ["button", "button"],
  ["summary", "button"],
  ["select", "combobox"],
  ["textarea", "textbox"],
]);

const INPUT_ROLES = new Map([
  ["checkbox", "checkbox"],
  ["radio", "radio"],
  ["range", "slider"],
  ["number", "spinbutton"],
  ["search", "searchbox"],
  ["button", "button"],
  ["submit", "button"],
  ["reset", "button"],
  ["color", "color"],
  ["date", "date"],
  ["time", "time"],
  ["datetime-local", "date"],
]);

/** The role of something that can be operated. */
export function roleOf(element: Element): string | undefined {
  const told = element.getAttribute("role");
  // A role outside the set is ignored rather than returned: a button with role "presentation" is
  // still a "button".
  if (told && CONTROL_ROLES.has(told)) return told;
  if (element instanceof HTMLInputElement) {
    // Types missing from the table, such as "email", become "textbox".
    return element.type === "hidden" ? undefined : (INPUT_ROLES.get(element.type) ?? "textbox");
  }
  const tag = element.localName;
  // An anchor without `href` is no link, and returning here skips the `contenteditable` check.
  if (tag === "a") return element.hasAttribute("href") ? "link" : undefined;
  return TAG_ROLES.get(tag) ?? (element.hasAttribute("contenteditable") ? "textbox" : undefined);
}

export function structuralRole(element: Element): "dialog" | "heading" | undefined {
  const told = element.getAttribute("role");
  if (told === "dialog" || told === "alertdialog") return "dialog";
  return /^h[1-4]$/.test(element.localName) ? "heading" : undefined;
}
