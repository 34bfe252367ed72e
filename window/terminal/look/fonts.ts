export const SYSTEM_FONT = "system";

const NAMED = [
  "SF Mono",
  "Menlo",
  "Monaco",
  "Consolas",
  "Cascadia Mono",
  "Cascadia Code",
  "JetBrains Mono",
  "Fira Code",
  "IBM Plex Mono",
  "Source Code Pro",
  "Hack",
  "Ubuntu Mono",
  "DejaVu Sans Mono",
  "Courier New",
];

/** Each font's stack by its id, which is also its name. */
export const TERMINAL_FONTS: Record<string, string> = {
  [SYSTEM_FONT]: 'ui-monospace, "SF Mono", Menlo, Consolas, "Liberation Mono", monospace',
  ...Object.fromEntries(NAMED.map((name) => [name, `"${name}", ui-monospace, Menlo, Consolas, monospace`])),
};

const SAMPLE = "mmmmmmmmmlliWW@#0O 1234567890";

/** A page can't list the system's fonts, so each is measured: text in a missing font is as wide as in its fallback. */
export function installedTerminalFonts(): string[] {
  const context = document.createElement("canvas").getContext("2d");
  if (!context) return [SYSTEM_FONT];
  const widthIn = (family: string) => {
    context.font = `48px ${family}`;
    return context.measureText(SAMPLE).width;
  };
  const installed = (name: string) =>
    ["serif", "sans-serif"].some((fallback) => widthIn(`"${name}", ${fallback}`) !== widthIn(fallback));
  return [SYSTEM_FONT, ...NAMED.filter(installed)];
}
