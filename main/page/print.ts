import type { Shell } from "../shell.ts";

const REPAINT_MS = 300;

/** The window's page on paper, which is light whatever the user's colours are. */
export async function printPage({ window }: Pick<Shell, "window">): Promise<Buffer> {
  const open = window.ready;
  if (!open) throw new Error("the app window is closed; open ZUV and try again");
  const { theme } = window;
  const { colours } = theme;
  theme.colours = "light";
  try {
    await new Promise((resolve) => setTimeout(resolve, REPAINT_MS));
    return await open.pdf();
  } finally {
    theme.colours = colours;
  }
}
