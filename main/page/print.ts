import type { ColourTheme } from "../../desktop/theme.ts";
import type { Window } from "../../desktop/window.ts";
import { refuse } from "../../shared/refusals/refusals.ts";

const REPAINT_MS = 300;

interface Printer {
  window: { ready: Pick<Window, "pdf"> | undefined; theme: ColourTheme };
  /** Shows the colours that the user wants now. */
  showColours(): void;
}

/** The user and an AI may print at the same time. */
let printing = 0;

/** The window's page on paper, which is light whatever the user's colours are. */
export async function printPage(shell: Printer): Promise<Buffer> {
  const { ready: open, theme } = shell.window;
  if (!open) throw refuse("window_closed");
  printing += 1;
  theme.colours = "light";
  try {
    await new Promise((resolve) => setTimeout(resolve, REPAINT_MS));
    return await open.pdf();
  } finally {
    printing -= 1;
    if (printing === 0) shell.showColours();
  }
}
