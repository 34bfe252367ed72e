/** What the broker adds to a symbol's name: "m" for XAUUSD and XAUUSDm. */
export const suffixOf = (symbol: string, brokerSymbol: string): string =>
  brokerSymbol.toUpperCase().startsWith(symbol.toUpperCase()) ? brokerSymbol.slice(symbol.length) : "";

export const withoutSuffix = (name: string, suffix: string): string =>
  suffix && name.endsWith(suffix) ? name.slice(0, -suffix.length) : name;
