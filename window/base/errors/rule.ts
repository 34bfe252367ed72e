/** The pattern and the text made of its groups; a group that took no part in the match is undefined. */
export type ErrorRule = readonly [pattern: RegExp, text: (whole: string, ...groups: string[]) => string];

export const says = (text: string) => () => text;

export const decimalComma = (value: string): string => value.replace(".", ",");

/** The login first: it is what a person knows the account by. */
export function accountKeyText(key: string): string {
  if (key === "none") return "tidak ada";
  const colon = key.lastIndexOf(":");
  return colon < 0 ? key : `${key.slice(colon + 1)} @ ${key.slice(0, colon)}`;
}
