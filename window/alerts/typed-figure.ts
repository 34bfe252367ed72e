/** With a decimal comma or point. Not a number for a blank field, and for whatever else is no plain figure. */
export function typedFigure(text: string): number {
  const typed = text.trim().replace(",", ".").replace("−", "-");
  return /^[-+]?(\d+\.?\d*|\.\d+)$/.test(typed) ? Number(typed) : Number.NaN;
}
