/** The beginning of a text, without half an emoji at its end: services refuse a whole message for that. */
export const cutText = (text: string, most: number): string => text.slice(0, most).replace(/[\uD800-\uDBFF]$/, "");
