/** The parameters of one command, as they stood on the line. */
export type Params = Readonly<Record<string, string>>;

export function readParams(text: string): Params {
  const params: Record<string, string> = {};
  for (const pair of text ? text.split(";") : []) {
    const at = pair.indexOf("=");
    // Splits at the first = only, so a=b=c gives a the value b=c. Pairs without a name or without
    // = are skipped, and a repeated name keeps its last value.
    if (at > 0) params[pair.slice(0, at)] = pair.slice(at + 1);
  }
  return params;
}

/** A number that must be there. */
export function needNumber(params: Params, name: string): number {
  const value = givenNumber(params, name);
  // Zero passes; an absent or empty parameter doesn't.
  if (value === undefined) throw new Error(`missing parameter: ${name}`);
  return value;
}

export function givenNumber(params: Params, name: string): number | undefined {
  const text = params[name];
  if (text === undefined || text === "") return undefined;
  const value = Number(text);
  // Refuses text such as 12x, which becomes NaN, and Infinity as well.
  if (!Number.isFinite(value)) throw new Error(`invalid number in parameter ${name}: ${text}`);
  return value;
}

export function needText(params: Params, name: string): string {
  const text = params[name];
  if (!text) throw new Error(`missing parameter: ${name}`);
  return text;
}
