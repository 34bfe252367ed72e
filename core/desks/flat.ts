/** A text in one line, cut to so many characters. */
export const flat = (text: string, max: number): string => text.replace(/\s+/g, " ").trim().slice(0, max);
